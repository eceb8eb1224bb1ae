import { provideHttpClient, withXhr } from '@angular/common/http';
import { EnvironmentProviders, Injector, Provider } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';
import { DEVICE_SERVICES } from '@/core/emulator/device-services';
import { CORE_SERVICES } from '@/core-services';
import { TRANSLATIONS } from '@/services/lang/loader';
import { CoreMimetypeUtilsProvider } from '@/services/utils/mimetype';
import { forgetSingletonInstances, setSingletonsInjector } from '@/singletons/singleton';
import english from '../assets/lang/en.json';

/**
 * Call it in a `describe`: each of its tests gets a client of its own, with all the real core services on a browser's
 * device, in English.
 */
export function setUpClient(...providers: (Provider | EnvironmentProviders)[]): void {
  beforeEach(async () => {
    TestBed.configureTestingModule({
      providers: [CORE_SERVICES, DEVICE_SERVICES, TRANSLATIONS, provideHttpClient(withXhr()), ...providers],
    });
    forgetSingletonInstances();
    setSingletonsInjector(TestBed.inject(Injector));

    const translate = TestBed.inject(TranslateService);
    translate.setTranslation('en', english);
    translate.setFallbackLang('en');
    translate.use('en');

    await TestBed.inject(CoreMimetypeUtilsProvider).ready;
  });
}
