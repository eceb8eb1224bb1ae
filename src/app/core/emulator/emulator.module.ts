import { NgModule, inject } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { captureScreen } from '@/services/capture';
import { CoreInitDelegate } from '@/services/init';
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
      void init.firstScreenShown.then(keepAppOffline);
    }
    captureScreen.open = async (type) => (await import('./capture')).captureMedia({ type });
  }
}
