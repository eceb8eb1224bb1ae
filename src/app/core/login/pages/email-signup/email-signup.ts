/*
 * Creates an account by e-mail in up to two stages: an age check where the site asks for it, then
 * the sign-up form. fetchData first reads the public config and closes the page if sign-up isn't
 * offered, then gets the settings from which the form's fields and categories are made. create
 * validates, sends the request and passes the answer to treatReply. The reCAPTCHA answer lives in
 * a signal outside the form and is emptied on each load and after a refusal.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, ElementRef, OnInit, computed, inject, input, signal, viewChild } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreError } from '@/classes/errors';
import type { CoreSitePublicConfigRecord } from '@/classes/site/types';
import { CoreInputErrorsComponent } from '@/components/input-errors/input-errors';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreMarkRequiredComponent } from '@/components/mark-required/mark-required';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreRecaptchaComponent } from '@/components/recaptcha/recaptcha';
import { CoreShowPasswordComponent } from '@/components/show-password/show-password';
import { CoreLoginHelperProvider, CoreLoginSignupCategory } from '@/core/login/services/helper';
import { CoreFaIconDirective } from '@/directives/fa-icon';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreLinkDirective } from '@/directives/link';
import {
  CoreUserProfileField,
  CoreUserProfileFieldComponent,
  CoreUserProfileFieldDelegate,
} from '@/core/profile-fields';
import { askBeforeLeaving } from '@/services/leave-checks';
import type { CoreCountry } from '@/services/utils/utils';
import { ignoreErrors, wait } from '@/services/utils/utils/promises';
import { isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreDomUtils, CoreNavigator, CoreSites, CoreTextUtils, CoreUtils, CoreWS } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { concatenatePaths } from '@/singletons/paths';
import { Translate } from '@/singletons/platform';
import { CoreLoginSignupSettingsRecord, completeSignupForm, makeSignupForm } from './signup-form';

/** The field itself, not only the message below it. */
const firstWrongField =
  'ion-item:has(+ core-input-errors .core-input-error, + .footnote + core-input-errors .core-input-error)';
/**
 * What can take the focus inside an item. Hidden inputs are left out, as focusing them does
 * nothing.
 */
const focusable = 'input:not([type="hidden"]), textarea, [contenteditable="true"], ion-checkbox, ion-select';

/** What the site answers to a new account. */
interface SignupReply {
  /**
   * A refusal can arrive as a normal answer with false here and the reason in warnings, so a call
   * that didn't throw doesn't yet mean that the account exists.
   */
  success: boolean;
  warnings?: { message: string }[];
}

