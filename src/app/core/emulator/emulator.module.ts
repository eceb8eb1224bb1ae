import { NgModule, inject } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { captureScreen } from '@/services/capture';
import { CoreInitDelegate } from '@/services/init';
import { CoreEvents } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import { CoreDatabasesOwner } from './database/databases-owner';
import { DEVICE_SERVICES } from './device-services';
import { CoreEmulatorHelperProvider } from './emulator-helper';
import { keepAppOffline } from './file-worker';

/** Serves the device's services, with what a browser has when there is no device. */
@NgModule({ providers: [DEVICE_SERVICES] })
export class CoreEmulatorModule {
  constructor() {
    if (!inject(Platform).is('hybrid')) {
      const init = inject(CoreInitDelegate);
      init.registerProcess(inject(CoreDatabasesOwner));
      init.registerProcess(inject(CoreEmulatorHelperProvider));
      const keepApp = (): Promise<void> => keepAppOffline(Translate.instance.getLangs());
      void init.firstScreenShown.then(fetchDialogs).then(keepApp);
      CoreEvents.on(CoreEvents.LANGUAGE_CHANGED, () => void keepApp());
      // Unless it was asked, a browser that is short of room deletes all that is stored here, unsent answers included.
      CoreEvents.on(CoreEvents.LOGIN, () => void navigator.storage?.persist?.());
    }
    captureScreen.open = async (type) => (await import('./capture')).captureMedia({ type });
  }
}

/** What tells of a lost network must be there before it is lost. */
async function fetchDialogs(): Promise<void> {
  await Promise.allSettled([
    import('@/services/utils/dom/clean-html'),
    import('@ionic/angular/alert-controller'),
    import('@ionic/angular/loading-controller'),
  ]);
}
