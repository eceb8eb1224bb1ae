/*
 * Takes the user from an address or a listed site to the credentials page or to a sign-in in the
 * browser. The constructor settles the mode: several fixed sites are offered as a list or buttons,
 * otherwise the field is followed and a finder is asked. Searching runs from searchSite through
 * the debounced searchFunction to findSites, which fills the signals that the template reads.
 * Connecting runs from connect through checkSite to login, while demo sites sign in directly with
 * their own user name and password. Failures to connect end in showLoginIssue, which can start
 * connect again.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, DestroyRef, ElementRef, OnInit, computed, inject, input, signal, viewChild } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { AbstractControl, FormControl, FormGroup, ReactiveFormsModule, ValidationErrors } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonSearchbar } from '@ionic/angular/ion-searchbar';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { IonThumbnail } from '@ionic/angular/ion-thumbnail';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreCanceledError, CoreError, CoreSiteError } from '@/classes/errors';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreAutoFocusDirective } from '@/directives/auto-focus';
import { CoreFaIconDirective } from '@/directives/fa-icon';
import { CoreFallbackImageDirective } from '@/directives/fallback-image';
import type { CoreSiteCheckResult } from '@/services/sites';
import { debounce, ignoreErrors } from '@/services/utils/utils/promises';
import { CoreApp, CoreConfig, CoreDomUtils, CoreNavigator, CoreSites, CoreUtils } from '@/singletons/companions';
import { CoreDemoSite } from '@/singletons/config';
import { CoreConstants } from '@/singletons/constants';
import { openModal } from '@/singletons/modal';
import { ModalController, Translate } from '@/singletons/platform';
import { CoreUrl } from '@/singletons/url';
import { CoreLoginHelperProvider, CoreLoginSiteInfo } from '@/core/login/services/helper';
import { CoreLoginSiteOnboardingComponent } from '@/core/login/components/site-onboarding/site-onboarding';
import { showSiteWarning } from '@/core/login/services/helper/notices';
import { waitForSite } from '@/core/login/services/helper/site-wait';
import { showQRInstructions } from '@/core/login/services/qr-code';
import { CoreCustomURLSchemes, openCustomURL } from '@/core/login/services/custom-url-schemes';
import { showCannotConnect } from './cannot-connect';
import { CoreLoginSiteInfoExtended, SiteDisplay, extendSiteInfo, getSiteDisplay } from './site-info';

/** From this length on a text may be an address or a search. */
const MIN_LENGTH = 3;

