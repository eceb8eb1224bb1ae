import { inject } from '@angular/core';
import type { CoreSite } from '@/classes/site';
import { closeOverlays } from '@/guards/overlay';
import { CoreLeaveChecks } from '@/services/leave-checks';
import type { CoreNavigationOptions, CorePageParams } from '@/services/navigator';
import { CoreApp, CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { idParam } from '@/singletons/params';
import { getFixedSiteUrl } from './rules';
import type { LoginSession } from './session';

/** A page name that stands for opening a course. */
export const OPEN_COURSE = 'open_course';

/** How long a page waits for the main menu to open, in ms. One asked for long before would open by surprise. */
const PAGE_TO_LOAD_AGE = 5000;

/** What to open once a site's main menu is there. */
export interface CoreLoginMainMenuOptions {
  redirectPage?: string;
  redirectParams?: CorePageParams;
  urlToOpen?: string;
  /** Options of the navigation itself. */
  navigationOptions?: CoreNavigationOptions;
}

/** The ways between the sign-in screens and the main menu. */
export class LoginNavigation {
  protected pageToLoad?: { page: string; params?: CorePageParams; time: number };
  private readonly leaveChecks = inject(CoreLeaveChecks);

  constructor(private readonly session: LoginSession) {
    CoreEvents.on(CoreEvents.MAIN_MENU_OPEN, () => {
      const waiting = this.pageToLoad;
      if (waiting && Date.now() - waiting.time < PAGE_TO_LOAD_AGE) {
        this.pageToLoad = undefined;
        this.loadPageInMainMenu(waiting.page, waiting.params);
      }
    });
  }

  async openMainMenu(options: CoreLoginMainMenuOptions = {}): Promise<void> {
    const { navigationOptions, ...params } = options;
    const isCourse = params.redirectPage === OPEN_COURSE;
    await CoreNavigator.instance.openRoot('/', isCourse ? {} : { ...params }, navigationOptions);
    if (isCourse) {
      await openCourse(params.redirectParams);
    }
  }

  loadPageInMainMenu(page: string, params?: CorePageParams): void {
    if (!CoreApp.instance.isMainMenuOpen()) {
      this.pageToLoad = { page, params, time: Date.now() };
    } else if (page === OPEN_COURSE) {
      void openCourse(params);
    } else {
      CoreEvents.trigger(CoreEvents.LOAD_PAGE_MAIN_MENU, { redirectPage: page, redirectParams: params });
    }
  }

  async redirect(page: string, params?: CorePageParams, siteId?: string): Promise<void> {
    const wanted = siteId || CoreSites.instance.getCurrentSiteId();
    if (CoreSites.instance.isLoggedIn()) {
      if (wanted === CoreSites.instance.getCurrentSiteId()) {
        this.loadPageInMainMenu(page, params);
        return;
      }
      // What the user answered to an open question would happen in the next account, to what has the same number there.
      if (!(await closeOverlays()) || !(await this.leaveChecks.canCloseAll())) {
        return;
      }
      await CoreSites.instance.logout();
    }

    if (wanted) {
      await this.loadSiteAndPage(wanted, page, params);
    } else {
      await CoreNavigator.instance.openRoot('/login/sites');
    }
  }

  async goToAddSite(setRoot = false, showKeyboard = false): Promise<void> {
    const siteUrl = getFixedSiteUrl();
    const path = siteUrl ? '/login/credentials' : '/login/site';
    const params = siteUrl ? { siteUrl } : { showKeyboard };
    await (setRoot ? CoreNavigator.instance.openRoot(path, params) : CoreNavigator.instance.openPath(path, params));
  }

  async goToNoSitePage(page: string, params?: CorePageParams): Promise<void> {
    const currentPage = CoreApp.instance.getCurrentPage();
    if (currentPage === page) {
      return;
    }
    if (page === '/login/sites') {
      await CoreNavigator.instance.openRoot(page, params);
      return;
    }
    if (page !== '/login/credentials' || currentPage !== '/login/site') {
      const hasSites = await CoreSites.instance.hasSites();
      if (!hasSites && page === '/login/site') {
        await CoreNavigator.instance.openRoot(page, params);
        return;
      }
      // What lies beneath, for the way back.
      await CoreNavigator.instance.openRoot(hasSites ? '/login/sites' : '/login/site');
    }
    await CoreNavigator.instance.openPath(page, params);
  }

  isSiteLoggedOut(pageName?: string, params?: CorePageParams): boolean {
    const site = CoreSites.instance.getCurrentSite();
    if (!site?.isLoggedOut()) {
      return false;
    }
    CoreEvents.trigger(CoreEvents.SESSION_EXPIRED, { pageName, params }, site.getId());
    return true;
  }

  getLogoutLabel(site: CoreSite | undefined = CoreSites.instance.getCurrentSite()): string {
    // Sites answer with a text or with a number.
    const forced = String(site?.getStoredConfig('tool_mobile_forcelogout')) === '1';
    return forced ? 'core.mainmenu.logout' : 'core.mainmenu.changesite';
  }

  private async loadSiteAndPage(siteId: string, page: string, params?: CorePageParams): Promise<void> {
    if (siteId === CoreConstants.NO_SITE_ID) {
      await CoreNavigator.instance.openRoot(page, params);
      return;
    }

    const loading = await CoreDomUtils.instance.showModalLoading();
    try {
      if (await CoreSites.instance.loadSite(siteId, page, params)) {
        await this.openMainMenu({ redirectPage: page || undefined, redirectParams: params });
      } else {
        await this.session.siteCheck;
      }
    } catch {
      // The site is gone: the list shows those that are left.
      await CoreNavigator.instance.openRoot('/login/sites');
    } finally {
      await loading.dismiss();
    }
  }
}

/** The account is open by then, also when the course can't be. */
async function openCourse({ courseId, ...params }: CorePageParams = {}): Promise<void> {
  try {
    const { CoreCourseHelper } = await import('@/core/courses/services/course-helper');
    await CoreCourseHelper.instance.getAndOpenCourse(idParam(courseId), params);
  } catch (error) {
    void CoreDomUtils.instance.showErrorModalDefault(error, 'core.courses.errorloadcourses', true);
  }
}
