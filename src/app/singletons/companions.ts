import { InjectionToken } from '@angular/core';
import type { CoreAppProvider } from '@/services/app';
import type { CoreConfigProvider } from '@/services/config';
import type { CoreCronDelegate } from '@/services/cron';
import type { CoreDbProvider } from '@/services/db';
import type { CoreFileProvider } from '@/services/file';
import type { CoreInitDelegate } from '@/services/init';
import type { CoreLangProvider } from '@/services/lang';
import type { CoreNavigatorProvider } from '@/services/navigator';
import type { CorePluginFileDelegate } from '@/services/plugin-file';
import type { CoreSitesProvider } from '@/services/sites';
import type { CoreSyncProvider } from '@/services/sync';
import type { CoreUpdateManagerProvider } from '@/services/update-manager';
import type { CoreWSProvider } from '@/services/ws';
import type { CoreDomUtilsProvider } from '@/services/utils/dom';
import type { CoreMimetypeUtilsProvider } from '@/services/utils/mimetype';
import type { CoreTextUtilsProvider } from '@/services/utils/text';
import type { CoreTimeUtilsProvider } from '@/services/utils/time';
import type { CoreUrlUtilsProvider } from '@/services/utils/url';
import type { CoreUtilsProvider } from '@/services/utils/utils';
import { CoreSingleton, makeSingleton } from './singleton';

// Only types come from the services, so every room below them can use a companion. The root module says which class
// answers for which companion (core-services.ts).
function companionOf<Service>(name: string): CoreSingleton<Service> & { readonly token: InjectionToken<Service> } {
  const token = new InjectionToken<Service>(name);
  return class extends makeSingleton(token) {
    static readonly token = token;
  };
}

/** The app database, and the state of the device: platform, network, keyboard, pending redirect. */
export class CoreApp extends companionOf<CoreAppProvider>('CoreApp') {}

/** App settings by name. */
export class CoreConfig extends companionOf<CoreConfigProvider>('CoreConfig') {}

/** Periodic jobs. */
export class CoreCron extends companionOf<CoreCronDelegate>('CoreCron') {}

/** Open databases by name. */
export class CoreDB extends companionOf<CoreDbProvider>('CoreDB') {}

/** The device's file area. */
export class CoreFile extends companionOf<CoreFileProvider>('CoreFile') {}

/** The work done at start, in its order. */
export class CoreInit extends companionOf<CoreInitDelegate>('CoreInit') {}

/** Languages and custom texts. */
export class CoreLang extends companionOf<CoreLangProvider>('CoreLang') {}

/** Opens pages by their names. */
export class CoreNavigator extends companionOf<CoreNavigatorProvider>('CoreNavigator') {}

/** Handlers of site file addresses, by component. */
export class CorePluginFile extends companionOf<CorePluginFileDelegate>('CorePluginFile') {}

/** The stored sites, and the current one. */
export class CoreSites extends companionOf<CoreSitesProvider>('CoreSites') {}

/** What is being edited or synchronised, and when it last was. */
export class CoreSync extends companionOf<CoreSyncProvider>('CoreSync') {}

/** Steps that run once after an update of the app. */
export class CoreUpdateManager extends companionOf<CoreUpdateManagerProvider>('CoreUpdateManager') {}

/** Talks to the web services of sites. */
export class CoreWS extends companionOf<CoreWSProvider>('CoreWS') {}

/** Dialogs, toasts, loading overlays, errors on screen, and elements of the page. */
export class CoreDomUtils extends companionOf<CoreDomUtilsProvider>('CoreDomUtils') {}

/** File extensions and MIME types. */
export class CoreMimetypeUtils extends companionOf<CoreMimetypeUtilsProvider>('CoreMimetypeUtils') {}

/** Text, HTML and JSON. */
export class CoreTextUtils extends companionOf<CoreTextUtilsProvider>('CoreTextUtils') {}

/** Dates and durations. */
export class CoreTimeUtils extends companionOf<CoreTimeUtilsProvider>('CoreTimeUtils') {}

/** Building addresses, and the tokens in those of site files. */
export class CoreUrlUtils extends companionOf<CoreUrlUtilsProvider>('CoreUrlUtils') {}

/** Promises, objects, lists, and the opening of files and links. */
export class CoreUtils extends companionOf<CoreUtilsProvider>('CoreUtils') {}
