import { EnvironmentProviders, inject, makeEnvironmentProviders, provideAppInitializer } from '@angular/core';
import { type IonicConfig, initialize } from '@ionic/core/components';
import { AngularDelegate, ConfigToken, provideComponentInputBinding } from '@/components/router-outlet/framework';
import { resolveIconsByName } from '@/singletons/icons';

/**
 * Sets up the screens framework. Its own `provideIonicAngular` does the same and brings modals and popovers along,
 * 22 kB of the first download; ours arrive with their first use (`singletons/overlay-controllers.ts`).
 */
export function provideScreens(config: IonicConfig = {}): EnvironmentProviders {
  return makeEnvironmentProviders([
    { provide: ConfigToken, useValue: { mode: 'md', useSetInputAPI: true, hardwareBackButton: true, ...config } },
    provideAppInitializer(() => {
      // The class that the framework's styles wait for.
      document.documentElement.classList.add('ion-ce');
      initialize(inject(ConfigToken));
      resolveIconsByName();
      void customElements.whenDefined('ion-content').then(showFieldsAtOnce);
    }),
    provideComponentInputBinding(),
    AngularDelegate,
  ]);
}

/**
 * On phones the framework scrolls to each field that gets the focus, in up to 0.4 s. Who scrolls on meanwhile would be
 * pulled back, and their tap would miss its button.
 */
function showFieldsAtOnce({ prototype }: { prototype: HTMLIonContentElement }): void {
  const { scrollByPoint } = prototype;
  prototype.scrollByPoint = function (x, y) {
    return scrollByPoint.call(this, x, y, 0);
  };
}
