import { NgModule } from '@angular/core';
import { AddonModPageModule } from './page/page.module';
import { AddonStorageManagerModule } from './storagemanager/storagemanager.module';

/** The list of features. Without its line here, a feature is gone. */
@NgModule({ imports: [AddonModPageModule, AddonStorageManagerModule] })
export class FeaturesModule {}
// The list of features. Without its line here, a feature is gone.
export { AddonStorageManagerModule } from './storagemanager/storagemanager.module';
