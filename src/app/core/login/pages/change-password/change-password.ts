import { Component, OnInit, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreLoginHelperProvider } from '@/core/login/services/helper';
import { CoreFaIconDirective } from '@/directives/fa-icon';
import { CoreDomUtils, CoreInit, CoreSites } from '@/singletons/companions';

/** The site wants a new password before it goes on: leads to the site's own page for it, and back. */
@Component({
  selector: 'page-core-login-change-password',
  imports: [CoreFaIconDirective, CorePageHeaderComponent, IonButton, IonContent, IonIcon, TranslatePipe],
  templateUrl: './change-password.html',
  styleUrl: '../../login.css',
})
export class CoreLoginChangePasswordPage implements OnInit {
  private readonly loginHelper = inject(CoreLoginHelperProvider);

  protected readonly changingPassword = signal(false);
  protected readonly logoutLabel = signal(this.loginHelper.getLogoutLabel());

  async ngOnInit(): Promise<void> {
    // When the page is loaded anew, the session is restored first.
    await CoreInit.instance.ready();
    this.logoutLabel.set(this.loginHelper.getLogoutLabel());
  }

  protected showHelp(): void {
    void CoreDomUtils.instance.showAlertTranslated('core.help', 'core.login.changepasswordhelp');
  }

  protected async openChangePasswordPage(): Promise<void> {
    await CoreInit.instance.ready();
    const siteId = CoreSites.instance.getCurrentSiteId();
    void this.loginHelper.openInAppForEdit(siteId, '/login/change_password.php', undefined, true);
    this.changingPassword.set(true);
  }

  /** Only the site knows whether the password was changed: if not, it sends the user here again. */
  protected login(): void {
    void this.loginHelper.goToSiteInitialPage();
    this.changingPassword.set(false);
  }

  protected logout(): void {
    void CoreSites.instance.logout();
    this.changingPassword.set(false);
  }
}
