/*
 * Lists the visible entries of a context menu and decides what a tap on one does. The entries are
 * the directives of the screen itself, read through their signals, so what the screen changes
 * shows while the menu is open. A tap goes to the listeners of the entry's `action` if there are
 * any, and is otherwise left to the link. Closing hands the chosen entry back to the menu that
 * opened the popover, which then emits its `onClosed`.
 */
import { Component, DestroyRef, Signal, inject, input } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonListHeader } from '@ionic/angular/ion-list-header';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreLinkDirective } from '@/directives/link';
import { PopoverController } from '@/singletons/platform';
import type { CoreContextMenuItemComponent } from './context-menu-item';

/** The open context menu. */
@Component({
  selector: 'core-context-menu-popover',
  imports: [
    CoreFormatTextDirective,
    CoreLinkDirective,
    IonBadge,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    IonSpinner,
    TranslatePipe,
  ],
  template: `
    <!-- A list of buttons: the framework's items are list items, which no menu may hold. -->
    <ion-list [id]="uniqueId()">
      @if (title()) {
        <ion-list-header>{{ title() }}</ion-list-header>
      }
      @for (item of items()(); track item) {
        @if (!item.hidden()) {
          <ion-item
            button
            core-link
            [capture]="item.captureLink()"
            [autoLogin]="item.autoLogin()"
            [href]="item.href()"
            [detail]="!!item.href() && !item.iconAction()"
            [attr.aria-label]="item.ariaAction()"
            (click)="itemClicked($event, item)"
          >
            @if (item.iconDescription(); as icon) {
              <ion-icon
                slot="start"
                [name]="icon"
                [attr.aria-label]="item.ariaDescription()"
                [attr.aria-hidden]="item.ariaDescription() ? null : true"
              />
            }
            <ion-label class="ion-text-wrap">
              <core-format-text [clean]="true" [filter]="false" [text]="item.content()" />
            </ion-label>
            @if ((item.href() || item.action.observed) && item.iconAction(); as icon) {
              @if (icon === 'spinner') {
                <ion-spinner slot="end" [attr.aria-label]="'core.loading' | translate" />
              } @else {
                <ion-icon slot="end" [name]="icon" [class.icon-slash]="item.iconSlash()" aria-hidden="true" />
              }
            }
            @if (item.badge(); as badge) {
              <ion-badge slot="end" [class]="item.badgeClass() ?? ''">{{ badge }}</ion-badge>
            }
          </ion-item>
        }
      }
    </ion-list>
  `,
})
export class CoreContextMenuPopoverComponent {
  readonly title = input('');
  /**
   * A signal inside an input: the popover is given its properties once, and the inner signal still
   * brings later changes of entries and order. Hence the double call in the template.
   */
  readonly items = input.required<Signal<readonly CoreContextMenuItemComponent[]>>();
  /**
   * The button that opens the menu names this id in `aria-controls`.
   */
  readonly uniqueId = input('');

  private readonly life = inject(DestroyRef);

  protected itemClicked(event: Event, item: CoreContextMenuItemComponent): void {
    // With nobody listening, the row is at most a link, and the event goes on untouched. An entry
    // without an address leaves the menu open.
    if (!item.action.observed) {
      if (item.href() && item.closeOnClick()) {
        this.close(item);
      }
      return;
    }
    // A listener takes precedence over the address: the link must not be followed as well.
    event.preventDefault();
    event.stopPropagation();
    if (item.iconAction() === 'spinner') {
      return; // Its work still goes on.
    }

    // With `closeOnClick` the menu closes right after the listeners were called, and their
    // callback does nothing. Without it the menu stays until a listener calls back, for instance
    // when a download has ended.
    const stays = !item.closeOnClick();
    item.action.emit(() => stays && this.close(item));
    if (!stays) {
      this.close(item);
    }
  }

  private close(item: CoreContextMenuItemComponent): void {
    // Who closed it while the work went on may have opened another menu since.
    if (!this.life.destroyed) {
      void PopoverController.instance.dismiss(item);
    }
  }
}