/** Makes an account on a site that lets people do so by e-mail. */
@Component({
  selector: 'page-core-login-email-signup',
  imports: [
    CoreFaIconDirective,
    CoreFormatTextDirective,
    CoreInputErrorsComponent,
    CoreLinkDirective,
    CoreLoadingComponent,
    CoreMarkRequiredComponent,
    CorePageHeaderComponent,
    CoreRecaptchaComponent,
    CoreShowPasswordComponent,
    CoreUserProfileFieldComponent,
    IonButton,
    IonCheckbox,
    IonContent,
    IonIcon,
    IonInput,
    IonItem,
    IonList,
    IonRefresher,
    IonRefresherContent,
    IonSelect,
    IonSelectOption,
    NgTemplateOutlet,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  templateUrl: './email-signup.html',
  styleUrls: ['../../login.css', './email-signup.css'],
})
export class CoreLoginEmailSignupPage implements OnInit {
  private readonly loginHelper = inject(CoreLoginHelperProvider);
  private readonly profileFields = inject(CoreUserProfileFieldDelegate);
  private readonly content = viewChild(IonContent);
  private readonly ageFormElement = viewChild<ElementRef<HTMLFormElement>>('ageForm');
  private readonly signupFormElement = viewChild<ElementRef<HTMLFormElement>>('signupFormEl');

  readonly siteUrl = input('');

  /**
   * Undefined until the config has arrived; the computed values below fall back to siteUrl or to
   * the build's name until then.
   */
  protected readonly siteConfig = signal<CoreSitePublicConfigRecord | undefined>(undefined);
  protected readonly settings = signal<CoreLoginSignupSettingsRecord | undefined>(undefined);
  protected readonly categories = signal<CoreLoginSignupCategory<CoreUserProfileField>[]>([]);
  protected readonly countries = signal<CoreCountry[]>([]);
  protected readonly settingsLoaded = signal(false);
  /**
   * Goes false when the site requires a profile field that the app can't show. fetchData then
   * leaves out its error dialog.
   */
  protected readonly allRequiredSupported = signal(true);
  /** Whether the person has to pass the age check before the form. */
  protected readonly ageDigitalConsentVerification = signal(false);
  /**
   * Set when the site answers that the person is a minor; nothing here sets it back.
   */
  protected readonly isMinor = signal(false);

  protected readonly siteName = computed(() => CoreConstants.CONFIG.sitename || this.siteConfig()?.sitename);
  /**
   * The site's https address goes before the one given to the page.
   */
  protected readonly signupUrl = computed(() =>
    concatenatePaths(this.siteConfig()?.httpswwwroot ?? this.siteUrl(), 'login/signup.php'),
  );

  /** The reCAPTCHA component writes the answer here. */
  protected readonly captcha = signal({ recaptcharesponse: '' });

  /**
   * The age can come from the input as text or as a number; verifyAge turns both into a whole
   * number.
   */
  protected readonly ageVerificationForm = new FormGroup({
    age: new FormControl<string | number>('', { nonNullable: true, validators: Validators.required }),
    country: new FormControl('', { nonNullable: true, validators: Validators.required }),
  });
  protected readonly signupForm = makeSignupForm();

  protected readonly usernameErrors = this.loginHelper.getErrorMessages('core.login.usernamerequired');
  protected readonly passwordErrors = this.loginHelper.getErrorMessages('core.login.passwordrequired');
  protected readonly emailErrors = this.loginHelper.getErrorMessages('core.login.missingemail');
  /**
   * Takes a further text for the case that the two addresses differ.
   */
  protected readonly email2Errors = this.loginHelper.getErrorMessages(
    'core.login.missingemail',
    undefined,
    'core.login.emailnotmatch',
  );
  protected readonly policyErrors = this.loginHelper.getErrorMessages('core.login.policyagree');
  /**
   * One set of messages for each name field that the site uses: `firstname` gets the key
   * core.login.missingfirstname. Before the settings arrive this is an empty object.
   */
  protected readonly namefieldsErrors = computed(() =>
    Object.fromEntries(
      (this.settings()?.namefields ?? []).map((name) => [
        name,
        this.loginHelper.getErrorMessages(`core.login.missing${name}`),
      ]),
    ),
  );

  constructor() {
    // The function reads the form at the moment of leaving. What was typed into the age check
    // doesn't count as unsaved work.
    askBeforeLeaving({ hasChanges: () => this.signupForm.dirty });
  }

  async ngOnInit(): Promise<void> {
    await this.load();
  }

  protected async load(): Promise<void> {
    this.settingsLoaded.set(false);
    // fetchData catches its own errors, so the line after it runs after a failure too.
    await this.fetchData();
    this.settingsLoaded.set(true);
  }

  /**
   * Unlike load, this leaves settingsLoaded alone, so the form isn't taken off the screen while
   * the user pulls to refresh.
   */
  protected async refreshSettings(event: RefresherCustomEvent): Promise<void> {
    await this.fetchData();
    await event.target.complete();
  }

  /** Finds out what the site asks of new users. Shows its failure itself. */
  protected async fetchData(): Promise<void> {
    try {
      const config = await CoreSites.instance.getSitePublicConfig(this.siteUrl());
      this.siteConfig.set(config);
      // False means that the page has been closed with a message, so the settings aren't needed
      // any more.
      if (!(await this.treatSiteConfig(config))) {
        return;
      }
      // Set once, when it is known: the form must not flash up before the age check.
      const needsAgeCheck = config.agedigitalconsentverification ?? (await this.askForAgeCheck());
      await this.getSignupSettings();
      this.ageDigitalConsentVerification.set(needsAgeCheck);
    } catch (error) {
      // With an unsupported required field the signal already tells the template, and a dialog
      // would say it twice.
      if (this.allRequiredSupported()) {
        void CoreDomUtils.instance.showErrorModal(error);
      }
    }
  }

  /** Whether the site lets people make accounts; if not, the screen closes. */
  protected async treatSiteConfig(config: CoreSitePublicConfigRecord): Promise<boolean> {
    // The country from the config is filled in here, before the settings arrive, so it wins over
    // theirs in getSignupSettings.
    if (config.registerauth === 'email' && !this.loginHelper.isEmailSignupDisabled(config)) {
      this.ageVerificationForm.controls.country.setValue(config.country ?? '');
      return true;
    }
    const message = Translate.instance.instant('core.login.signupplugindisabled', {
      $a: Translate.instance.instant('core.login.auth_email'),
    });
    // Goes back first, so that the message shows over the previous screen.
    await CoreNavigator.instance.back();
    void CoreDomUtils.instance.showErrorModal(message);
    return false;
  }

  private async askForAgeCheck(): Promise<boolean> {
    // Asked only when the config doesn't say it. If the call fails the answer is undefined, which
    // counts as no age check.
    const answer = await ignoreErrors(
      this.ask<{ status: boolean }>('core_auth_is_age_digital_consent_verification_enabled'),
    );
    return !!answer?.status;
  }

  protected async getSignupSettings(): Promise<void> {
    const settings = await this.ask<CoreLoginSignupSettingsRecord>('auth_email_get_signup_settings');
    // Checked before anything in the form is changed. The signal must be set before the throw,
    // since the catch in fetchData reads it.
    if (this.profileFields.hasRequiredUnsupportedField(settings.profilefields)) {
      this.allRequiredSupported.set(false);
      throw new CoreError(Translate.instance.instant('core.login.signuprequiredfieldnotsupported'));
    }
    const { country } = this.ageVerificationForm.controls;
    // Fills the country just when it is empty, so neither the config's value nor a choice made
    // before a refresh is overwritten.
    if (!country.value) {
      country.setValue(settings.country ?? '');
    }
    // A refresh fetches the settings anew, so the person has to answer again.
    this.captcha.set({ recaptcharesponse: '' });
    this.countries.set(await CoreUtils.instance.getCountryListSorted());

    // The form is completed before categories and settings are set, so these signals don't
    // announce a field to the template before its form is ready.
    completeSignupForm(this.signupForm, settings);
    this.categories.set(this.loginHelper.formatProfileFieldsForSignup(settings.profilefields));
    this.settings.set(settings);
  }

  /**
   * There is no account yet, so the call goes to the site's address without one. The reply type is
   * the caller's promise; nothing checks it here.
   */
  private ask<Reply>(method: string, data: Record<string, unknown> = {}): Promise<Reply> {
    return CoreWS.instance.callAjax<Reply>(method, data, { siteUrl: this.siteUrl() });
  }

  /** Asks the site whether the person may make an account alone. */
  protected async verifyAge(event: Event): Promise<void> {
    event.preventDefault();
    event.stopPropagation();
    if (!this.ageVerificationForm.valid) {
      void CoreDomUtils.instance.showErrorModal('core.errorinvalidform', true);
      return;
    }

    const { age, country } = this.ageVerificationForm.getRawValue();
    const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
    try {
      // The age goes through text because the input may give either kind, and parseInt cuts off a
      // fraction: "17.5" is sent as 17.
      const { status } = await this.ask<{ status: boolean }>('core_auth_is_minor', {
        age: parseInt(String(age), 10),
        country,
      });
      CoreDomUtils.instance.triggerFormSubmittedEvent(this.ageFormElement(), true);
      // True means a minor, and the form stays closed. Otherwise the country moves into the
      // sign-up form, so it needn't be chosen twice, and the age check gives way to that form.
      if (status) {
        this.isMinor.set(true);
      } else {
        this.signupForm.controls['country'].setValue(country);
        this.ageDigitalConsentVerification.set(false);
      }
    } catch {
      void CoreDomUtils.instance.showErrorModal(
        'There was an error verifying your age, please try again using the browser.',
      );
    } finally {
      await loading.dismiss();
    }
  }

  protected async create(event: Event): Promise<void> {
    event.preventDefault();
    event.stopPropagation();

    // An answer is missing only if the site has a reCAPTCHA key: without a key this is false, with
    // a key and an empty answer it is true. The form's own validation knows nothing of it, so both
    // are tested.
    const needsAnswer = !!this.settings()?.recaptchapublickey && !this.captcha().recaptcharesponse;
    if (!this.signupForm.valid || needsAnswer) {
      await this.showFirstProblem();
      return;
    }

    const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
    try {
      const data = this.buildRequest();
      // treatReply runs inside the try as well, so the loading overlay stays until it has
      // finished.
      await this.treatReply(await this.ask<SignupReply>('auth_email_signup_user', data), data.email);
    } catch (error) {
      const message = Translate.instance.instant('core.login.usernotaddederror');
      void CoreDomUtils.instance.showErrorModalDefault(error, message);
      // Only an error from the web service uses up the reCAPTCHA answer. After another one, such
      // as a lost connection, it stays for the next try.
      if (isWebServiceError(error)) {
        this.askForNewAnswer();
      }
    } finally {
      await loading.dismiss();
    }
  }

  private async showFirstProblem(): Promise<void> {
    // Fields that nobody touched say what is wrong with them only now.
    Object.values(this.signupForm.controls).forEach((control) => control.markAsDirty());
    this.signupForm.updateValueAndValidity();
    // The selector looks for the error messages, which Angular has yet to render after the change
    // above. Without this pause the first try would find none.
    await wait(0);

    const content = this.content();
    // Scrolls to the item whose message is shown. If none is found, a general message appears
    // instead, so that the button doesn't seem dead.
    const found = await CoreDomUtils.instance.scrollToElementBySelector(content, firstWrongField);
    if (found) {
      // Who uses the keyboard or a screen reader goes on there.
      const field = this.signupFormElement()?.nativeElement.querySelector(firstWrongField);
      // The page has just been scrolled to the field; preventScroll keeps the focus from moving it
      // again.
      field?.querySelector<HTMLElement>(focusable)?.focus({ preventScroll: true });
    } else {
      void CoreDomUtils.instance.showErrorModal('core.errorinvalidform', true);
    }
  }

  private buildRequest(): Record<string, unknown> & { email: string } {
    const values: Record<string, unknown> = this.signupForm.getRawValue();
    // Null and undefined become an empty text and not the words "null" or "undefined".
    const textOf = (name: string): string => String(values[name] ?? '');
    // Tells a field that the form lacks from one left empty: the first gives undefined, the second
    // an empty text. Which name fields exist depends on the site's settings.
    const clean = (name: string): string | undefined =>
      name in values ? CoreTextUtils.instance.cleanTags(textOf(name)) : undefined;

    // The fields are grouped by category for the screen; the request takes them as one flat list.
    const customFields = this.profileFields.getDataForFields(
      this.categories().flatMap((category) => category.fields),
      values,
    );
    // The user name is trimmed and put in lower case, so " Student1 " is sent as "student1". The
    // password goes out exactly as typed, as spaces may belong to it.
    return {
      username: textOf('username').trim().toLowerCase(),
      password: textOf('password'),
      firstname: clean('firstname'),
      lastname: clean('lastname'),
      email: textOf('email').trim(),
      city: clean('city'),
      country: textOf('country'),
      redirect: this.prepareWayBack(),
      recaptcharesponse: this.captcha().recaptcharesponse || undefined,
      customprofilefields: customFields.length ? customFields : undefined,
    };
  }

  /** The link in the site's e-mail leads back into the app, signed in. */
  private prepareWayBack(): string | undefined {
    const launchUrl = this.siteConfig()?.launchurl;
    // Without a launch address from the site, the request carries no redirect.
    if (!launchUrl) {
      return undefined;
    }
    const service = CoreSites.instance.determineService(this.siteUrl());
    return this.loginHelper.prepareForSSOLogin(this.siteUrl(), service, launchUrl);
  }

  private async treatReply(reply: SignupReply, email: string): Promise<void> {
    if (reply.success) {
      CoreDomUtils.instance.triggerFormSubmittedEvent(this.signupFormElement(), true);
      const message = Translate.instance.instant('core.login.emailconfirmsent', { $a: email });
      // Must come before the way back: a form that is still dirty would make the check from the
      // constructor ask about unsaved changes.
      this.signupForm.markAsPristine();
      await CoreNavigator.instance.back();
      void CoreDomUtils.instance.showAlert(Translate.instance.instant('core.success'), message);
      return;
    }
    // Only the first warning is used. The code incorrect-captcha-sol gets its own translated text,
    // no warning at all gets the general one, and any other text is shown as the site sent it. The
    // last argument is false just for the site's own text, since that isn't a translation key.
    const complaint = reply.warnings?.[0]?.message;
    const key =
      complaint === 'incorrect-captcha-sol' ? 'core.login.recaptchaincorrect' : 'core.login.usernotaddederror';
    const isOwnText = !!complaint && complaint !== 'incorrect-captcha-sol';
    void CoreDomUtils.instance.showErrorModal(isOwnText ? complaint : key, !isOwnText);
    // Any refusal asks for a new answer, whatever the complaint was about.
    this.askForNewAnswer();
  }

  /** A site checks an answer once: with the old one, every further try would fail. */
  private askForNewAnswer(): void {
    this.captcha.set({ recaptcharesponse: '' });
  }

  protected showAuthInstructions(): void {
    const title = Translate.instance.instant('core.login.instructions');
    void CoreTextUtils.instance.viewText(title, this.siteConfig()?.authinstructions ?? '');
  }

  protected showContactOnSite(): void {
    CoreUtils.instance.openInBrowser(concatenatePaths(this.siteUrl(), '/login/verify_age_location.php'));
  }
}
