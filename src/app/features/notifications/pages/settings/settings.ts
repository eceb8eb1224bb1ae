/*
 * Lets the user choose which notifications arrive through one way of sending at a time, and
 * whether the device makes a sound. The preferences live in a `CorePreferencesData`, from which
 * the rows, the list of processors and the current one are computed, so a new choice or a fresh
 * reading redraws them. Changes go through its `save`, which takes one function for the new
 * preferences and one for the request. The sound is separate: it is kept on the device and works
 * where the site offers no preferences.
 */
import { Component, OnInit, computed, inject, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreError } from '@/classes/errors';
import { CoreContextMenuComponent } from '@/components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import {
  CoreNotificationCardComponent,
  CoreNotificationChange,
} from '@/core/settings/components/notification-card/notification-card';
import {
  componentsOfProcessor,
  processorsInUse,
  withProcessor,
} from '@/core/settings/services/notification-processors';
import { CorePreferencesData } from '@/core/settings/services/preferences-data';
import { AddonMessageOutputDelegate, AddonMessageOutputHandlerData } from '@/features/messageoutput';
import { CoreUser } from '@/features/user';
import { CoreLocalNotifications } from '@/services/local-notifications';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreConfig, CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { AddonNotifications, AddonNotificationsPreferences } from '../../services/notifications';

/** Where people look first. */
const PUSH = 'airnotifier';

/** Which notifications reach the user, for one way of sending them at a time. */
@Component({
  selector: 'page-addon-notifications-settings',
  imports: [
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreNotificationCardComponent,
    CorePageHeaderComponent,
    IonCard,
    IonContent,
    IonItem,
    IonList,
    IonRefresher,
    IonRefresherContent,
    IonSelect,
    IonSelectOption,
    IonToggle,
    TranslatePipe,
  ],
  templateUrl: './settings.html',
})
export class AddonNotificationsSettingsPage implements OnInit {
  protected readonly data = new CorePreferencesData<AddonNotificationsPreferences>({
    read: (options) => this.fetchPreferences(options),
    isShownAgain: false,
  });
  protected readonly preferences = this.data.data;
  protected readonly preferencesLoaded = this.data.isLoaded;
  /**
   * Only a wish: the site may not have this processor. What is shown comes from
   * `currentProcessor`, which falls back to the first one there is.
   */
  private readonly chosenProcessor = signal(PUSH);
  /** Sites that reach no devices have others. */
  protected readonly currentProcessor = computed(() => {
    // Undefined until the preferences are loaded. If the site has only `popup` and `email`, the
    // wish for `airnotifier` finds nothing and `popup`, the first, is taken.
    const processors = this.preferences()?.processors;
    return processors?.find(({ name }) => name === this.chosenProcessor()) ?? processors?.[0];
  });
  /**
   * Shapes the preferences for the cards: a group for each component and a row for each of its
   * notifications. A row carries the whole notification along, because `changePreference` needs it
   * when a switch is tapped.
   */
  protected readonly components = computed(() =>
    componentsOfProcessor(this.currentProcessor()?.name ?? '', this.preferences()?.components ?? []).map(
      ({ displayname, notifications }) => ({
        displayname,
        rows: notifications.map((notification) => ({
          name: notification.displayname,
          notification,
          processor: notification.currentProcessor,
        })),
      }),
    ),
  );
  protected readonly updating = this.data.updating;
  protected readonly notificationSound = signal(true);

  protected readonly notifPrefsEnabled = AddonNotifications.instance.isNotificationPreferencesEnabled();
  protected readonly canChangeSound = CoreLocalNotifications.instance.canDisableSound();

  private readonly outputs = inject(AddonMessageOutputDelegate);
  /** The ways of sending that have settings of their own. */
  protected readonly processorHandlers = computed(() =>
    (this.preferences()?.processors ?? []).flatMap((processor) => {
      // A processor gets an entry only if the site says that it has settings and a handler in the
      // app gives data for it. The others give an empty list, which `flatMap` leaves out.
      const handler = processor.hassettings ? this.outputs.getDisplayData(processor) : undefined;
      return handler ? [handler] : [];
    }),
  );

  async ngOnInit(): Promise<void> {
    if (this.notifPrefsEnabled) {
      void this.data.load();
    } else {
      // Nothing will be loaded in this case, so the page has to be declared ready here. Otherwise
      // it would go on waiting and never show the switch for the sound.
      this.preferencesLoaded.set(true);
    }
    if (this.canChangeSound) {
      // Kept as a number, 1 for on and 0 for off. A device where it was never set counts as on.
      const sound = await CoreConfig.instance.get<number>(CoreConstants.SETTINGS_NOTIFICATION_SOUND, 1);
      this.notificationSound.set(!!sound);
    }
  }

  protected async refreshPreferences({ target }: RefresherCustomEvent): Promise<void> {
    // The refresher keeps spinning until the reading is over.
    await this.data.refresh();
    void target.complete();
  }

  protected changeProcessor(name: string): void {
    // Needs no request: the preferences hold all processors, and the computed signals pick out the
    // rows of this one.
    this.chosenProcessor.set(name);
  }

  /** Over the list beside which these preferences stand. */
  protected openExtraPreferences({ page, pageParams }: AddonMessageOutputHandlerData): void {
    void CoreNavigator.instance.push(page, pageParams);
  }

  /**
   * Saves one switch, online or offline, of one row. The request is built from the preferences
   * handed to the second function, not from those on the screen, so it can include what changed in
   * the meantime.
   */
  protected changePreference({ row, state, checked }: CoreNotificationChange): void {
    const { notification } = row;
    void this.data.save(
      (preferences) => withProcessor(preferences, row, [state], checked),
      (preferences, siteId) =>
        CoreUser.instance.setUserPreferences(processorsInUse(preferences, notification, [state]), siteId),
      notification.preferencekey + state,
    );
  }

  /**
   * The site keeps the opposite of what the switch shows: turning notifications on sets
   * `disableall` to false.
   */
  protected enableAll(enable: boolean): void {
    void this.data.save(
      (preferences) => ({ ...preferences, disableall: !enable }),
      (_, siteId) => AddonNotifications.instance.enableAll(enable, siteId),
    );
  }

  protected async changeNotificationSound(enabled: boolean): Promise<void> {
    this.notificationSound.set(enabled);
    // Stored before the event goes out, so that whoever reads the setting on hearing it gets the
    // new value. Notifications that are already planned are scheduled again last, with the setting
    // in place.
    await CoreConfig.instance.set(CoreConstants.SETTINGS_NOTIFICATION_SOUND, Number(enabled));
    CoreEvents.trigger(CoreEvents.NOTIFICATION_SOUND_CHANGED, { enabled }, CoreSites.instance.getCurrentSiteId());
    await CoreLocalNotifications.instance.rescheduleAll();
  }

  private async fetchPreferences(options: CoreReadOptions): Promise<AddonNotificationsPreferences> {
    const preferences = await AddonNotifications.instance.getNotificationPreferences(options);
    // Without a processor there would be no rows and nothing to choose from. Throwing makes this a
    // failed reading instead of an empty page.
    if (!preferences.processors.length) {
      throw new CoreError('No processor found');
    }
    return preferences;
  }
}
