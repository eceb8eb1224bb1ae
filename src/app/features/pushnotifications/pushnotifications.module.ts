import { NgModule, inject } from '@angular/core';
import { CorePushSettingsRegistry } from '@/core/settings/services/push-settings';
import { CoreInitDelegate } from '@/services/init';

/** Push notifications: the device's registration, what a tap opens, and the numbers beside the accounts. */
@NgModule({})
export class AddonPushNotificationsModule {
  constructor() {
    void inject(CoreInitDelegate).firstScreenShown.then(async () => {
      const push = (await import('./services/push-notifications')).AddonPushNotifications.instance;
      CorePushSettingsRegistry.current = push;
      const { CoreLoginHelper } = await import('@/core/login/services/helper');
      CoreLoginHelper.instance.setSiteCounter((siteId) => push.getSiteCounter(siteId));
    });
  }
}
