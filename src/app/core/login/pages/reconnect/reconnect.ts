/*
 * Loads the account given by siteId, asks for its password and trades that for a new token.
 * ngOnInit calls loadAccount, which fills the signals in two stages: first the account itself,
 * then what the public config of the site adds. login works on that account and hands its errors
 * to the login helper, while oauthClicked takes the way through the browser. The config, once
 * fetched, is shared by both ways, by the forgotten password link and by the events that tell
 * others about the site.
 */
import { Component, ElementRef, OnDestroy, OnInit, inject, input, signal, viewChild } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreExternalContentDirective } from '@/directives/external-content';
import { CoreError, CoreSiteError } from '@/classes/errors';
import type { CoreSiteIdentityProvider, CoreSitePublicConfigRecord } from '@/classes/site/types';
import { CoreFaIconDirective } from '@/directives/fa-icon';
import { CoreFallbackImageDirective } from '@/directives/fallback-image';
import type { CorePageParams } from '@/services/navigator';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { errorCodeOf } from '@/services/utils/utils/ws-errors';
import { CoreApp, CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { CoreLogger } from '@/singletons/logger';
import { CoreLoginIdentityProvidersComponent } from '@/core/login/components/identity-providers/identity-providers';
import { CoreLoginPasswordFieldComponent } from '@/core/login/components/password-field/password-field';
import { CoreLoginSiteHeadingComponent } from '@/core/login/components/site-heading/site-heading';
import { CoreLoginHelperProvider } from '@/core/login/services/helper';

/** The account as the device knows it. */
interface Account {
  username: string;
  fullName: string;
  avatar?: string;
  siteUrl: string;
  siteName: string;
  isOAuth: boolean;
}

/** Signs in again on an account whose session has ended, and goes on where the user was. */
@Component({
  selector: 'page-core-login-reconnect',
  imports: [
    CoreExternalContentDirective,
    CoreFaIconDirective,
    CoreFallbackImageDirective,
    CoreLoginIdentityProvidersComponent,
    CoreLoginPasswordFieldComponent,
    CoreLoginSiteHeadingComponent,
    CorePageHeaderComponent,
    IonAvatar,
    IonButton,
    IonContent,
    IonIcon,
    IonList,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  templateUrl: './reconnect.html',
  styleUrls: ['../../login.css', './reconnect.css'],
})
export class CoreLoginReconnectPage implements OnInit, OnDestroy {
  private readonly loginHelper = inject(CoreLoginHelperProvider);
  /**
   * Its pageParams belong to the page in pageName; both ways of signing in pass the two on
   * together.
   */
  private readonly records = CoreNavigator.instance.getRecords<{ pageParams: CorePageParams }>();
  private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('reconnectForm');
  private readonly logger = CoreLogger.getInstance('CoreLoginReconnectPage');

  readonly siteId = input<string>();
  /** The page to open afterwards. */
  readonly pageName = input<string>();

  protected readonly credForm = new FormGroup({
    password: new FormControl('', { nonNullable: true, validators: Validators.required }),
  });
  /**
   * Read once when the page is created; a later change of the session doesn't alter it.
   */
  protected readonly isLoggedOut = CoreSites.instance.getCurrentSite()?.isLoggedOut() ?? false;

  protected readonly account = signal<Account | undefined>(undefined);
  protected readonly showSiteAvatar = signal(false);
  protected readonly logoUrl = signal<string | undefined>(undefined);
  protected readonly identityProviders = signal<CoreSiteIdentityProvider[]>([]);
  /**
   * Only a fetched config can turn this off, so it stays true when none arrives.
   */
  protected readonly showForgottenPassword = signal(true);

  private siteConfig?: CoreSitePublicConfigRecord;
  /**
   * Keeps LOGIN_SITE_CHECKED to one time per page.
   */
  private eventThrown = false;
  private viewLeft = false;

  async ngOnInit(): Promise<void> {
    try {
      // A failed fetch of the config doesn't end up in the catch, as loadAccount ignores it. A
      // missing site, missing info or a failed version check does.
      await this.loadAccount();
    } catch (error) {
      // Without the account there is nothing to sign in to.
      this.logger.error('Could not open the account', error);
      await this.cancel();
    }
  }

  ngOnDestroy(): void {
    // loadAccount may still be waiting. It reads this flag afterwards, so that LOGIN_SITE_CHECKED
    // isn't triggered once the page has gone and LOGIN_SITE_UNCHECKED has been sent.
    this.viewLeft = true;
    // The config is undefined here if the page was left before it arrived.
    CoreEvents.trigger(CoreEvents.LOGIN_SITE_UNCHECKED, { config: this.siteConfig }, this.siteId());
  }

  protected async login(event: Event): Promise<void> {
    event.preventDefault();
    event.stopPropagation();
    CoreApp.instance.closeKeyboard();

    const account = this.account();
    const { password } = this.credForm.getRawValue();
    // The first complaint wins: an empty password while offline gives
    // "core.login.passwordrequired", a filled one while offline gives "core.networkerrormsg", and
    // a filled one while online gives false.
    const complaint =
      (!password && 'core.login.passwordrequired') || (!CoreApp.instance.isOnline() && 'core.networkerrormsg');
    if (complaint) {
      void CoreDomUtils.instance.showErrorModal(complaint, true);
      return;
    }
    // The account is undefined until loadAccount has set it, and until then submitting has no
    // effect.
    if (!account) {
      return;
    }

    const { siteUrl, username } = account;
    const loading = await CoreDomUtils.instance.showModalLoading();
    try {
      // The order matters. If the site refuses the password this throws, the steps below are
      // skipped and the stored token is left alone.
      const answer = await CoreSites.instance.getUserToken(siteUrl, username, password);
      await CoreSites.instance.updateSiteToken(siteUrl, username, answer.token, answer.privateToken);
      CoreDomUtils.instance.triggerFormSubmittedEvent(this.formElement(), true);
      await CoreSites.instance.updateSiteInfoByUrl(siteUrl, username);

      // The password doesn't stay on the screen.
      this.credForm.reset();
      await this.loginHelper.goToSiteInitialPage({
        redirectPage: this.pageName(),
        redirectParams: this.records.pageParams,
      });
    } catch (error) {
      // Not waited for, so the loading modal can be dismissed while the helper still deals with
      // the error. It gets the password read at the start, which the reset below doesn't touch.
      void this.loginHelper.treatUserTokenError(siteUrl, error, username, password);
      // An error that says the account is logged out leaves nothing to retry here, so the page is
      // given up.
      if (error instanceof CoreSiteError && error.loggedOut) {
        await this.cancel();
      } else if (errorCodeOf(error) === 'forcepasswordchangenotice') {
        // This error clears the field, since the old password is due for a change. After others,
        // such as a lost connection, the text stays for another try.
        this.credForm.reset();
      }
    } finally {
      await loading.dismiss();
    }
  }

  /** Ends the session. That leads to the list of sites. */
  protected async cancel(event?: Event): Promise<void> {
    // There is no event when ngOnInit or login calls this.
    event?.preventDefault();
    event?.stopPropagation();
    await CoreSites.instance.logout();
  }

  protected forgottenPassword(): void {
    const account = this.account();
    if (account) {
      // The config may still be undefined at this point; the address and username come from the
      // account alone.
      void this.loginHelper.forgottenPasswordClicked(account.siteUrl, account.username, this.siteConfig);
    }
  }

  protected oauthClicked(provider: CoreSiteIdentityProvider): void {
    const siteUrl = this.account()?.siteUrl ?? '';
    const { pageParams } = this.records;
    const launchUrl = this.siteConfig?.launchurl;
    void this.loginHelper.confirmAndOpenBrowserForOAuthLogin(siteUrl, provider, launchUrl, this.pageName(), pageParams);
  }

  private async loadAccount(): Promise<void> {
    const site = await CoreSites.instance.getSite(this.siteId());
    const info = site.getInfo();
    if (!info) {
      // Ends in the catch of ngOnInit, which logs the error and ends the session.
      throw new CoreError('Invalid site');
    }

    // Set before the config is requested, so that signing in by password doesn't depend on that
    // request.
    this.account.set({
      username: info.username,
      fullName: info.fullname,
      avatar: info.userpictureurl,
      siteUrl: info.siteurl,
      siteName: site.getSiteName(),
      isOAuth: site.isOAuth(),
    });
    // With a fixed site its logo says more than the user's picture.
    const fixedSites = this.loginHelper.getFixedSites();
    this.showSiteAvatar.set(!!info.userpictureurl && fixedSites === '');

    const config = await ignoreErrors(site.getPublicConfig());
    // The page goes on with the defaults of its signals: no logo, no identity providers, and the
    // forgotten password option shown.
    if (!config) {
      return;
    }
    // Stored before the version check, so ngOnDestroy can pass it on even if that check fails.
    this.siteConfig = config;
    await CoreSites.instance.checkRequiredMinimumVersion(config, site.getId());

    // For a site at S, a picture under S/theme/image.php is hidden, while one under
    // S/pluginfile.php keeps the choice made above.
    if (info.userpictureurl?.startsWith(`${info.siteurl}/theme/image.php`)) {
      // The theme's picture for those who have none.
      this.showSiteAvatar.set(false);
    }
    this.logoUrl.set(this.loginHelper.getLogoUrl(config));

    // Worked out once and used for both decisions below, so they rest on the same list.
    const disabled = this.loginHelper.getDisabledFeatures(config);
    this.identityProviders.set(this.loginHelper.getValidIdentityProviders(config, disabled));
    this.showForgottenPassword.set(!this.loginHelper.isForgottenPasswordDisabled(config, disabled));

    // Both flags are read after the awaits, as the user may have left in the meantime.
    if (!this.eventThrown && !this.viewLeft) {
      this.eventThrown = true;
      CoreEvents.trigger(CoreEvents.LOGIN_SITE_CHECKED, { config });
    }
  }
}
