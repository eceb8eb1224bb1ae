import { NgTemplateOutlet } from '@angular/common';
import { Component, OnInit, computed, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonListHeader } from '@ionic/angular/ion-list-header';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreNotificationSwitchComponent } from '@/core/settings/components/notification-switch/notification-switch';
import type {
  CoreNotificationPreference,
  CoreNotificationProcessorSetting,
  CoreNotificationState,
} from '@/core/settings/services/notification-processors';
import { CorePreferencesData } from '@/core/settings/services/preferences-data';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreApp, CoreConfig, CoreSites } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { AddonMessages, AddonMessagesPreferences, AddonMessagesProvider } from '../../services/messages';

/** Who may write to the user, and how they hear of it. */
@Component({
  selector: 'page-addon-messages-settings',
  imports: [
    CoreLoadingComponent,
    CoreNotificationSwitchComponent,
    CorePageHeaderComponent,
    IonCard,
    IonContent,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonListHeader,
    IonRadio,
    IonRadioGroup,
    IonRefresher,
    IonRefresherContent,
    IonToggle,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  templateUrl: './settings.html',
  styleUrl: './settings.css',
})
export class AddonMessagesSettingsPage implements OnInit {
  protected readonly STATES = ['loggedin', 'loggedoff'] as const;

  private readonly data = new CorePreferencesData<AddonMessagesPreferences>({
    read: (options) => this.fetchPreferences(options),
    invalidate: (siteId) => AddonMessages.instance.invalidateMessagePreferences(siteId),
    isShownAgain: true,
  });
  protected readonly preferences = this.data.data;
  protected readonly preferencesLoaded = this.data.isLoaded;
  protected readonly contactablePrivacy = computed(() => this.preferences()?.blocknoncontacts);
  protected readonly updating = this.data.updating;
  protected readonly sendOnEnter = signal(false);

  private readonly site = CoreSites.instance.getCurrentSite();
  protected readonly groupMessagingEnabled = AddonMessages.instance.isGroupMessagingEnabled();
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
  protected readonly isDesktop = !CoreApp.instance.isMobile();
  protected readonly isMac = CoreApp.instance.isMac();

  async ngOnInit(): Promise<void> {
    void this.data.load();
    const setting = CoreConstants.SETTINGS_SEND_ON_ENTER;
    this.sendOnEnter.set(!!(await CoreConfig.instance.get<number>(setting, Number(this.isDesktop))));
  }

  protected async refreshPreferences({ target }: RefresherCustomEvent): Promise<void> {
    await this.data.refresh();
    void target.complete();
  }

  protected saveContactablePrivacy(value: number): void {
    const before = this.contactablePrivacy() ?? 0;
    const show = (blocknoncontacts: number): void =>
      this.preferences.update((preferences) => preferences && { ...preferences, blocknoncontacts });
    show(value);
    void this.data.save(
      (siteId) => AddonMessages.instance.saveContactablePrivacy(value, siteId),
      () => this.contactablePrivacy() === value && show(before),
    );
  }

  /** @param state Empty where one switch stands for both. */
  protected async changePreference(
    notification: CoreNotificationPreference,
    state: CoreNotificationState | '',
    processor: CoreNotificationProcessorSetting,
    checked: boolean,
  ): Promise<void> {
    const states = state ? [state] : this.STATES;
    const before = states.map((one) => processor[one].checked);
    await this.data.saveSwitch(
      notification.preferencekey + state,
      checked,
      // One switch may stand for two states that differ.
      (value) => states.forEach((one, index) => (processor[one].checked = value === checked ? value : before[index])),
      (siteId) => AddonMessages.instance.saveProcessors(notification, states, siteId),
    );
  }

  protected sendOnEnterChanged(sendOnEnter: boolean): void {
    this.sendOnEnter.set(sendOnEnter);
    void CoreConfig.instance.set(CoreConstants.SETTINGS_SEND_ON_ENTER, Number(sendOnEnter));
    const siteId = CoreSites.instance.getCurrentSiteId();
    CoreEvents.trigger(CoreEvents.SEND_ON_ENTER_CHANGED, { sendOnEnter }, siteId);
  }

  /** Sites with conversations have one kind of notification for all messages. */
  private async fetchPreferences(options: CoreReadOptions): Promise<AddonMessagesPreferences> {
    const preferences = await AddonMessages.instance.getMessagePreferences(options);
    if (!this.groupMessagingEnabled) {
      return preferences;
    }
    const components = preferences.components.map((component) => ({
      ...component,
      notifications: component.notifications.filter(
        ({ preferencekey }) => preferencekey === AddonMessagesProvider.NOTIFICATION_PREFERENCES_KEY,
      ),
    }));
    return { ...preferences, components };
  }
}
