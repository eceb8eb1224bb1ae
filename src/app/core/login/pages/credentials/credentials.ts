/*
 * Signs the user in with a form, or opens the browser where the site demands its own login page.
 * The site's public config arrives with the navigation or from checkSite, and treatSiteConfig
 * turns it into the signals for the template. With a fixed site the check runs as the page opens;
 * otherwise the site counts as checked already. login then gets a token, stores the account and
 * goes to its first page. Other parts of the app hear through events when a site is checked here
 * and when the page is left.
 */
import {
  Component,
  ElementRef,
  OnDestroy,
  OnInit,
  inject,
  input,
  linkedSignal,
  signal,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { debounceTime } from 'rxjs';
import type { CoreSiteIdentityProvider, CoreSitePublicConfigRecord } from '@/classes/site/types';
import { CoreSiteError } from '@/classes/errors';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreFaIconDirective } from '@/directives/fa-icon';
import { errorCodeOf } from '@/services/utils/utils/ws-errors';
import { CoreApp, CoreDomUtils, CoreNavigator, CoreSites, CoreUtils } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import { CoreLoginIdentityProvidersComponent } from '@/core/login/components/identity-providers/identity-providers';
import { CoreLoginPasswordFieldComponent } from '@/core/login/components/password-field/password-field';
import { CoreLoginSiteHeadingComponent } from '@/core/login/components/site-heading/site-heading';
import { CoreLoginHelperProvider } from '@/core/login/services/helper';
import { showSiteWarning } from '@/core/login/services/helper/notices';
import { scanSignInCode, showQRInstructions } from '@/core/login/services/qr-code';

