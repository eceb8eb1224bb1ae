import { NgModule } from '@angular/core';
import { AddonStorageManagerModule } from './storagemanager/storagemanager.module';

/** The list of features. Without its line here, a feature is gone. */
@NgModule({ imports: [AddonStorageManagerModule] })
export class FeaturesModule {}
