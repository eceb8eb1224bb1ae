import { InjectionToken, Injector, Type, createNgModule } from '@angular/core';
import * as features from '@/features/features.module';

/** The modules of the features, by their names. */
export const FEATURES = new InjectionToken<Readonly<Record<string, Type<unknown>>>>('FEATURES', {
  factory: () => features,
});

/** Makes the module of each feature, which registers what the feature does. A broken one leaves the others alone. */
export function plugInFeatures(injector: Injector): void {
  for (const [name, feature] of Object.entries(injector.get(FEATURES))) {
    try {
      createNgModule(feature, injector);
    } catch (error) {
      // Also in production, where the logger is mute: nothing else would tell why it is missing.
      console.error(`The feature ${name} could not be plugged in`, error);
    }
  }
}
