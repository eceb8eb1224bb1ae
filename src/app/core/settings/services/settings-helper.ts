import { Injectable, signal } from '@angular/core';
import { CoreError } from '@/classes/errors';
import type { CoreSite } from '@/classes/site';
import { WS_CACHE_TABLE } from '@/classes/site/cache';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourseHelper } from '@/core/courses/services/course-helper';
import { CoreFilepool } from '@/services/filepool';
import { CoreApp, CoreConfig, CoreCron, CoreDomUtils, CoreSites } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { CoreColorScheme, applyColorScheme } from './appearance';
import {
  CoreNotificationComponent,
  CoreNotificationComponentOfProcessor,
  CoreNotificationProcessor,
  componentsOfProcessor,
} from './notification-processors';

/** What a site has on the device. */
export interface CoreSiteSpaceUsage {
  /** Bytes of its downloaded files. */
  spaceUsage?: number;
  /** The size of its stored answers. */
  cacheEntries?: number;
}

/** What several settings screens do. */
@Injectable({ providedIn: 'root' })
export class CoreSettingsHelperProvider {
  /** Running synchronisations by site. They belong to no screen, so each screen shows them and they outlive it. */
  protected readonly syncs = signal<ReadonlyMap<string, Promise<void>>>(new Map());

  /** The synchronisation of a site that is running now. */
  getSiteSyncPromise(siteId: string): Promise<void> | undefined {
    return this.syncs().get(siteId);
  }

  /** Sends what waits on the device and fetches news, for one site. Joins a run that is under way. */
  runSiteSync(siteId: string): Promise<void> {
    const running = this.getSiteSyncPromise(siteId);
    if (running) {
      return running;
    }
    const sync = this.synchronize(siteId).finally(() => this.setSync(siteId));
    this.setSync(siteId, sync);
    return sync;
  }

  async measureSite(site: CoreSite): Promise<CoreSiteSpaceUsage> {
    const [spaceUsage, cacheEntries] = await Promise.all([site.getSpaceUsage(), site.getCacheUsage()]);
    return { spaceUsage, cacheEntries: cacheEntries ?? 0 };
  }

  /**
   * Asks, and then deletes the files and the stored answers of a site; what the user wrote stays.
   * Gives what is left. Rejects, after showing why, when the user cancels or something could not be deleted.
   */
  async deleteSiteStorage(siteName: string, siteId: string): Promise<CoreSiteSpaceUsage> {
    await CoreDomUtils.instance.showDeleteConfirm('core.settings.deletesitefiles', { sitename: siteName });

    const loading = await CoreDomUtils.instance.showModalLoading();
    try {
      const site = await CoreSites.instance.getSite(siteId);
      if (siteId === CoreSites.instance.getCurrentSiteId()) {
        CoreCourseHelper.instance.stopDownloads();
      }
      // What is being downloaded ends with its state and its place in the queue.
      await Promise.all([
        CoreFilepool.instance.clearAllPackagesStatus(siteId),
        CoreCourse.instance.clearAllCoursesStatus(siteId),
      ]);
      await CoreFilepool.instance.removeSiteFromQueue(siteId);
      await site.deleteFolder();
      await Promise.all([CoreFilepool.instance.clearFilepool(siteId), site.getDb().deleteRecords(WS_CACHE_TABLE)]);
      CoreEvents.trigger(CoreEvents.SITE_STORAGE_DELETED, {}, siteId);
      return await this.measureSite(site);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.settings.errordeletesitefiles', true);
      throw error;
    } finally {
      void loading.dismiss();
    }
  }

  /** Gives the whole client its colours at once. The caller stores the choice. */
  setColorScheme(scheme: CoreColorScheme): void {
    applyColorScheme(scheme);
  }

  getProcessor(
    processors: readonly CoreNotificationProcessor[] | undefined,
    name: string,
  ): CoreNotificationProcessor | undefined {
    return processors?.find((processor) => processor.name === name);
  }

  /** The notifications of a site as one way of sending them sees them. */
  getProcessorComponents(
    processorName: string,
    components: readonly CoreNotificationComponent[],
  ): CoreNotificationComponentOfProcessor[] {
    return componentsOfProcessor(processorName, components);
  }

  protected async synchronize(siteId: string): Promise<void> {
    if (!CoreApp.instance.isOnline()) {
      throw new CoreError(Translate.instance.instant('core.settings.cannotsyncoffline'));
    }
    const onlyOnWifi = await CoreConfig.instance.get<number>(CoreConstants.SETTINGS_SYNC_ONLY_ON_WIFI, 0);
    if (onlyOnWifi && !CoreApp.instance.isWifi()) {
      throw new CoreError(Translate.instance.instant('core.settings.cannotsyncwithoutwifi'));
    }
    try {
      await CoreCron.instance.forceSyncExecution(siteId);
    } catch {
      // The jobs name themselves, for the log, where their failures are already.
      throw new CoreError(Translate.instance.instant('core.settings.errorsyncsite'));
    }
  }

  private setSync(siteId: string, sync?: Promise<void>): void {
    this.syncs.update((syncs) => {
      const changed = new Map(syncs);
      if (sync) {
        changed.set(siteId, sync);
      } else {
        changed.delete(siteId);
      }
      return changed;
    });
  }
}

export class CoreSettingsHelper extends makeSingleton(CoreSettingsHelperProvider) {}
