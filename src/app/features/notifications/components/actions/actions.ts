/*
 * Shows a button for each thing that can be done with the link of a notification. A change of an
 * input starts a search among the link handlers, and its result lands in the `actions` signal that
 * the template draws. Where no handler offers anything but the link belongs to the current site,
 * one button opens it in the browser.
 */
import { Component, effect, inject, input, signal, untracked } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContentLinksDelegate } from '@/core/content-links/services/delegate';
import { CoreNavigator, CoreSites } from '@/singletons/companions';

interface Action {
  /** The key of a text. */
  message: string;
  icon: string;
  action(): unknown;
}

/** What can be done with a notification. */
@Component({
  selector: 'addon-notifications-actions',
  imports: [IonButton, IonIcon, TranslatePipe],
  template: `
    @for (action of actions(); track $index) {
      <ion-button size="small" fill="clear" (click)="action.action()">
        <ion-icon slot="start" [name]="action.icon" aria-hidden="true" />
        {{ action.message | translate }}
      </ion-button>
    }
  `,
  styles: `
    :host {
      display: flex;
    }

    ion-button {
      min-height: var(--core-touch-size);
      flex: 1;
    }
  `,
})
export class AddonNotificationsActionsComponent {
  readonly contextUrl = input<string | null>();
  readonly courseId = input<number>();
  readonly data = input<unknown>();

  protected readonly actions = signal<readonly Action[]>([]);

  private readonly links = inject(CoreContentLinksDelegate);

  constructor() {
    // The three inputs are read here so that the effect depends on them. The search runs
    // untracked, so signals read inside it can't start it again.
    effect(() => {
      const [url, courseId, data] = [this.contextUrl(), this.courseId(), this.data()];
      untracked(() => void this.findActions(url ?? '', courseId, data));
    });
  }

  private async findActions(url: string, courseId?: number, data?: unknown): Promise<void> {
    const site = CoreSites.instance.getCurrentSite();
    const found = await this.links.getActionsFor(url, courseId, undefined, data);
    // The template calls `action()` without arguments, so the navigator is bound here.
    const actions = found.map(({ message, icon, action }) => ({
      message,
      icon,
      action: () => action(undefined, CoreNavigator.instance),
    }));
    // The inputs can change during the wait. If the search for link A ends after link B was set,
    // its result is dropped and the buttons of B stay.
    if (url !== (this.contextUrl() ?? '')) {
      return;
    }
    // What the app has no page for opens where it is.
    const inBrowser = {
      message: 'core.openinbrowser',
      icon: 'open',
      action: () => site?.openInBrowserWithAutoLogin(url),
    };
    this.actions.set(actions.length || !site?.containsUrl(url) ? actions : [inBrowser]);
  }
}
