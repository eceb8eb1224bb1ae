import { NgModule, inject } from '@angular/core';
import { CoreLoginHelperProvider } from '@/core/login/services/helper';
import { CorePushSettingsRegistry } from '@/core/settings/services/push-settings';
import { CoreInitDelegate } from '@/services/init';

/** Push notifications: the device's registration, what a tap opens, and the numbers beside the accounts. */
@NgModule({})
export class AddonPushNotificationsModule {
  constructor() {
    const loginHelper = inject(CoreLoginHelperProvider);
    void inject(CoreInitDelegate).firstScreenShown.then(async () => {
      const push = (await import('./services/push-notifications')).AddonPushNotifications.instance;
      CorePushSettingsRegistry.current = push;
      loginHelper.setSiteCounter((siteId) => push.getSiteCounter(siteId));
    });
  }
}
