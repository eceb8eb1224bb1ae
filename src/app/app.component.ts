import { Component, Injector, OnInit, computed, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { NavigationEnd, NavigationError, RouteConfigLoadStart, Router } from '@angular/router';
import { IonApp } from '@ionic/angular/ion-app';
import { NavController } from '@ionic/angular/nav-controller';
import { TranslatePipe } from '@ngx-translate/core';
import { filter, first, map, skipUntil, takeUntil } from 'rxjs';
import { CoreRouterOutletComponent } from '@/components/router-outlet/router-outlet';
import type { CoreLoginSessionExpiredData } from '@/core/login/services/helper';
import { listenToLaunchURLs } from '@/core/login/services/launch-url';
import { CoreLangProvider } from '@/services/lang';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { SplashScreen } from '@/singletons/platform';
import { startAgain } from './guards/start-again';

/** The shell: every screen appears in its one outlet. Events that concern the whole client become navigation here. */
@Component({
  selector: 'app-root',
  imports: [IonApp, CoreRouterOutletComponent, TranslatePipe],
  template: `
    <ion-app>
      <ion-router-outlet />
      @if (isOpening()) {
        <div class="opening" role="progressbar" [attr.aria-label]="'core.loading' | translate"></div>
      }
    </ion-app>
  `,
  styles: `
    /* Only who waits longer sees it. */
    .opening {
      position: absolute;
      z-index: 200;
      height: 4px;
      animation: opening 1.5s 0.5s infinite backwards;
      background: var(--ion-color-primary-contrast);
      border-block-end: 1px solid var(--ion-color-primary);
      inset: var(--ion-safe-area-top, 0) 0 auto;
    }

    @keyframes opening {
      from {
        scale: 0 1;
      }
    }
  `,
})
export class AppComponent implements OnInit {
  private readonly langProvider = inject(CoreLangProvider);
  private readonly injector = inject(Injector);
  private readonly navController = inject(NavController);
  private readonly router = inject(Router);
  private readonly isLoadingCode = toSignal(
    this.router.events.pipe(map((event) => event instanceof RouteConfigLoadStart)),
  );
  /** The code of a screen can take long on a slow network, and until it is there the old one stays. */
  protected readonly isOpening = computed(() => this.isLoadingCode() && !!this.router.currentNavigation());

  ngOnInit(): void {
    const firstScreen = this.router.events.pipe(
      filter((event) => event instanceof NavigationEnd),
      // That screen only decides where to go, and looks like the splash screen itself.
      first((event) => !event.urlAfterRedirects.startsWith('/login/init')),
    );
    firstScreen.subscribe(() => setTimeout(() => SplashScreen.instance.hide(), 100));
    const failures = this.router.events.pipe(filter((event) => event instanceof NavigationError));
    failures.pipe(takeUntil(firstScreen)).subscribe(startAgain);
    // The code of a screen that was never open may not be on the device yet.
    failures
      .pipe(skipUntil(firstScreen))
      .subscribe(() => void CoreDomUtils.instance.showErrorModal('core.networkerrormsg', true));

    CoreEvents.on(CoreEvents.LOGOUT, () => {
      void this.navController.navigateRoot('/login/sites');
      this.langProvider.clearCustomStrings();
    });

    // The texts that the site's administrators defined come with its settings.
    CoreEvents.onMultiple([CoreEvents.LOGIN, CoreEvents.SITE_UPDATED], () => {
      const strings = CoreSites.instance.getCurrentSite()?.getStoredConfig('tool_mobile_customlangstrings');
      this.langProvider.loadCustomStrings(strings);
    });

    listenToLaunchURLs();
  }

  /**
   * Hands what a site demands of its user to the sign-in. That is no part of the first download, so it must be there
   * before the session is restored: some of these events are about the site that is current at that very moment.
   */
  async listenToSessions(): Promise<void> {
    const { CoreLoginHelperProvider } = await import('@/core/login/services/helper');
    const loginHelper = this.injector.get(CoreLoginHelperProvider);

    CoreEvents.on<CoreLoginSessionExpiredData>(CoreEvents.SESSION_EXPIRED, (data) => {
      void loginHelper.sessionExpired(data);
    });
    CoreEvents.on<{ siteId: string }>(CoreEvents.PASSWORD_CHANGE_FORCED, ({ siteId }) => {
      void loginHelper.passwordChangeForced(siteId);
    });
    CoreEvents.on<{ siteId: string }>(CoreEvents.SITE_POLICY_NOT_AGREED, ({ siteId }) => {
      loginHelper.sitePolicyNotAgreed(siteId);
    });
    CoreEvents.on<{ siteId: string }>(CoreEvents.USER_NOT_FULLY_SETUP, ({ siteId }) => {
      void loginHelper.openInAppForEdit(siteId, '/user/edit.php', 'core.usernotfullysetup');
    });
  }
}
