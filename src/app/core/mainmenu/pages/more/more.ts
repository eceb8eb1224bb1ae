/*
 * Fills the More page from two sources that run independently. The delegate's entries, less those
 * that are tabs at the present window size, are worked out again at each new list and each resize.
 * The details of the current site are loaded at the start, and again when the language changes or
 * the site is updated. Both end in signals, so answers that come late still reach the template.
 */
import { Component, DestroyRef, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { Platform } from '@ionic/angular/platform';
import { TranslatePipe } from '@ngx-translate/core';
import type { CoreSiteInfoRecord } from '@/classes/site';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreLinkDirective } from '@/directives/link';
import { withSite } from '@/directives/link/follow';
import { CoreUserLinkDirective } from '@/directives/user-link';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreLeaveChecks } from '@/services/leave-checks';
import { CoreLoginHelperProvider } from '@/core/login/services/helper';
import { CoreNavigator, CoreSites, CoreUtils } from '@/singletons/companions';
import { CoreEvents, listenToSite } from '@/singletons/events';
import { CoreMainMenuCustomItem, CoreMainMenuProvider } from '@/core/mainmenu/services/mainmenu';
import { CoreMainMenuDelegate, CoreMainMenuHandlerToDisplay } from '@/core/mainmenu/services/mainmenu-delegate';
import { openScannedText } from '@/core/mainmenu/services/open-scanned-text';

/** Who is signed in, and everything that has no tab of its own. */
@Component({
  selector: 'page-core-mainmenu-more',
  imports: [
    CoreFormatTextDirective,
    CoreLinkDirective,
    CorePageHeaderComponent,
    CoreUserAvatarComponent,
    CoreUserLinkDirective,
    IonAvatar,
    IonBadge,
    IonContent,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonSpinner,
    TranslatePipe,
  ],
  templateUrl: './more.html',
})
export class CoreMainMenuMorePage {
  private readonly delegate = inject(CoreMainMenuDelegate);
  private readonly menu = inject(CoreMainMenuProvider);
  private readonly loginHelper = inject(CoreLoginHelperProvider);
  private readonly leaveChecks = inject(CoreLeaveChecks);

  protected readonly handlers = signal<CoreMainMenuHandlerToDisplay[]>([]);
  protected readonly handlersLoaded = signal(false);
  protected readonly siteInfo = signal<CoreSiteInfoRecord | undefined>(undefined);
  protected readonly siteName = signal('');
  protected readonly siteUrl = signal('');
  protected readonly logoutLabel = signal('core.mainmenu.changesite');
  protected readonly showWeb = signal(false);
  protected readonly showHelp = signal(false);
  /**
   * Asked once, when the page is made; unlike the signals around it, this doesn't follow later
   * changes of the site.
   */
  protected readonly showScanQR =
    CoreUtils.instance.canScanQR() &&
    !CoreSites.instance.getCurrentSite()?.isFeatureDisabled('CoreMainMenuDelegate_QrReader');
  protected readonly hasProfiles = CoreNavigator.instance.hasPage('CoreUserProfilePage');
  protected readonly docsUrl = signal('');
  protected readonly customItems = signal<CoreMainMenuCustomItem[]>([]);

  /**
   * The whole list as the delegate gave it, tabs included. A resize brings no new list, so the
   * split is made again from this one.
   */
  private allHandlers: CoreMainMenuHandlerToDisplay[] = [];

  constructor() {
    // This listener belongs to no Angular lifecycle: without the call of off() it would go on
    // loading for a page that is gone.
    const language = CoreEvents.on(CoreEvents.LANGUAGE_CHANGED, () => void this.loadSiteInfo());
    inject(DestroyRef).onDestroy(() => language.off());
    listenToSite(CoreEvents.SITE_UPDATED, () => void this.loadSiteInfo());

    // The delegate keeps its latest list, so the first one arrives during this call and the
    // entries are there before the first drawing.
    this.delegate
      .getHandlers()
      .pipe(takeUntilDestroyed())
      .subscribe((handlers) => {
        this.allHandlers = handlers;
        this.initHandlers();
      });
    // The page around the tabs listens since before: it has found out the new placement when this runs.
    inject(Platform)
      .resize.pipe(takeUntilDestroyed())
      .subscribe(() => this.initHandlers());

    void this.loadSiteInfo();
  }

  /** Finds out again which entries have no tab. */
  protected initHandlers(): void {
    // In a window 360 pixels wide with the bar at the bottom, four entries are tabs; of six
    // ordinary entries the last two are left for this page. One marked onlyInMore stays here at
    // every size.
    const tabs = this.menu.getTabs(this.allHandlers);
    // Compares the records themselves, which works because getTabs picks from the same array
    // without copying its entries.
    this.handlers.set(this.allHandlers.filter((handler) => !tabs.includes(handler)));
    // Tells a list that is empty because nothing is left over from one that hasn't been loaded
    // yet.
    this.handlersLoaded.set(this.delegate.areHandlersLoaded());
  }

  /**
   * Sets what the site knows at once first, then waits for the custom items, and only after them
   * for the address of the documentation.
   */
  protected async loadSiteInfo(): Promise<void> {
    const site = CoreSites.instance.getCurrentSite();
    // Without a current site the signals keep their last values.
    if (!site) {
      return;
    }
    this.siteInfo.set(site.getInfo());
    this.siteName.set(site.getSiteName());
    this.siteUrl.set(site.getURL());
    this.logoutLabel.set(this.loginHelper.getLogoutLabel(site));
    this.showWeb.set(!site.isFeatureDisabled('CoreMainMenuDelegate_website'));
    this.showHelp.set(!site.isFeatureDisabled('CoreMainMenuDelegate_help'));
    // The id is passed on so that the items come from the same site as the values above, even if
    // another becomes current meanwhile.
    this.customItems.set(await this.menu.getCustomMenuItems(site.getId()));
    this.docsUrl.set(await site.getDocsUrl());
  }

  /**
   * The entry has no tab, so its route is opened below that of the More page.
   */
  protected openHandler({ page, pageParams }: CoreMainMenuHandlerToDisplay): void {
    void CoreNavigator.instance.openPath(`/more/${page}`, pageParams);
  }

  protected openItem({ label, url }: CoreMainMenuCustomItem): void {
    // Administrators like to leave out the address of their own site.
    void CoreNavigator.instance.push('CoreViewerIframePage', { frame: { title: label, url: withSite(url) } });
  }

  protected openSitePreferences(): void {
    void CoreNavigator.instance.push('CoreSitePreferencesPage');
  }

  protected openAppSettings(): void {
    void CoreNavigator.instance.openPath('/more/settings');
  }

  protected async scanQR(): Promise<void> {
    const text = await CoreUtils.instance.scanQR();
    // A scan that gives no text ends here without a message.
    if (text) {
      await openScannedText(text);
    }
  }

  protected async logout(): Promise<void> {
    // Asked before anything is closed: if the answer is no, the user stays signed in and the page
    // as it is.
    if (await this.leaveChecks.canCloseAll()) {
      await CoreSites.instance.logout();
    }
  }
}
