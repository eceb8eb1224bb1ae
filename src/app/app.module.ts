import { ApplicationRef, DoBootstrap, Injector, NgModule, inject, provideAppInitializer } from '@angular/core';
import { BrowserModule } from '@angular/platform-browser';
import { RouteReuseStrategy } from '@angular/router';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { Platform } from '@ionic/angular/platform';
import { provideCoreHttpClient } from '@/classes/interceptor';
import { CoreContentLinksModule } from '@/core/content-links/content-links.module';
import { CoreCoursesModule } from '@/core/courses/courses.module';
import { browserDatabases } from '@/core/emulator/database/databases';
import { CoreEmulatorModule } from '@/core/emulator/emulator.module';
import { CoreViewerModule } from '@/core/viewer/viewer.module';
import { applyColorScheme, restoreAppearance } from '@/core/settings/services/appearance';
import { CoreSettingsInitModule } from '@/core/settings/settings-init.module';
import { CoreInitDelegate } from '@/services/init';
import { CoreLangProvider } from '@/services/lang';
import { TRANSLATIONS } from '@/services/lang/loader';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreFile, CoreInit, CoreMimetypeUtils, CoreSites, CoreUpdateManager } from '@/singletons/companions';
import { AppRoutingModule } from './app-routing.module';
import { AppComponent } from './app.component';
import { CoreSiteHomeModule } from '@/core/sitehome/sitehome.module';
import { CoreServicesModule } from './core-services';
import { plugInFeatures } from './plug-in-features';
import { provideScreens } from './screens-framework';

/** What the client consists of, and what happens at its start, in order. */
@NgModule({
  imports: [
    BrowserModule,
    CoreServicesModule,
    CoreEmulatorModule,
    CoreContentLinksModule,
    CoreViewerModule,
    CoreCoursesModule,
    CoreSiteHomeModule,
    CoreSettingsInitModule,
    AppRoutingModule,
  ],
  providers: [
    TRANSLATIONS,
    provideScreens({
      // In messages: all of them come from CoreDomUtils, which cleans them.
      innerHTMLTemplatesEnabled: true,
      animated: !matchMedia('(prefers-reduced-motion: reduce)').matches,
    }),
    provideCoreHttpClient(),
    { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
    // The first screen would show the keys of its texts for a moment.
    provideAppInitializer(() => inject(CoreLangProvider).firstTexts),
  ],
})
export class AppModule implements DoBootstrap {
  private readonly listening = Promise.withResolvers<void>();

  constructor() {
    const platform = inject(Platform);

    // Before the session opens the first site: their tables must be known by then.
    plugInFeatures(inject(Injector));

    // Until the settings can be read, the device decides.
    applyColorScheme('auto');

    const init = CoreInit.instance;
    init.registerProcess({
      name: 'CoreFileTypes',
      // Its tables need nothing else, so they arrive while the databases open.
      priority: CoreInitDelegate.MAX_RECOMMENDED_PRIORITY + 700,
      load: () => CoreMimetypeUtils.instance.ready,
    });
    init.registerProcess({
      name: 'CorePlatformReady',
      priority: CoreInitDelegate.MAX_RECOMMENDED_PRIORITY + 400,
      blocking: true,
      load: async () => void (await platform.ready()),
    });
    init.registerProcess(CoreUpdateManager.instance);
    init.registerProcess({
      name: 'CoreRestoreSession',
      priority: CoreInitDelegate.MAX_RECOMMENDED_PRIORITY + 200,
      load: async () => {
        // Somebody must hear when the session has expired.
        await this.listening.promise;
        await CoreSites.instance.restoreSession();
      },
    });
    init.registerProcess({
      name: 'CoreAppearance',
      priority: CoreInitDelegate.MAX_RECOMMENDED_PRIORITY + 200,
      load: restoreAppearance,
    });
    init.registerProcess({
      name: 'CoreClearTmpFolder',
      priority: CoreInitDelegate.MAX_RECOMMENDED_PRIORITY + 150,
      // The tab that had the databases until now may still be sending a photo from there.
      load: async () => void (browserDatabases.handedOver || (await CoreFile.instance.clearTmpFolder())),
    });
    init.executeInitProcesses();

    // Nobody waits for these. What can't be loaded now, the next start makes up for.
    const startLater = (load: () => Promise<unknown>): void =>
      void init.firstScreenShown.then(() => ignoreErrors(load()));
    // It cancels the notifications of deleted sites, also of those set in an earlier run.
    startLater(async () => (await import('@/services/local-notifications')).CoreLocalNotifications.instance);
    // The downloads that an earlier run left in the queue go on.
    startLater(async () => (await import('@/services/filepool')).CoreFilepool.instance);
  }

  ngDoBootstrap(application: ApplicationRef): void {
    const root = application.bootstrap(AppComponent);
    root.instance
      .listenToSessions()
      // Without the sign-in the user can still read what is on the device.
      .catch((error: unknown) => console.error(error))
      .finally(this.listening.resolve);
  }
}
