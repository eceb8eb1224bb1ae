import { NgModule } from '@angular/core';
import { DEVICE_SERVICES } from './device-services';

/** Serves the device's services, with what a browser has when there is no device. */
@NgModule({ providers: [DEVICE_SERVICES] })
export class CoreEmulatorModule {}
