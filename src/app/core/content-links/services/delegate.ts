import { Injectable } from '@angular/core';
import { CoreCourseModules } from '@/core/courses/services/module-delegate';
import type { CorePageParams } from '@/services/navigator';
import { CoreNavigator, CoreSites, CoreUrlUtils } from '@/singletons/companions';
import { CoreLogger } from '@/singletons/logger';
import { makeSingleton } from '@/singletons/singleton';

/** Where pages open: over the current one (`CoreNavigator.instance`), or beside a list (`CoreSplitViewComponent`). */
export interface CorePageStack {
  push(name: string, params?: CorePageParams): Promise<unknown>;
}

/** Something that the client can do with an address of a site. */
export interface CoreContentLinksAction {
  /** The key of its label; "core.view" by default. */
  message?: string;
  icon?: string;
  /** The accounts in which it works; by default all those to which the address belongs. */
  sites?: string[];
  /**
   * Does it.
   *
   * @param siteId The account in which; the current one when absent.
   * @param pages Opens pages in that account, and where the caller wants them.
   */
  action(siteId: string | undefined, pages: CorePageStack): unknown;
}

/** The same as callers get it. By default pages open over the current one. */
export interface CoreContentLinksFoundAction extends Required<Omit<CoreContentLinksAction, 'action'>> {
  action(siteId?: string, pages?: CorePageStack): Promise<void>;
}

/** Opens a kind of address inside the client: a forum discussion, a course, a profile. */
export interface CoreContentLinksHandler {
  name: string;
  /** Higher is asked first; 0 by default. */
  priority?: number;
  handles(url: string): boolean;
  /**
   * Whether it works for an account. Asked for each account to which the address belongs, unless that is a page of an
   * activity that the site has switched off in the app.
   */
  isEnabled(siteId: string, url: string, params: Record<string, string>, courseId?: number): boolean | Promise<boolean>;
  getActions(
    siteIds: string[],
    url: string,
    params: Record<string, string>,
    courseId?: number,
    data?: unknown,
  ): CoreContentLinksAction[] | Promise<CoreContentLinksAction[]>;
}

/** The registry of those who open addresses of sites inside the client. */
@Injectable({ providedIn: 'root' })
export class CoreContentLinksDelegate {
  protected readonly handlers = new Map<string, CoreContentLinksHandler>();
  private readonly logger = CoreLogger.getInstance('CoreContentLinksDelegate');

  /** False when the name is taken; the first handler stays. */
  registerHandler(handler: CoreContentLinksHandler): boolean {
    if (this.handlers.has(handler.name)) {
      this.logger.log(`Handler '${handler.name}' already registered`);
      return false;
    }
    this.handlers.set(handler.name, handler);
    return true;
  }

  /** What can be done with an address, best first, in the accounts to which it belongs. */
  async getActionsFor(
    url: string,
    courseId?: number,
    username?: string,
    data?: unknown,
  ): Promise<CoreContentLinksFoundAction[]> {
    const siteIds = url ? await CoreSites.instance.getSiteIdsFromUrl(url, true, username) : [];
    if (!siteIds.length) {
      return [];
    }

    const params = CoreUrlUtils.instance.extractUrlParams(url);
    const handlers = [...this.handlers.values()]
      .filter((handler) => handler.handles(url))
      .sort((first, second) => (second.priority ?? 0) - (first.priority ?? 0));

    const found = await Promise.all(
      handlers.map(async (handler) => {
        try {
          const enabled = await Promise.all(
            siteIds.map(async (id) => !(await isSwitchedOff(url, id)) && handler.isEnabled(id, url, params, courseId)),
          );
          const sites = siteIds.filter((_, index) => enabled[index]);
          const actions = sites.length ? await handler.getActions(sites, url, params, courseId, data) : [];
          return actions.map((action) => ({
            message: action.message ?? 'core.view',
            icon: action.icon ?? 'fas-eye',
            sites: action.sites ?? sites,
            action: async (siteId?: string, pages?: CorePageStack) => {
              await action.action(siteId, this.pagesOf(siteId, pages));
            },
          }));
        } catch (error) {
          // The others may still know what to do.
          this.logger.error(`Handler '${handler.name}' failed`, error);
          return [];
        }
      }),
    );
    return found.flat();
  }

  /** A page of another account opens once that account has. */
  private pagesOf(siteId: string | undefined, pages: CorePageStack = CoreNavigator.instance): CorePageStack {
    return !siteId || siteId === CoreSites.instance.getCurrentSiteId()
      ? pages
      : {
          push: async (name, params) => {
            // Every feature with links needs this registry at the start, hardly anybody a second account.
            const { CoreLoginHelper } = await import('@/core/login/services/helper');
            await CoreLoginHelper.instance.redirect(name, params, siteId);
          },
        };
  }
}

export class CoreContentLinks extends makeSingleton(CoreContentLinksDelegate) {}

/** Of the main page of an activity one hears in the app that it is switched off; all others open in the browser. */
async function isSwitchedOff(url: string, siteId: string): Promise<boolean> {
  const type = /\/mod\/([a-z0-9]+)\/(?!view\.php)/.exec(url)?.[1];
  return !!type && CoreCourseModules.instance.isModuleTypeDisabled(type, await CoreSites.instance.getSite(siteId));
}
