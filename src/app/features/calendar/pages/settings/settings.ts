/*
 * Lets the user pick the default reminder time from a fixed list of minutes. The stored value is
 * read once when the page starts and kept in a signal that the select shows. A different choice
 * updates that signal, is handed to the calendar service for storing, and is announced as an event
 * for the current site.
 */
import { Component, OnInit, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreDurationPipe } from '@/pipes/duration';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { AddonCalendar, AddonCalendarProvider } from '../../services/calendar';

/** Sets how long before an event its usual reminder comes. */
@Component({
  selector: 'page-addon-calendar-settings',
  imports: [
    CoreDurationPipe,
    CorePageHeaderComponent,
    IonContent,
    IonItem,
    IonList,
    IonSelect,
    IonSelectOption,
    TranslatePipe,
  ],
  template: `
    <ion-header [pageTitle]="'core.settings.settings' | translate" />
    <ion-content>
      <ion-list>
        <ion-item>
          <ion-select
            interface="action-sheet"
            [label]="'addon.calendar.defaultnotificationtime' | translate"
            [interfaceOptions]="{ header: 'addon.calendar.defaultnotificationtime' | translate }"
            [cancelText]="'core.cancel' | translate"
            [value]="defaultTime()"
            (ionChange)="updateDefaultTime($event.detail.value)"
          >
            @for (minutes of choices; track minutes) {
              <ion-select-option [value]="minutes">
                {{ minutes ? (minutes * 60 | coreReadableDuration) : ('core.settings.disabled' | translate) }}
              </ion-select-option>
            }
          </ion-select>
        </ion-item>
      </ion-list>
    </ion-content>
  `,
})
export class AddonCalendarSettingsPage implements OnInit {
  /** In minutes. */
  protected readonly choices = [0, 10, 30, 60, 120, 360, 720, 1440];
  /**
   * In minutes, like the choices, and 0 until the stored value has been read. The template shows 0
   * as disabled and multiplies the others by 60 for the duration pipe, so 30 is passed on as 1800
   * seconds.
   */
  protected readonly defaultTime = signal(0);

  async ngOnInit(): Promise<void> {
    // A stored 0 is kept as it is; only a missing result falls back to 0.
    this.defaultTime.set((await ignoreErrors(AddonCalendar.instance.getDefaultNotificationTime())) ?? 0);
  }

  protected updateDefaultTime(minutes: number): void {
    // Picking the value already shown neither stores it nor triggers the event.
    if (minutes === this.defaultTime()) {
      return;
    }
    this.defaultTime.set(minutes);
    // Not awaited, so the event below may go out before storing has ended. Listeners get the new
    // time with the event and need not read it back. If storing fails, the page still shows the
    // new choice.
    void ignoreErrors(AddonCalendar.instance.setDefaultNotificationTime(minutes));
    const siteId = CoreSites.instance.getCurrentSiteId();
    CoreEvents.trigger(AddonCalendarProvider.DEFAULT_NOTIFICATION_TIME_CHANGED, { time: minutes }, siteId);
  }
}
