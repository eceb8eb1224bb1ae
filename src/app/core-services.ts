/*
 * Ties the tokens of the companions to the service classes and starts the singletons. `answer`
 * builds one provider for a pair, `CORE_SERVICES` gathers them, and `CoreServicesModule` provides
 * them all. When Angular creates the module, its constructor first hands over the injector and
 * then registers the tables of the site databases. A service that is to be reached through its
 * companion needs its line in `CORE_SERVICES`, and one with tables of its own needs its call in
 * `registerCoreSiteSchemas` too.
 */
import { InjectionToken, Injector, NgModule, Provider, Type, inject } from '@angular/core';
import { CoreAppProvider } from '@/services/app';
import { CoreConfigProvider } from '@/services/config';
import { CoreCronDelegate } from '@/services/cron';
import { CoreDbProvider } from '@/services/db';
import { CoreFileProvider } from '@/services/file';
import { initCoreFilepoolDB } from '@/services/filepool/database';
import { CoreInitDelegate } from '@/services/init';
import { CoreLangProvider } from '@/services/lang';
import { CoreNavigatorProvider } from '@/services/navigator';
import { CorePluginFileDelegate } from '@/services/plugin-file';
import { initCoreSearchHistoryDB } from '@/services/search-history';
import { CoreSitesProvider } from '@/services/sites';
import { initCoreSitesDB } from '@/services/sites/database';
import { CoreSyncProvider, initCoreSyncDB } from '@/services/sync';
import { initCoreOutboxDB } from '@/services/sync/outbox-table';
import { CoreUpdateManagerProvider } from '@/services/update-manager';
import { CoreWSProvider } from '@/services/ws';
import { CoreDomUtilsProvider } from '@/services/utils/dom';
import { CoreMimetypeUtilsProvider } from '@/services/utils/mimetype';
import { CoreTextUtilsProvider } from '@/services/utils/text';
import { CoreTimeUtilsProvider } from '@/services/utils/time';
import { CoreUrlUtilsProvider } from '@/services/utils/url';
import { CoreUtilsProvider } from '@/services/utils/utils';
import * as companions from '@/singletons/companions';
import { setSingletonsInjector } from '@/singletons/singleton';

/**
 * The shared type parameter makes the compiler refuse a pair whose class doesn't fit the type of
 * the companion's token.
 */
function answer<Service>(companion: { token: InjectionToken<Service> }, service: Type<Service>): Provider {
  // `useExisting` makes the token an alias: whoever injects the class and whoever injects the
  // token get the same object. With `useClass` there would be a second instance with state of its
  // own.
  return { provide: companion.token, useExisting: service };
}

/** The core services of the client, and which companion each one answers for. */
export const CORE_SERVICES: Provider[] = [
  answer(companions.CoreApp, CoreAppProvider),
  answer(companions.CoreConfig, CoreConfigProvider),
  answer(companions.CoreCron, CoreCronDelegate),
  answer(companions.CoreDB, CoreDbProvider),
  answer(companions.CoreFile, CoreFileProvider),
  answer(companions.CoreInit, CoreInitDelegate),
  answer(companions.CoreLang, CoreLangProvider),
  answer(companions.CoreNavigator, CoreNavigatorProvider),
  answer(companions.CorePluginFile, CorePluginFileDelegate),
  answer(companions.CoreSites, CoreSitesProvider),
  answer(companions.CoreSync, CoreSyncProvider),
  answer(companions.CoreUpdateManager, CoreUpdateManagerProvider),
  answer(companions.CoreWS, CoreWSProvider),
  answer(companions.CoreDomUtils, CoreDomUtilsProvider),
  answer(companions.CoreMimetypeUtils, CoreMimetypeUtilsProvider),
  answer(companions.CoreTextUtils, CoreTextUtilsProvider),
  answer(companions.CoreTimeUtils, CoreTimeUtilsProvider),
  answer(companions.CoreUrlUtils, CoreUrlUtilsProvider),
  answer(companions.CoreUtils, CoreUtilsProvider),
];

/** The tables that the core services keep in the database of each site. */
export function registerCoreSiteSchemas(): void {
  // The calls run one after the other inside the module's constructor, and nothing is awaited
  // here.
  initCoreFilepoolDB();
  initCoreSearchHistoryDB();
  initCoreSitesDB();
  initCoreSyncDB();
  initCoreOutboxDB();
}

/** The root module imports it first: the constructors of all other modules use companions. */
@NgModule({ providers: [CORE_SERVICES] })
export class CoreServicesModule {
  constructor() {
    // `inject` works only while Angular is constructing something, so the injector is taken here
    // and kept for later. It is handed over before the schemas are registered, so that a companion
    // can already be resolved from there on.
    setSingletonsInjector(inject(Injector));
    registerCoreSiteSchemas();
  }
}
