import { EnvironmentProviders, Injector, Provider, Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';
import { browserDatabases } from '@/core/emulator/database/databases';
import { SQLiteDBMock } from '@/core/emulator/database/sqlitedb-mock';
import { DEVICE_SERVICES } from '@/core/emulator/device-services';
import { provideCoreHttpClient } from '@/classes/interceptor';
import { siteHandlers } from '@/classes/delegate';
import { CORE_SERVICES, registerCoreSiteSchemas } from '@/core-services';
import { FEATURES, plugInFeatures } from '@/plug-in-features';
import { TRANSLATIONS } from '@/services/lang/loader';
import { CoreMimetypeUtilsProvider } from '@/services/utils/mimetype';
import { CoreEvents } from '@/singletons/events';
import { resolveIconsByName } from '@/singletons/icons';
import { forgetSingletonInstances, setSingletonsInjector } from '@/singletons/singleton';
import english from '../assets/lang/en.json';

type ClientProviders = (Provider | EnvironmentProviders)[];

const OVERLAYS = 'ion-alert, ion-loading, ion-toast, ion-modal, ion-popover, ion-action-sheet';

const openWindow = window.open;

let clients = 0;
let ownProviders: ClientProviders = [];

// The browser's own answer depends on what the tests of other files have tapped, and on how long ago that was.
Object.defineProperty(navigator, 'userActivation', {
  configurable: true,
  get: () => ({ hasBeenActive: true, isActive: true }),
});

// All pages of the tests store their files through one process of the browser, which would hold them up. That databases
// last is tested with real files: databases.spec.ts, and the journeys.
const worker = new Worker(new URL('./databases-in-memory.worker', import.meta.url), {
  type: 'module',
  name: document.baseURI,
});
window.earlyDatabases = { worker, said: [] };

/** What services of an earlier client listen to would still happen, and meet this one's site. */
class EventsOfTests extends CoreEvents {
  static forget(): void {
    this.observables.clear();
    this.uniqueEvents.clear();
  }
}

/**
 * Call it in a `describe`: each of its tests gets a client of its own, with all the real core services on a browser's
 * device, in English and with empty databases.
 */
export function setUpClient(...providers: ClientProviders): void {
  beforeEach(async () => {
    // All tests share one page: what an earlier client left open would be taken for this one's.
    document.querySelectorAll(OVERLAYS).forEach((overlay) => overlay.remove());
    EventsOfTests.forget();
    Object.assign(siteHandlers, {
      siteId: undefined,
      byRegistry: {},
      known: undefined,
      tryAgain: undefined,
    } satisfies typeof siteHandlers);
    // An app on a device replaces it.
    window.open = openWindow;
    SQLiteDBMock.folder = `client-${++clients}/`;
    // Browsers open only so many files. The last few clients may still be ending something.
    void browserDatabases.call({ type: 'remove', prefix: `client-${clients - 4}/` }).catch(() => undefined);
    ownProviders = providers;
    await startClient();
  });
}

/** For `setUpClient`: plugs in the features that the tests are about. Without it there are none. */
export function withFeatures(...modules: Type<unknown>[]): Provider {
  return { provide: FEATURES, useValue: Object.fromEntries(modules.map((module) => [module.name, module])) };
}

/** Closes the app and opens it again: what was stored is there, what was in memory is gone. */
export async function restartClient(): Promise<void> {
  await startClient();
}

async function startClient(): Promise<void> {
  // What the client before was still ending may have begun a new one.
  TestBed.resetTestingModule();
  TestBed.configureTestingModule({
    providers: [CORE_SERVICES, DEVICE_SERVICES, TRANSLATIONS, provideCoreHttpClient(), withFeatures(), ...ownProviders],
  });
  forgetSingletonInstances();
  setSingletonsInjector(TestBed.inject(Injector));
  resolveIconsByName();
  registerCoreSiteSchemas();
  plugInFeatures(TestBed.inject(Injector));

  const translate = TestBed.inject(TranslateService);
  translate.setTranslation('en', english);
  translate.setFallbackLang('en');
  translate.use('en');
  dayjs.locale('en');

  await TestBed.inject(CoreMimetypeUtilsProvider).ready;
}
