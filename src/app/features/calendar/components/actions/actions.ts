/*
 * Shows a filter button and a context menu for the calendar screen that it is given. Clicks on the
 * filter and on synchronizing go to that screen, which also supplies the state of the filter and
 * the icon; the settings are opened from here. Entries that a page places inside this component
 * are collected and passed on to the menu.
 */
import { Component, computed, contentChildren, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContextMenuComponent } from '@/components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreLocalNotifications } from '@/services/local-notifications';
import { CoreNavigator } from '@/singletons/companions';
import type { AddonCalendarScreen } from '../screen';

/** The buttons at the top of each screen that shows events, with the entries that only it has. */
@Component({
  selector: 'addon-calendar-actions',
  imports: [CoreContextMenuComponent, CoreContextMenuItemComponent, IonButton, IonIcon, TranslatePipe],
  template: `
    <ion-button
      fill="clear"
      aria-haspopup="dialog"
      [attr.aria-label]="'core.filter' | translate"
      (click)="screen().openFilter($event)"
    >
      <ion-icon
        slot="icon-only"
        [name]="screen().filter().filtered ? 'funnel' : 'ios-funnel-outline'"
        aria-hidden="true"
      />
    </ion-button>
    <core-context-menu [moreItems]="ownItems()">
      <core-context-menu-item
        iconAction="cog"
        [priority]="600"
        [content]="'core.settings.settings' | translate"
        [hidden]="!notificationsEnabled"
        (action)="openSettings()"
      />
      <core-context-menu-item
        [priority]="400"
        [content]="'core.settings.synchronizenow' | translate"
        [hidden]="!canSynchronize()"
        [iconAction]="screen().syncIcon()"
        [closeOnClick]="false"
        (action)="screen().synchronize($event)"
      />
    </core-context-menu>
  `,
  styles: `
    :host {
      display: contents;
    }
  `,
})
export class AddonCalendarActionsComponent {
  readonly screen = input.required<AddonCalendarScreen>();
  readonly loaded = input(true);
  /** What is shown has changes that wait; by default anything in the calendar. */
  readonly hasOffline = input<boolean>();

  /**
   * Read once when the component is created, so a later change does not show or hide the settings
   * entry.
   */
  protected readonly notificationsEnabled = CoreLocalNotifications.instance.isAvailable();
  /**
   * The template has no slot for projected content, so these entries reach the menu through
   * moreItems alone.
   */
  protected readonly ownItems = contentChildren(CoreContextMenuItemComponent);
  /**
   * An explicit false from the page hides the entry even if other events wait, because ?? falls
   * back to the screen just for undefined. With || that false would be lost.
   */
  protected readonly canSynchronize = computed(
    () => this.loaded() && (this.hasOffline() ?? this.screen().hasOffline()) && this.screen().isOnline(),
  );

  protected openSettings(): void {
    void CoreNavigator.instance.push('AddonCalendarSettingsPage');
  }
}