/** Signs in to one site with user name and password, or leads to the site's other ways in. */
@Component({
  selector: 'page-core-login-credentials',
  imports: [
    CoreFaIconDirective,
    CoreFormatTextDirective,
    CoreLoadingComponent,
    CoreLoginIdentityProvidersComponent,
    CoreLoginPasswordFieldComponent,
    CoreLoginSiteHeadingComponent,
    CorePageHeaderComponent,
    IonButton,
    IonContent,
    IonIcon,
    IonInput,
    IonItem,
    IonList,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  templateUrl: './credentials.html',
  styleUrl: '../../login.css',
})
export class CoreLoginCredentialsPage implements OnInit, OnDestroy {
  private readonly loginHelper = inject(CoreLoginHelperProvider);
  /**
   * The config is handed over as an object and not as part of the address. It may be missing,
   * which treatSiteConfig allows for.
   */
  private readonly records = CoreNavigator.instance.getRecords<{ siteConfig: CoreSitePublicConfigRecord }>();
  private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('credentialsForm');

  /**
   * Inputs can't be written by the component itself. The alias keeps the outer name siteUrl, while
   * the signal of that name below can take the address that the check returns.
   */
  readonly givenSiteUrl = input<string>(undefined, { alias: 'siteUrl' });
  readonly givenSiteName = input<string>(undefined, { alias: 'siteName' });
  readonly givenLogoUrl = input<string>(undefined, { alias: 'logoUrl' });
  readonly urlToOpen = input<string>();
  readonly username = input<string>();

  // What a check of the site finds out takes the place of what was given.
  protected readonly siteUrl = linkedSignal(() => this.givenSiteUrl() ?? '');
  /**
   * An empty name becomes undefined, so the two count as the same.
   */
  protected readonly siteName = linkedSignal(() => this.givenSiteName() || undefined);
  protected readonly logoUrl = linkedSignal(() =>
    CoreConstants.CONFIG.forceLoginLogo ? undefined : this.givenLogoUrl() || undefined,
  );
  protected readonly siteChecked = signal(false);
  protected readonly isBrowserSSO = signal(false);
  protected readonly pageLoaded = signal(false);
  protected readonly showForgottenPassword = signal(true);
  protected readonly authInstructions = signal<string | undefined>(undefined);
  protected readonly identityProviders = signal<CoreSiteIdentityProvider[]>([]);
  protected readonly canSignup = signal(false);
  /**
   * Calls a method while the fields are being set, and that method uses loginHelper, so this must
   * stay below the injected fields.
   */
  protected readonly showScanQR = this.canScanQR();
  /** Where the way back leads when no page is beneath, as after a reload. A fixed site has no other before it. */
  protected readonly wayBack = this.loginHelper.isFixedUrlSet() ? undefined : '/login/site';

  protected readonly credForm = new FormGroup({
    username: new FormControl('', { nonNullable: true, validators: Validators.required }),
    password: new FormControl('', { nonNullable: true, validators: Validators.required }),
  });

  /**
   * Starts with what the previous page passed on; checkSite replaces it with a newer config.
   */
  private siteConfig = this.records.siteConfig;
  /**
   * Stays undefined until an account has been stored, which tells the listeners of the last event
   * whether the sign-in worked.
   */
  private siteId?: string;
  /**
   * treatSiteConfig can run more than once, but LOGIN_SITE_CHECKED goes out once for each page.
   */
  private eventThrown = false;
  /**
   * Requests may still be running when the user leaves. They look at this before they store an
   * account or open the browser.
   */
  private viewLeft = false;

  constructor() {
    // The subscription is made in the constructor because takeUntilDestroyed without an argument
    // needs the injection context.
    if (CoreApp.instance.isIOS()) {
      // Autofill there writes into the inputs without telling anybody.
      this.credForm.valueChanges.pipe(debounceTime(1000), takeUntilDestroyed()).subscribe(() => this.copyFilledTexts());
    }
  }

  async ngOnInit(): Promise<void> {
    this.credForm.controls.username.setValue(this.username() ?? '');
    // Uses the config that was passed on, so name and logo can show before any check has ended.
    this.treatSiteConfig();

    if (this.loginHelper.isFixedUrlSet()) {
      // Nobody has checked the site yet: its screen was skipped.
      await this.checkSite(this.siteUrl());
    } else {
      this.siteChecked.set(true);
      this.pageLoaded.set(true);
    }
  }

  ngOnDestroy(): void {
    this.viewLeft = true;
    // Sent on every leave, signed in or not. siteId is set in the first case and undefined in the
    // second.
    CoreEvents.trigger(CoreEvents.LOGIN_SITE_UNCHECKED, { config: this.siteConfig }, this.siteId);
  }

  protected async login(event?: Event): Promise<void> {
    event?.preventDefault();
    event?.stopPropagation();
    CoreApp.instance.closeKeyboard();

    const siteUrl = this.siteUrl();
    const { username, password } = this.credForm.getRawValue();

    // An unchecked site, or one that signs in through the browser, is checked first. If the form
    // turns out to be enough, login calls itself once more, and that call gets past this condition
    // and reads the corrected address. If the check fails, checkSite has shown why and nothing
    // else happens.
    if (!this.siteChecked() || this.isBrowserSSO()) {
      await this.checkSite(siteUrl);
      if (this.siteChecked() && !this.isBrowserSSO()) {
        await this.login();
      }
      return;
    }

    // Takes the first complaint that applies: with both fields empty, the user is asked for the
    // name and not the password. If nothing is wrong the result is false.
    const complaint =
      (!username && 'core.login.usernamerequired') ||
      (!password && 'core.login.passwordrequired') ||
      (!CoreApp.instance.isOnline() && 'core.networkerrormsg');
    if (complaint) {
      void CoreDomUtils.instance.showErrorModal(complaint, true);
      return;
    }

    const loading = await CoreDomUtils.instance.showModalLoading();
    try {
      const answer = await CoreSites.instance.getUserToken(siteUrl, username, password);
      // Checked between the token and the new account, so that someone who went back isn't signed
      // in afterwards. The finally block still removes the loading overlay.
      if (this.viewLeft) {
        return; // The user has gone back meanwhile.
      }
      // Uses the address from the answer, which can differ from the one that was asked.
      const siteId = await CoreSites.instance.newSite(answer.siteUrl, answer.token, answer.privateToken);
      // The password doesn't stay on the screen.
      this.credForm.reset();
      // Kept before the navigation, because that destroys the page and ngOnDestroy passes the id
      // on.
      this.siteId = siteId;
      await this.loginHelper.goToSiteInitialPage({ urlToOpen: this.urlToOpen() });
    } catch (error) {
      void this.loginHelper.treatUserTokenError(siteUrl, error, username, password);
      // A site that logged the user out leads to the list of accounts. A demanded password change
      // empties just the password. After other errors both texts stay for another try.
      if (error instanceof CoreSiteError && error.loggedOut) {
        void CoreNavigator.instance.openRoot('/login/sites');
      } else if (errorCodeOf(error) === 'forcepasswordchangenotice') {
        this.credForm.controls.password.reset();
      }
    } finally {
      await loading.dismiss();
      CoreDomUtils.instance.triggerFormSubmittedEvent(this.formElement(), true);
    }
  }

  protected forgottenPassword(): void {
    const { username } = this.credForm.getRawValue();
    void this.loginHelper.forgottenPasswordClicked(this.siteUrl(), username, this.siteConfig);
  }

  protected oauthClicked(provider: CoreSiteIdentityProvider): void {
    void this.loginHelper.confirmAndOpenBrowserForOAuthLogin(this.siteUrl(), provider, this.siteConfig?.launchurl);
  }

  protected signUp(): void {
    void CoreNavigator.instance.openPath('/login/emailsignup', { siteUrl: this.siteUrl() });
  }

  protected openSettings(): void {
    void CoreNavigator.instance.openPath('/settings');
  }

  protected showInstructionsAndScanQR(): void {
    void showQRInstructions(() => scanSignInCode());
  }

  /** Finds out how the site signs users in. Shows its failure itself. */
  protected async checkSite(siteUrl: string): Promise<void> {
    this.pageLoaded.set(false);
    const protocol = siteUrl.startsWith('http://') ? 'http://' : undefined;
    try {
      const result = await CoreSites.instance.checkSite(siteUrl, protocol);
      // Set after the check has succeeded. After a failure on a fixed site it stays false, so the
      // next press of the button checks again.
      this.siteChecked.set(true);
      this.siteUrl.set(result.siteUrl);
      this.siteConfig = result.config;
      this.treatSiteConfig();

      // The warning appears at once but holds nothing up, unless the question about the browser
      // follows; that one waits for it.
      const warned = showSiteWarning(result.warning);

      this.isBrowserSSO.set(this.loginHelper.isSSOLoginNeeded(result.code));
      // The browser isn't offered while such a sign-in is already under way, nor after the user
      // has left the page.
      if (this.isBrowserSSO() && !CoreApp.instance.isSSOAuthenticationOngoing() && !this.viewLeft) {
        await warned;
        void this.loginHelper.confirmAndOpenBrowserForSSOLogin(
          result.siteUrl,
          result.code,
          result.service,
          result.config?.launchurl,
        );
      }
    } catch (error) {
      void CoreDomUtils.instance.showErrorModal(error);
    } finally {
      this.pageLoaded.set(true);
    }
  }

  /**
   * Without a config, whatever depends on it is emptied, but the name and logo that were given
   * stay.
   */
  protected treatSiteConfig(): void {
    const config = this.siteConfig;
    if (!config) {
      this.authInstructions.set(undefined);
      this.canSignup.set(false);
      this.identityProviders.set([]);
      return;
    }

    // A name set in the build goes before the one that the site reports.
    this.siteName.set(CoreConstants.CONFIG.sitename || config.sitename);
    this.logoUrl.set(this.loginHelper.getLogoUrl(config));
    this.authInstructions.set(config.authinstructions || Translate.instance.instant('core.login.loginsteps'));

    // Worked out once and passed to the three checks below.
    const disabled = this.loginHelper.getDisabledFeatures(config);
    this.identityProviders.set(this.loginHelper.getValidIdentityProviders(config, disabled));
    // Both must hold: the site registers by e-mail, and the feature isn't disabled for the app.
    this.canSignup.set(config.registerauth === 'email' && !this.loginHelper.isEmailSignupDisabled(config, disabled));
    this.showForgottenPassword.set(!this.loginHelper.isForgottenPasswordDisabled(config, disabled));

    if (!this.eventThrown && !this.viewLeft) {
      this.eventThrown = true;
      CoreEvents.trigger(CoreEvents.LOGIN_SITE_CHECKED, { config });
    }
  }

  private canScanQR(): boolean {
    if (!CoreUtils.instance.canScanQR()) {
      return false;
    }
    // The setting decides when it is there, even if it is false. Only when it is null or undefined
    // does a fixed site decide.
    return CoreConstants.CONFIG.displayqroncredentialscreen ?? this.loginHelper.isFixedUrlSet();
  }

  /**
   * Finds each input by the name of its control, so the name attributes in the templates, that of
   * the password field included, must match the keys of credForm.
   */
  private copyFilledTexts(): void {
    for (const [name, control] of Object.entries(this.credForm.controls)) {
      const field = this.formElement()?.nativeElement.querySelector<HTMLInputElement>(`input[name="${name}"]`);
      // Setting a value fires valueChanges, which brings this method back a second later. Copying
      // only what differs ends that circle.
      if (field && field.value !== control.value) {
        control.setValue(field.value);
      }
    }
  }
}
