/*
 * Makes the page of push devices reachable and offers it as the settings of the "airnotifier"
 * processor. When the module is constructed, it ties one constant name to the route's path and
 * registers a handler whose display data carry that same name, so whoever gets the data can open
 * the page by it.
 */
import { NgModule, inject } from '@angular/core';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreNavigatorProvider } from '@/services/navigator';
import { CoreSites } from '@/singletons/companions';
import { AddonMessageOutputDelegate, AddonMessageOutputHandler } from './services/message-output-delegate';

const PAGE = 'AddonMessageOutputAirnotifierDevicesPage';

/** The devices that get push notifications. */
const airnotifier: AddonMessageOutputHandler = {
  name: 'AddonMessageOutputAirnotifier',
  processorName: 'airnotifier',
  // Both functions are needed, since the page reads the list with one and flips a switch with the
  // other: a site with just one of them gets no entry.
  isEnabled: () =>
    CoreSites.instance.wsAvailableInCurrentSite('message_airnotifier_get_user_devices') &&
    CoreSites.instance.wsAvailableInCurrentSite('message_airnotifier_enable_device'),
  getDisplayData: () => ({
    label: 'addon.messageoutput_airnotifier.processorsettingsdesc',
    icon: 'phone-portrait',
    priority: 600,
    page: PAGE,
  }),
};

/** Ways of sending notifications that have settings of their own. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      {
        path: 'push-devices',
        loadComponent: () => import('./pages/devices/devices').then((m) => m.AddonMessageOutputAirnotifierDevicesPage),
      },
    ]),
  ],
})
export class AddonMessageOutputModule {
  constructor() {
    inject(CoreNavigatorProvider).registerPages({ [PAGE]: 'push-devices' });
    inject(AddonMessageOutputDelegate).registerHandler(airnotifier);
  }
}
