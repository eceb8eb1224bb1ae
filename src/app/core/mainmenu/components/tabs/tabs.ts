import { Component, computed, inject, input, output, signal, viewChild } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { NavigationEnd, Router } from '@angular/router';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { IonTabBar } from '@ionic/angular/ion-tab-bar';
import { IonTabButton } from '@ionic/angular/ion-tab-button';
import { NavController } from '@ionic/angular/nav-controller';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreRouterOutletComponent } from '@/components/router-outlet/router-outlet';
import type { CoreMainMenuPlacement } from '@/core/mainmenu/services/mainmenu';
import type { CoreMainMenuHandlerToDisplay } from '@/core/mainmenu/services/mainmenu-delegate';

/** The tab after all others. */
const MORE_TAB = { page: 'more', title: 'core.more', icon: 'fa-bars', class: '', badge: undefined };

/** A bar of tabs, and the pages of the selected one. Each tab keeps its own stack of pages while another is shown. */
@Component({
  selector: 'core-mainmenu-tabs',
  imports: [IonBadge, IonIcon, CoreRouterOutletComponent, IonSpinner, IonTabBar, IonTabButton, TranslatePipe],
  templateUrl: './tabs.html',
  styleUrl: './tabs.css',
  host: { '[class.side]': "placement() === 'side'" },
})
export class CoreMainMenuTabsComponent {
  private readonly navController = inject(NavController);

  readonly tabs = input.required<CoreMainMenuHandlerToDisplay[]>();
  readonly loaded = input(false);
  /** Whether there is something new behind the last tab. */
  readonly moreIsNew = input(false);
  readonly placement = input<CoreMainMenuPlacement>('bottom');
  /** A button was pressed. The owner decides whether the tab is selected. */
  readonly tabClick = output<string>();

  private readonly outlet = viewChild.required(CoreRouterOutletComponent);

  protected readonly selected = signal<string | undefined>(undefined);
  protected readonly buttons = computed(() => [
    ...this.tabs(),
    { ...MORE_TAB, title: this.moreIsNew() ? 'core.mainmenu.morewithnews' : MORE_TAB.title, isNew: this.moreIsNew() },
  ]);

  /** Where the user was last, by tab. */
  private readonly addresses = new Map<string, string>();

  constructor() {
    inject(Router)
      .events.pipe(takeUntilDestroyed())
      .subscribe((event) => {
        if (event instanceof NavigationEnd) {
          this.addresses.set(event.urlAfterRedirects.split(/[/?#]/)[1], event.urlAfterRedirects);
        }
      });
  }

  getSelected(): string | undefined {
    return this.outlet().isActivated ? this.outlet().getActiveStackId() : undefined;
  }

  isAtRoot(name: string): boolean {
    const page = this.outlet().getLastRouteView(name);
    // On a narrow screen what was opened from a list covers it, inside the list's own page.
    const isListCovered = !!page?.element.querySelector('core-split-view.has-detail:not(.on)');
    // A list has an address inside its tab.
    return [`/${name}`, `/${name}/${name}`].includes(page?.url ?? '') && !isListCovered;
  }

  /** Shows a tab as the user left it. The selected one goes back to its first page. */
  async select(name: string): Promise<void> {
    const selected = this.getSelected();
    if (selected === name) {
      await this.navController.navigateRoot(`/${name}`, { animated: true, animationDirection: 'back' });
      return;
    }
    await this.navController.navigateRoot(this.lastAddress(name), {
      // The address without a tab shows nothing: going back must not lead there.
      replaceUrl: selected === undefined,
    });
  }

  private lastAddress(name: string): string {
    const page = this.outlet().getLastUrl(name);
    const address = this.addresses.get(name);
    // A page can hold pages of its own, which only the whole address knows.
    return (page && address?.startsWith(page) ? address : page) ?? `/${name}`;
  }
}