/** Where a user who adds an account says which site it is on. */
@Component({
  selector: 'page-core-login-site',
  imports: [
    CoreAutoFocusDirective,
    CoreFaIconDirective,
    CoreFallbackImageDirective,
    CorePageHeaderComponent,
    IonButton,
    IonContent,
    IonIcon,
    IonInput,
    IonItem,
    IonLabel,
    IonList,
    IonSearchbar,
    IonSpinner,
    IonThumbnail,
    NgTemplateOutlet,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  templateUrl: './site.html',
  styleUrls: ['../../login.css', './site.css'],
  host: { '(pointerdown)': 'touched = true', '(keydown)': 'touched = true', '(input)': 'touched = true' },
})
export class CoreLoginSitePage implements OnInit {
  private readonly loginHelper = inject(CoreLoginHelperProvider);
  private readonly destroyRef = inject(DestroyRef);
  private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('siteFormElement');

  /** Whether the address takes the focus. */
  readonly showKeyboard = input(false, { transform: (value: unknown) => String(value) === 'true' });

  /** What is shown of a site; settled once. */
  protected readonly siteFinderSettings: SiteDisplay = getSiteDisplay();
  /** The sites of this build, when there are several. */
  protected readonly fixedSites?: CoreLoginSiteInfoExtended[];
  /** "url", "list", "buttons"; anything else searches while the user types. */
  protected readonly siteSelector: string;

  protected readonly filter = signal('');
  /**
   * Trimmed and lowercased here, because filterSites lowercases just the texts of the sites and
   * expects the search to be lowercase already.
   */
  protected readonly filteredSites = computed(() => this.filterSites(this.filter().trim().toLowerCase()));

  protected readonly sites = signal<CoreLoginSiteInfoExtended[]>([]);
  /**
   * Kept apart from the list itself: findSites can set this to false while the old results stay in
   * place to fade out.
   */
  protected readonly hasSites = signal(false);
  protected readonly loadingSites = signal(false);
  protected readonly enteredSiteUrl = signal<CoreLoginSiteInfoExtended | undefined>(undefined);
  protected readonly hasChoice = computed(() => this.hasSites() || !!this.enteredSiteUrl());

  /**
   * A missing setting counts as true, but a configured false hides the button even where scanning
   * is possible.
   */
  protected readonly showScanQR =
    CoreUtils.instance.canScanQR() && (CoreConstants.CONFIG.displayqronsitescreen ?? true);

  /**
   * The validator runs for the first time while the control is being built, before later fields
   * and the constructor body. It must not come to depend on anything set there.
   */
  protected readonly siteForm = new FormGroup({
    siteUrl: new FormControl('', { nonNullable: true, validators: (control) => this.validateAddress(control) }),
  });
  /**
   * The stream reports later changes only, so the status at the start has to be given separately.
   */
  protected readonly formStatus = toSignal(this.siteForm.statusChanges, { initialValue: this.siteForm.status });

  /** Where the way back leads when no page is beneath, as after a reload. */
  protected readonly wayBack = signal<string | undefined>(undefined);

  /** Whether the user has done anything here. */
  protected touched = false;

  /**
   * Typing on within the second replaces the waiting search. One that was already sent isn't
   * stopped, which is why findSites checks its text again.
   */
  protected readonly searchFunction = debounce((search: string) => this.findSites(search), 1000);

  constructor() {
    const configured = CoreConstants.CONFIG.multisitesdisplay;
    const fixedSites = this.loginHelper.hasSeveralFixedSites() ? this.loginHelper.getFixedSites() : '';
    // A string means that there is no list to choose from; fixedSites then stays undefined, and
    // the other methods take that as the sign of a free address.
    if (typeof fixedSites === 'string') {
      this.siteSelector = configured;
      return;
    }

    // Has to come before the sites are extended, since extendSiteInfo reads displayurl to decide
    // whether the address text is filled.
    if (configured === 'listnourl') {
      this.siteFinderSettings.displayurl = false;
    }
    this.fixedSites = fixedSites.map((site) => extendSiteInfo(site, this.siteFinderSettings));
    // One site with an image is enough to keep the images; with none at all their place is given
    // up for the whole list.
    if (!fixedSites.some((site) => site.imageurl)) {
      this.siteFinderSettings.displayimage = false;
    }
    const chosen = configured === 'listnourl' ? 'list' : configured;
    const suitable = fixedSites.length > 3 ? 'list' : 'buttons';
    // An explicit "list" or "buttons" wins over the number of sites. Anything else goes by it:
    // "sitefinder" with 4 sites gives "list", with 3 it gives "buttons".
    this.siteSelector = chosen === 'list' || chosen === 'buttons' ? chosen : suitable;
    // The form starts with the first site, so it already holds an address in this mode.
    this.siteForm.setValue({ siteUrl: fixedSites[0].url });
  }

  async ngOnInit(): Promise<void> {
    // Not awaited, so that looking up the accounts doesn't hold up the onboarding.
    void this.findWayBack();
    if (!this.fixedSites && CoreConstants.CONFIG.enableonboarding && !CoreApp.instance.isIOS()) {
      await this.initOnboarding();
    }
  }

  protected async findWayBack(): Promise<void> {
    // A failed lookup counts as having no accounts, and wayBack stays undefined.
    if (await ignoreErrors(CoreSites.instance.hasSites())) {
      this.wayBack.set('/login/sites');
    }
  }

  protected async initOnboarding(): Promise<void> {
    if (!(await CoreConfig.instance.get(CoreLoginHelperProvider.ONBOARDING_DONE, false))) {
      await this.showOnboarding();
    }
  }

  /** Connects to an address, or to one of the sites shown. */
  protected async connect(event: Event, address: string, foundSite?: CoreLoginSiteInfo): Promise<void> {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    event.stopPropagation();
    CoreApp.instance.closeKeyboard();

    // Both cases end here, and the missing address is reported first: an empty field while offline
    // asks for the address and doesn't mention the network.
    if (!address || !CoreApp.instance.isOnline()) {
      void CoreDomUtils.instance.showErrorModal(address ? 'core.networkerrormsg' : 'core.login.siteurlrequired', true);
      return;
    }

    const url = CoreUrl.mendTyped(address);
    // Comes before the demo lookup and the site check, so that a copied example gets its own
    // explanation instead of a connection error. No address is passed on, so the alert offers no
    // retry.
    if (isExampleAddress(url)) {
      const example = translate('core.login.siteaddressplaceholder');
      this.showLoginIssue(new CoreError(translate('core.login.errorexampleurl', { $a: example })));
      return;
    }
    const demoSite = CoreSites.instance.getDemoSiteData(url);
    if (demoSite) {
      await this.loginDemoSite(demoSite);
      return;
    }

    try {
      // The login below stands in the same try block, so an error thrown there is shown in the
      // same way as a failed check.
      const result = await waitForSite(() => this.checkSite(url), this.destroyRef);
      await this.login(result, foundSite);
    } catch (error) {
      // The user ended the wait, so there is nothing to explain.
      if (!(error instanceof CoreCanceledError)) {
        // Retrying starts over with the address as it was given, not the mended one, so the
        // network and the permission are checked again too.
        this.showLoginIssue(error, url, () => void this.connect(event, address, foundSite));
      }
    }
  }

  /** Goes on with a site that was found: to its sign-in in a browser, or to the credentials. */
  protected async login(result: CoreSiteCheckResult, foundSite?: CoreLoginSiteInfo): Promise<void> {
    // A failure of this step is ignored and doesn't keep the user from going on.
    await ignoreErrors(CoreSites.instance.checkApplication(result));
    CoreDomUtils.instance.triggerFormSubmittedEvent(this.formElement(), true);

    // Opened here but awaited only before the browser is offered. On the way to the credentials
    // the warning stays open over the next page.
    const warned = showSiteWarning(result.warning);
    if (this.loginHelper.isSSOLoginNeeded(result.code)) {
      await warned;
      void this.loginHelper.confirmAndOpenBrowserForSSOLogin(
        result.siteUrl,
        result.code,
        result.service,
        result.config?.launchurl,
      );
      return;
    }

    // The name and image of a fixed site aren't handed on; those of a site from the finder are.
    const found = this.fixedSites ? undefined : foundSite;
    void CoreNavigator.instance.openPath('/login/credentials', {
      siteUrl: result.siteUrl,
      siteConfig: result.config,
      siteName: found?.name,
      logoUrl: found?.imageurl,
    });
  }

  protected async loginDemoSite({ url, username, password }: CoreDemoSite): Promise<void> {
    const loading = await CoreDomUtils.instance.showModalLoading();
    try {
      const answer = await CoreSites.instance.getUserToken(url, username, password);
      // Needs the address and tokens of the answer above, and has to finish before the initial
      // page of the new site can be opened.
      await CoreSites.instance.newSite(answer.siteUrl, answer.token, answer.privateToken);
      CoreDomUtils.instance.triggerFormSubmittedEvent(this.formElement(), true);
      await this.loginHelper.goToSiteInitialPage();
    } catch (error) {
      void this.loginHelper.treatUserTokenError(url, error, username, password);
      // The error has been passed on for display already; when it says that the user is logged
      // out, the screen gives way to the list of accounts.
      if (error instanceof CoreSiteError && error.loggedOut) {
        void CoreNavigator.instance.openRoot('/login/sites');
      }
    } finally {
      await loading.dismiss();
    }
  }

  /** Follows the address field while the user types. */
  protected searchSite(text: string): void {
    // Stays on until findSites has dealt with the text that is then in the field, so it also
    // covers the delay of the debounce.
    this.loadingSites.set(true);
    const url = CoreUrl.mendTyped(text);
    // Reads the validity of the form, not of the argument, so the form must hold the same text
    // before this is called. scanQR sets it first for that reason.
    const isAddress = this.siteForm.valid && url.length >= MIN_LENGTH;
    this.enteredSiteUrl.set(
      isAddress
        ? { url, name: 'connect', title: '', location: '', noProtocolUrl: CoreUrl.removeProtocol(url) }
        : undefined,
    );
    // The text goes out as typed, not mended, since it may be a name. It is trimmed in the same
    // way as the field is when findSites compares the two.
    this.searchFunction(text.trim());
  }

  protected async showHelp(): Promise<void> {
    // Loaded on demand, so the help adds nothing to the code needed to open this screen.
    const { CoreLoginSiteHelpComponent } = await import('@/core/login/components/site-help/site-help');
    await openModal(CoreLoginSiteHelpComponent, {}, translate('core.login.help'), {
      cssClass: 'core-modal-fullscreen',
    });
  }

  /** On a slow device the user may have begun meanwhile. The greeting would come over what is being typed. */
  protected async showOnboarding(): Promise<void> {
    const modal = await ModalController.instance.create({
      component: CoreLoginSiteOnboardingComponent,
      cssClass: 'core-modal-fullscreen',
      htmlAttributes: { 'aria-label': translate('core.login.onboardingwelcome') },
    });
    // Checked after the modal was created, because the user may have started during that wait. The
    // modal was never presented, so it is removed rather than dismissed.
    if (this.touched) {
      modal.remove();
    } else {
      await modal.present();
    }
  }

  protected showInstructionsAndScanQR(): void {
    void showQRInstructions(() => this.scanQR());
  }

  protected async scanQR(): Promise<void> {
    const text = await CoreUtils.instance.scanQR();
    if (!text) {
      return;
    }
    // Tested first, as such a link is handled by its own service and must not be taken for a site
    // address.
    if (CoreCustomURLSchemes.instance.isCustomURL(text)) {
      await openCustomURL(text);
    } else if (this.fixedSites) {
      // No field could show it. Only addresses of this build's sites are let through.
      await this.connect(new Event('scan'), text);
    } else {
      // Setting the value from code raises no input event, so the search is started by hand below.
      // With the "url" selector nothing is searched.
      this.siteForm.setValue({ siteUrl: text });
      if (this.siteSelector !== 'url') {
        this.searchSite(text);
      }
    }
  }

  protected openSettings(): void {
    void CoreNavigator.instance.openPath('/settings');
  }

  /** Checks the address as typed, and then the site to which it seems to belong. */
  private async checkSite(url: string): Promise<CoreSiteCheckResult> {
    // Stands outside the try block, so a refusal reaches the user directly and isn't followed by
    // an attempt at the guessed domain.
    await this.checkAllowed(url);
    try {
      return await CoreSites.instance.checkSite(url);
    } catch (error) {
      const domain = CoreUrl.guessTavlinDomain(url);
      // Without a guess, or with one equal to the address just tried, a second attempt would bring
      // nothing new.
      if (!domain || domain === url) {
        throw error;
      }
      try {
        return await CoreSites.instance.checkSite(domain);
      } catch (secondError) {
        // The first error belongs to the address that the user gave, so it is preferred; the
        // second counts only if the first is null or undefined.
        throw error ?? secondError;
      }
    }
  }

  private async checkAllowed(url: string): Promise<void> {
    const domain = CoreUrl.guessTavlinDomain(url);
    // The guessed domain is asked about only when the address itself is refused, and its
    // permission is enough, since checkSite may fall back to it.
    const allowed =
      (await this.loginHelper.isSiteUrlAllowed(url)) || (!!domain && (await this.loginHelper.isSiteUrlAllowed(domain)));
    if (!allowed) {
      throw new CoreError(translate('core.login.sitenotallowed'));
    }
  }

  private async findSites(search: string): Promise<void> {
    // Texts that are too short leave the results, so that the list fades out with them.
    const found = search.length >= MIN_LENGTH ? await this.askFinder(search) : undefined;
    // If "har" is answered when the field holds "harbour", nothing is touched. The loading sign
    // stays on too, as it now belongs to the newer search.
    if (search !== this.siteForm.controls.siteUrl.value.trim()) {
      // The user typed on, and the answer to the new text may be there already.
      return;
    }
    if (found) {
      this.sites.set(found.map((site) => extendSiteInfo(site, this.siteFinderSettings)));
    }
    // For a text of two characters found is undefined: this turns false although the old sites are
    // still in the signal.
    this.hasSites.set(!!found?.length);
    this.loadingSites.set(false);
  }

  /** Without an answer the user can still connect to the address as typed. */
  private async askFinder(search: string): Promise<CoreLoginSiteInfo[]> {
    return (await ignoreErrors(CoreSites.instance.findSites(search))) ?? [];
  }

  private filterSites(text: string): CoreLoginSiteInfoExtended[] {
    const sites = this.fixedSites ?? [];
    // An empty search matches all fixed sites, because a string includes the empty string. Hidden
    // addresses are empty texts, so they can't be found by searching.
    return sites.filter((site) =>
      [site.title, site.noProtocolUrl, site.location].some((shown) => shown.toLowerCase().includes(text)),
    );
  }

  private validateAddress({ value }: AbstractControl<string>): ValidationErrors | null {
    const url = CoreUrl.mendTyped(value);
    // The names of demo sites are accepted whatever their length or form; other texts need both
    // the minimum length and a valid address.
    const valid =
      (url.length >= MIN_LENGTH && CoreUrl.isValidTavlinUrl(url)) || !!CoreSites.instance.getDemoSiteData(url);
    return valid ? null : { siteUrl: { value } };
  }

  private showLoginIssue(error: unknown, url?: string, retry = (): void => undefined): void {
    // An address that the finder listed is taken as spelled correctly, so the alert then leaves
    // out the advice to verify it.
    const known = this.sites().some((site) => site.url === url);
    void showCannotConnect({ url, error, verifyAddress: !known, help: () => this.showHelp(), retry });
  }
}

/** The address that the field shows as an example. */
function isExampleAddress(url: string): boolean {
  const host = CoreUrl.removeProtocol(translate('core.login.siteaddressplaceholder'));
  // Protocol and case are ignored on both sides, and comparing the beginning also catches the
  // example with a path added to it.
  return url
    .replace(/^https?:\/\//i, '')
    .toLowerCase()
    .startsWith(host.toLowerCase());
}

function translate(key: string, params?: Record<string, unknown>): string {
  return Translate.instance.instant(key, params) as string;
}
