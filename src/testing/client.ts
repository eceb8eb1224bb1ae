import { provideHttpClient, withXhr } from '@angular/common/http';
import { EnvironmentProviders, Injector, Provider } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { DEVICE_SERVICES } from '@/core/emulator/device-services';
import { CORE_SERVICES } from '@/core-services';
import { forgetSingletonInstances, setSingletonsInjector } from '@/singletons/singleton';

/** Call it in a `describe`: each of its tests gets a client of its own, with all the real core services on a browser's device. */
export function setUpClient(...providers: (Provider | EnvironmentProviders)[]): void {
  beforeEach(() => {
    TestBed.configureTestingModule({
      providers: [CORE_SERVICES, DEVICE_SERVICES, provideHttpClient(withXhr()), ...providers],
    });
    forgetSingletonInstances();
    setSingletonsInjector(TestBed.inject(Injector));
  });
}
