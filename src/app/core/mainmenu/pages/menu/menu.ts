import {
  AfterViewInit,
  Component,
  DestroyRef,
  OnDestroy,
  computed,
  effect,
  inject,
  signal,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { NavigationEnd, Router } from '@angular/router';
import { Platform } from '@ionic/angular/platform';
import { TranslateService } from '@ngx-translate/core';
import { Subject, merge } from 'rxjs';
import { CoreContentLinksHelperProvider } from '@/core/content-links/services/helper';
import { rememberFirstTab } from '@/guards/first-tab';
import type { CorePageParams } from '@/services/navigator';
import { promiseWorks } from '@/services/utils/utils/promises';
import { CoreApp, CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { CoreMainMenuTabsComponent } from '@/core/mainmenu/components/tabs/tabs';
import { CoreNetworkStripComponent } from '@/core/mainmenu/components/network-strip/network-strip';
import { CoreMainMenuPlacement, CoreMainMenuProvider } from '@/core/mainmenu/services/mainmenu';
import { CoreMainMenuDelegate, CoreMainMenuHandlerToDisplay } from '@/core/mainmenu/services/mainmenu-delegate';

/** A page to open inside the main menu. */
interface Redirect {
  redirectPage: string;
  redirectParams?: CorePageParams;
}

/** On iOS the window has its final height only some time after the keyboard closed; in milliseconds. */
const KEYBOARD_CLOSING_TIME = 250;

/** The frame of the app for a signed-in user: the tabs, and the way to the pages that others ask for. */
@Component({
  selector: 'page-core-mainmenu',
  imports: [CoreMainMenuTabsComponent, CoreNetworkStripComponent],
  template: `
    @if (showTabs()) {
      <core-mainmenu-tabs
        [tabs]="tabs()"
        [loaded]="loaded()"
        [moreIsNew]="moreIsNew()"
        [placement]="tabsPlacement()"
        (tabClick)="tabClicked($event)"
      />
      <core-network-strip />
    }
  `,
})
export class CoreMainMenuPage implements AfterViewInit, OnDestroy {
  private readonly handlers = inject(CoreMainMenuDelegate);
  private readonly menu = inject(CoreMainMenuProvider);
  private readonly contentLinks = inject(CoreContentLinksHelperProvider);
  private readonly platform = inject(Platform);
  private readonly router = inject(Router);
  private readonly translate = inject(TranslateService);
  private readonly destroyRef = inject(DestroyRef);

  private readonly tabBar = viewChild(CoreMainMenuTabsComponent);

  protected readonly showTabs = signal(CoreSites.instance.isLoggedIn());
  protected readonly loaded = signal(false);
  protected readonly tabs = signal<CoreMainMenuHandlerToDisplay[]>([]);
  /** Whether an entry that has no tab has a number. */
  protected readonly moreIsNew = computed(() =>
    this.allHandlers().some((handler) => !!handler.badge && !this.tabs().includes(handler)),
  );
  protected readonly tabsPlacement = signal<CoreMainMenuPlacement>('bottom');
  private readonly firstTab = computed(() => this.tabs()[0]?.page ?? 'more');

  private readonly mainMenuId = CoreApp.instance.getMainMenuId();
  private readonly keyboardClosed = new Subject<void>();
  private readonly allHandlers = signal<CoreMainMenuHandlerToDisplay[]>([]);
  /** Whether the address that made this page has been opened: another one before that would drop what it asks for. */
  private arrived = false;
  private opening = false;
  private pendingRedirect?: Redirect;
  private urlToOpen?: string;

  constructor() {
    if (!this.showTabs()) {
      void CoreNavigator.instance.openRoot('/login/init');
      return;
    }
    effect(() => void (this.loaded() && rememberFirstTab(this.firstTab())));
    // This page is made while its address is being opened, so that address arrives here too.
    this.router.events.pipe(takeUntilDestroyed()).subscribe((event) => {
      if (event instanceof NavigationEnd) {
        this.arrived = true;
        this.readAddress(event.urlAfterRedirects);
        this.openWhatIsAsked();
      }
    });
  }

  ngAfterViewInit(): void {
    if (!this.showTabs()) {
      return;
    }
    const observers = [
      CoreEvents.on<Redirect>(CoreEvents.LOAD_PAGE_MAIN_MENU, (redirect) => {
        this.pendingRedirect = redirect;
        this.openWhatIsAsked();
      }),
    ];
    if (CoreApp.instance.isIOS()) {
      observers.push(
        CoreEvents.on<number>(CoreEvents.KEYBOARD_CHANGE, (height) => {
          if (!height) {
            this.keyboardClosed.next();
            setTimeout(() => this.keyboardClosed.next(), KEYBOARD_CLOSING_TIME);
          }
        }),
      );
    }
    this.destroyRef.onDestroy(() => observers.forEach((observer) => observer.off()));

    merge(this.platform.resize, this.keyboardClosed)
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe(() => this.initHandlers());
    this.handlers
      .getHandlers()
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe((handlers) => {
        this.allHandlers.set(handlers);
        this.initHandlers();
      });

    CoreApp.instance.setMainMenuOpen(this.mainMenuId, true);
  }

  ngOnDestroy(): void {
    CoreApp.instance.setMainMenuOpen(this.mainMenuId, false);
  }

  /** Takes over what was asked for in the address of the menu itself. */
  private readAddress(url: string): void {
    if (!isMenuAddress(url)) {
      return;
    }
    const { redirectPage, urlToOpen } = this.router.parseUrl(url).queryParams as Record<string, string | undefined>;
    if (redirectPage) {
      const { redirectParams } = CoreNavigator.instance.getRecords<Redirect>();
      this.pendingRedirect = { redirectPage, redirectParams };
    }
    this.urlToOpen = urlToOpen;
  }

  /** Finds out again which entries are tabs, and where their bar is. */
  protected initHandlers(): void {
    this.tabsPlacement.set(this.menu.getTabPlacement());
    this.tabs.set(this.menu.getTabs(this.allHandlers()));
    this.loaded.set(this.handlers.areHandlersLoaded());
    this.openWhatIsAsked();
  }

  /** Once the tabs are there, opens the page that waits for them, or else the first tab. */
  private openWhatIsAsked(): void {
    if (!this.loaded() || !this.arrived) {
      return;
    }
    // Forgotten before it opens: the tabs are made anew at every change of the window.
    const { pendingRedirect, urlToOpen } = this;
    this.pendingRedirect = undefined;
    this.urlToOpen = undefined;

    if (pendingRedirect) {
      // Without such a page the menu would be empty.
      void this.follow(this.handleRedirect(pendingRedirect)).then((opened) => opened || this.openWhatIsAsked());
    } else if (isMenuAddress(this.router.url) && !this.opening) {
      void this.follow(this.tabBar()?.select(this.firstTab()));
    }
    if (urlToOpen) {
      void this.openUrl(urlToOpen);
    }
  }

  /** Until a page has opened the address is still that of the menu. The first tab must not take its place. */
  private async follow(navigation: Promise<void> | undefined): Promise<boolean> {
    this.opening = true;
    const opened = await promiseWorks(Promise.resolve(navigation));
    this.opening = false;
    return opened;
  }

  /** A page that is no tab opens in a stack of its own, which has no button. */
  private async handleRedirect({ redirectPage, redirectParams }: Redirect): Promise<void> {
    const isTab = this.tabs().some(({ page }) => page === redirectPage);
    if (!isTab && CoreNavigator.instance.hasPage(redirectPage)) {
      await CoreNavigator.instance.push(redirectPage, redirectParams);
      return;
    }
    await CoreNavigator.instance.openPath(`/${redirectPage.replace(/^\//, '')}`, redirectParams, { animated: false });
  }

  private async openUrl(url: string): Promise<void> {
    if (!(await this.contentLinks.handleLink(url, undefined, true))) {
      await CoreSites.instance.getCurrentSite()?.openInBrowserWithAutoLoginIfSameSite(url);
    }
  }

  protected async tabClicked(name: string): Promise<void> {
    const tabBar = this.tabBar();
    if (!tabBar || (tabBar.getSelected() === name && tabBar.isAtRoot(name))) {
      return;
    }
    if (tabBar.getSelected() === name && !(await this.confirmRoot(name))) {
      return;
    }
    await tabBar.select(name);
  }

  /** What the user has opened in the tab would be gone. */
  private confirmRoot(name: string): Promise<boolean> {
    const title = this.tabs().find(({ page }) => page === name)?.title;
    const question = title
      ? this.translate.instant('core.confirmgotabroot', { name: this.translate.instant(title) })
      : this.translate.instant('core.confirmgotabrootdefault');
    return promiseWorks(CoreDomUtils.instance.showConfirm(question));
  }
}

/** The address of the menu alone, without a tab. */
function isMenuAddress(url: string): boolean {
  return /^\/?([?#]|$)/.test(url);
}
