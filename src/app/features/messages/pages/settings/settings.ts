/*
 * Lets the user choose who may contact them, how they are notified, and whether Enter sends a
 * message. The first two are preferences of the site: they are read and saved through `data`, and
 * the signals for the template derive from it. The third is kept in the app's configuration and
 * announced by an event. What is offered depends on the site: with group messaging only one kind
 * of notification is left, and a further privacy choice needs a site feature.
 */
import { Component, OnInit, computed, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import {
  CoreNotificationCardComponent,
  CoreNotificationRow,
} from '@/core/settings/components/notification-card/notification-card';
import { CoreNotificationSwitchComponent } from '@/core/settings/components/notification-switch/notification-switch';
import {
  CoreNotificationState,
  NOTIFICATION_STATES,
  processorsInUse,
  withProcessor,
} from '@/core/settings/services/notification-processors';
import { CorePreferencesData } from '@/core/settings/services/preferences-data';
import { CoreUser } from '@/features/user';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreApp, CoreConfig, CoreSites } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { AddonMessages, AddonMessagesPreferences, AddonMessagesProvider } from '../../services/messages';

/** Who may write to the user, and how they hear of it. */
@Component({
  selector: 'page-addon-messages-settings',
  imports: [
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreNotificationCardComponent,
    CoreNotificationSwitchComponent,
    CorePageHeaderComponent,
    IonCard,
    IonContent,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonRadio,
    IonRadioGroup,
    IonRefresher,
    IonRefresherContent,
    IonToggle,
    TranslatePipe,
  ],
  templateUrl: './settings.html',
})
export class AddonMessagesSettingsPage implements OnInit {
  protected readonly NOTIFICATION_STATES = NOTIFICATION_STATES;

  protected readonly data = new CorePreferencesData<AddonMessagesPreferences>({
    read: (options) => this.fetchPreferences(options),
    isShownAgain: true,
  });
  protected readonly preferences = this.data.data;
  protected readonly preferencesLoaded = this.data.isLoaded;
  /**
   * Flattens components into one card for each notification, with a row for each processor:
   * components with 1 and 2 notifications give 3 cards. Each row keeps its notification because
   * `changePreference` needs it for saving. Before loading there are no cards.
   */
  protected readonly cards = computed(() =>
    (this.preferences()?.components ?? []).flatMap(({ notifications }) =>
      notifications.map((notification) => ({
        notification,
        rows: notification.processors.map((processor) => ({ name: processor.displayname, notification, processor })),
      })),
    ),
  );
  protected readonly contactablePrivacy = computed(() => this.preferences()?.blocknoncontacts);
  protected readonly updating = this.data.updating;
  protected readonly sendOnEnter = signal(false);

  /**
   * Has to stand above the fields that use it, as initialisers run in order.
   */
  private readonly site = CoreSites.instance.getCurrentSite();
  protected readonly groupMessagingEnabled = AddonMessages.instance.isGroupMessagingEnabled();
  /**
   * False too when there is no current site.
   */
  protected readonly advancedContactable = !!this.site?.isVersionGreaterEqualThan('3.6');
  protected readonly privacyChoices = [
    {
      value: AddonMessagesProvider.MESSAGE_PRIVACY_ONLYCONTACTS,
      label: 'addon.messages.contactableprivacy_onlycontacts',
    },
    {
      value: AddonMessagesProvider.MESSAGE_PRIVACY_COURSEMEMBER,
      label: 'addon.messages.contactableprivacy_coursemember',
    },
    ...(this.site?.canUseAdvancedFeature('messagingallusers')
      ? [{ value: AddonMessagesProvider.MESSAGE_PRIVACY_SITE, label: 'addon.messages.contactableprivacy_site' }]
      : []),
  ];
  /**
   * Also decides the default for sending with Enter.
   */
  protected readonly isDesktop = !CoreApp.instance.isMobile();
  protected readonly isMac = CoreApp.instance.isMac();

  async ngOnInit(): Promise<void> {
    // Not awaited, so the local setting below doesn't wait for the site.
    void this.data.load();
    const setting = CoreConstants.SETTINGS_SEND_ON_ENTER;
    // Stored as a number, hence the conversions. If nothing has been stored, the default is 1 on a
    // desktop and 0 on a mobile device.
    this.sendOnEnter.set(!!(await CoreConfig.instance.get<number>(setting, Number(this.isDesktop))));
  }

  protected async refreshPreferences({ target }: RefresherCustomEvent): Promise<void> {
    await this.data.refresh();
    void target.complete();
  }

  protected saveContactablePrivacy(value: number): void {
    // The first function gives the preferences as they will be, as a copy; the second sends the
    // change to the site that `save` passes in, not to whichever is current by then.
    void this.data.save(
      (preferences) => ({ ...preferences, blocknoncontacts: value }),
      (_, siteId) => AddonMessages.instance.saveContactablePrivacy(value, siteId),
    );
  }

  protected changePreference(
    row: CoreNotificationRow,
    states: readonly CoreNotificationState[],
    checked: boolean,
  ): void {
    const { notification } = row;
    // The key tells apart switches that can be changed independently. With a `preferencekey` of
    // `k`, a switch for the single state `x` gets `kx`, while one for two states gets `k`.
    void this.data.save(
      (preferences) => withProcessor(preferences, row, states, checked),
      (preferences, siteId) =>
        CoreUser.instance.setUserPreferences(processorsInUse(preferences, notification, states), siteId),
      // One switch for all states has the name of the notification alone.
      notification.preferencekey + (states.length > 1 ? '' : states[0]),
    );
  }

  protected sendOnEnterChanged(sendOnEnter: boolean): void {
    // The switch changes at once; storing isn't awaited. The event carries the new value, so
    // listeners needn't read the configuration, which may not be written yet.
    this.sendOnEnter.set(sendOnEnter);
    void CoreConfig.instance.set(CoreConstants.SETTINGS_SEND_ON_ENTER, Number(sendOnEnter));
    const siteId = CoreSites.instance.getCurrentSiteId();
    CoreEvents.trigger(CoreEvents.SEND_ON_ENTER_CHANGED, { sendOnEnter }, siteId);
  }

  /** Sites with conversations have one kind of notification for all messages. */
  private async fetchPreferences(options: CoreReadOptions): Promise<AddonMessagesPreferences> {
    const preferences = await AddonMessages.instance.getMessagePreferences(options);
    // Without group messaging all notifications are shown as they come.
    if (!this.groupMessagingEnabled) {
      return preferences;
    }
    // Filters copies, so the answer itself isn't changed. A component left without notifications
    // remains in the list but yields no card, since `cards` flattens them.
    const components = preferences.components.map((component) => ({
      ...component,
      notifications: component.notifications.filter(
        ({ preferencekey }) => preferencekey === AddonMessagesProvider.NOTIFICATION_PREFERENCES_KEY,
      ),
    }));
    return { ...preferences, components };
  }
}
