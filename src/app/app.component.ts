import { Component, OnInit, inject } from '@angular/core';
import { IonApp } from '@ionic/angular/ion-app';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { NavController } from '@ionic/angular/nav-controller';
import { CoreLoginHelperProvider, CoreLoginSessionExpiredData } from '@/core/login/services/login-helper';
import { CoreLangProvider } from '@/services/lang';
import { CoreEvents } from '@/singletons/events';

/** The shell: every screen appears in its one outlet. Events that concern the whole client become navigation here. */
@Component({
  selector: 'app-root',
  imports: [IonApp, IonRouterOutlet],
  template: '<ion-app><ion-router-outlet /></ion-app>',
})
export class AppComponent implements OnInit {
  private readonly langProvider = inject(CoreLangProvider);
  private readonly loginHelper = inject(CoreLoginHelperProvider);
  private readonly navController = inject(NavController);

  ngOnInit(): void {
    CoreEvents.on(CoreEvents.LOGOUT, () => {
      void this.navController.navigateRoot('/login/sites');
      this.langProvider.clearCustomStrings();
    });

    CoreEvents.on<CoreLoginSessionExpiredData>(CoreEvents.SESSION_EXPIRED, (data) => {
      void this.loginHelper.sessionExpired(data);
    });

    CoreEvents.on<{ siteId: string }>(CoreEvents.PASSWORD_CHANGE_FORCED, ({ siteId }) => {
      void this.loginHelper.passwordChangeForced(siteId);
    });

    CoreEvents.on<{ siteId: string }>(CoreEvents.SITE_POLICY_NOT_AGREED, ({ siteId }) => {
      this.loginHelper.sitePolicyNotAgreed(siteId);
    });
  }
}
