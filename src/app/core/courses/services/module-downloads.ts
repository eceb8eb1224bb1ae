/*
 * Works out whether course modules are stored on the device and still current, and fetches,
 * measures and deletes those copies. The handler for a module's type supplies the component name
 * that the data is stored under, and whatever is needed beside the listed files. A state starts
 * from the package row in the filepool; for rows marked as downloaded the site is then asked for
 * changes, and one that counts turns the row to outdated. That stored status in turn decides
 * whether a later download has work to do.
 */
import type { CoreSite } from '@/classes/site';
import { translatedError } from '@/classes/translated-error';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { CoreFilepool } from '@/services/filepool';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import type { CoreFileSizeSum } from '@/services/utils/dom';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { CoreConstants, CoreDownloadStatus } from '@/singletons/constants';
import { CoreCourse } from './course';
import { CoreCourseModules } from './module-delegate';
import type {
  CoreCourseModuleDownloadState,
  CoreCourseModulePrefetchDelegate,
  CoreCourseModulePrefetchHandler,
} from './module-prefetch-delegate';
import type { CoreCourseModuleRecord } from './records';

/**
 * Changes that leave a download as it is: what the user has done in the module, and what the course tells of it. Any
 * other counts, also one that this version doesn't know.
 */
const HARMLESS_UPDATES: readonly string[] = [
  'completion',
  'gradeitems',
  'grades',
  'outcomes',
  'pagesviewed',
  'questionattempts',
  'tracks',
];

/**
 * Both `id` and `itemid` are matched against module ids. A module missing from `instances` and one
 * with an empty `updates` list are both treated as unchanged.
 */
interface CheckUpdatesReply {
  instances: { id: number; updates: { name: string }[] }[];
  warnings?: { itemid?: number; warningcode: string }[];
}

/** What is downloaded now: its handler, and since when the copy is there. */
interface StoredModule {
  id: number;
  handler: CoreCourseModulePrefetchHandler;
  since: number;
}

/** The work behind the registry of downloads. */
export class CoreCourseModuleDownloads {
  /** Questions of this moment, by site and course: they share one answer. */
  private readonly batches = new Map<
    string,
    { modules: CoreCourseModuleRecord[]; states: Promise<Map<number, CoreCourseModuleDownloadState>> }
  >();

  constructor(private readonly handlers: CoreCourseModulePrefetchDelegate) {}

  /**
   * Callers of the same moment share one `getStates` run: the first opens a batch, and the run
   * starts in a microtask, after the synchronous code that adds the others. Forty rows asking
   * together lead to one run over forty modules. If that run fails, each caller of the batch gets
   * the failure.
   */
  async getState(module: CoreCourseModuleRecord, courseId: number): Promise<CoreCourseModuleDownloadState> {
    const key = `${CoreSites.instance.getCurrentSiteId()} ${courseId}`;
    let batch = this.batches.get(key);
    if (!batch) {
      const modules: CoreCourseModuleRecord[] = [];
      const states = Promise.resolve().then(() => {
        // The batch closes before the run begins. Otherwise a later caller could join a list that
        // has already been read and find no entry for its module.
        this.batches.delete(key);
        return this.getStates(modules, courseId);
      });
      batch = { modules, states };
      this.batches.set(key, batch);
    }
    batch.modules.push(module);
    // `getStates` sets an entry for each module it is given, so this lookup finds one.
    return (await batch.states).get(module.id)!;
  }

  async getStates(
    modules: readonly CoreCourseModuleRecord[],
    courseId: number,
  ): Promise<Map<number, CoreCourseModuleDownloadState>> {
    await this.handlers.handlersInitPromise;
    const site = await CoreSites.instance.getSite();
    // Indexed by component and module id, such as `mod_page 7`, so that one read of the rows
    // serves the whole list.
    const packages = new Map(
      (await CoreFilepool.instance.getPackages(site.getId())).map((row) => [
        `${row.component} ${row.componentId}`,
        row,
      ]),
    );

    const states = new Map<number, CoreCourseModuleDownloadState>();
    const stored: StoredModule[] = [];
    await Promise.all(
      modules.map(async (module) => {
        const handler = this.findHandler(module);
        // The handler's own check runs last, only when the others pass. Without `isDownloadable`
        // the result is undefined, which isn't false, so the module stays downloadable.
        if (
          !handler ||
          module.uservisible === false ||
          (handler.hasContents && !site.canDownloadFiles()) ||
          (await handler.isDownloadable?.(module, courseId)) === false
        ) {
          states.set(module.id, { status: CoreConstants.NOT_DOWNLOADABLE, canCheckUpdates: false });
          return;
        }
        const row = packages.get(`${handler.component} ${module.id}`);
        const status = (row?.status ?? CoreConstants.NOT_DOWNLOADED) as CoreDownloadStatus;
        // Provisional for a downloaded module, as `markChanged` may replace it. An outdated one
        // isn't asked about again: another change would make no difference.
        states.set(module.id, { status, canCheckUpdates: true });
        if (status === CoreConstants.DOWNLOADED) {
          // A row without a time gives 0, so the site is asked for changes from the very
          // beginning.
          stored.push({ id: module.id, handler, since: row?.downloadTime ?? 0 });
        }
      }),
    );

    if (stored.length) {
      await this.markChanged(site, courseId, stored, states);
    }
    return states;
  }

  /**
   * Must use the same key as the read in `markChanged`, or the stored answer would go on being
   * used.
   */
  async invalidateUpdates(courseId: number): Promise<void> {
    const site = await CoreSites.instance.getSite();
    await site.invalidateWsCacheForKey(updatesCacheKey(courseId));
  }

  /**
   * Files of 100 bytes and of unknown size, with 50 bytes from the handler, give `size` 150 and
   * `total` false: the sum is incomplete. A module without a handler adds 0 and leaves `total`
   * true.
   */
  async getDownloadSize(modules: readonly CoreCourseModuleRecord[], courseId: number): Promise<CoreFileSizeSum> {
    const sizes = await Promise.all(
      modules.map(async (module) => {
        const handler = this.findHandler(module);
        const files = handler?.hasContents ? filesOf(module) : [];
        // Offline, the failure ends the whole question. If the handler has no such method, the
        // optional chain skips `catch` too and `others` is undefined.
        const others = await handler?.getDownloadSize?.(module, courseId).catch((error: unknown) => {
          if (!CoreApp.instance.isOnline()) {
            throw error;
          }
          // One activity that the site can't read must not keep the others from being downloaded.
          return { size: 0, total: false };
        });
        return {
          size: files.reduce((sum, { filesize }) => sum + (filesize ?? 0), others?.size ?? 0),
          total: files.every(({ filesize }) => filesize !== undefined) && others?.total !== false,
        };
      }),
    );
    return {
      size: sizes.reduce((sum, { size }) => sum + size, 0),
      total: sizes.every(({ total }) => total),
    };
  }

  async download(module: CoreCourseModuleRecord, courseId: number, refresh: boolean): Promise<void> {
    // Taken before the first wait, so that files and status go to the site that was current when
    // the download was asked for.
    const siteId = CoreSites.instance.getCurrentSiteId();
    await this.handlers.handlersInitPromise;
    const handler = this.findHandler(module);
    if (!handler) {
      throw translatedError('core.errordownloading');
    }
    const { component } = handler;
    const running = CoreFilepool.instance.getPackageDownloadPromise(siteId, component, module.id);
    // A refresh skips this check, and so does a download under way, which is left to
    // `fetchPackage`.
    if (!running && !refresh && (await this.isCurrent(module, courseId, component, siteId))) {
      return;
    }
    // Comes after the check above, so that a copy that is already current needs no network.
    if (!CoreApp.instance.isOnline()) {
      throw translatedError('core.networkerrormsg');
    }
    if (refresh && !running) {
      // Files whose changes nobody can notice.
      await CoreFilepool.instance.invalidateFilesByComponent(siteId, component, module.id);
    }

    await CoreFilepool.instance.fetchPackage(siteId, component, module.id, async () => {
      const options = { siteId, readingStrategy: ReadingStrategy.OnlyNetwork };
      // The course page may have been read long ago.
      const current = handler.hasContents
        ? await CoreCourse.instance.getModule(module.id, courseId, { ...options, component })
        : module;
      // The handler gets the module as just read, and options that make its own reads go to the
      // network. One that returns nothing adds no files.
      const files = [...filesOf(current), ...((await handler.download?.(current, courseId, options)) ?? [])];
      await CoreFilepool.instance.addFilesToQueue(siteId, files, component, module.id);
      // Runs after the new files have been fetched, so a failed download doesn't cost the old
      // ones. A failure to tidy up doesn't fail the download.
      if (handler.hasContents) {
        await ignoreErrors(CoreFilepool.instance.removeFormerFiles(siteId, files, component, module.id));
      }
      return undefined;
    });
  }

  async getStoredSize(module: CoreCourseModuleRecord, courseId: number): Promise<number> {
    // Also of a type that the site has disabled meanwhile: its data still takes space.
    const handler = this.handlers.getHandler(module.modname);
    if (!handler) {
      return 0;
    }
    const site = await CoreSites.instance.getSite();
    const sizes = await Promise.all([
      CoreFilepool.instance.getFilesSizeByComponent(site.getId(), handler.component, module.id),
      site.getComponentCacheSize(handler.component, module.id),
      handler.getStoredSize?.(module, courseId),
    ]);
    // A handler without `getStoredSize` gives undefined, which counts as 0.
    return sizes.reduce<number>((sum, size) => sum + (size || 0), 0);
  }

  async deleteData(module: CoreCourseModuleRecord, courseId: number): Promise<void> {
    const handler = this.handlers.getHandler(module.modname);
    if (!handler) {
      return;
    }
    const site = await CoreSites.instance.getSite();
    await Promise.all([
      CoreFilepool.instance.removeFilesByComponent(site.getId(), handler.component, module.id),
      site.deleteComponentFromCache(handler.component, module.id),
      handler.deleteData?.(module, courseId),
    ]);
    const { NOT_DOWNLOADED } = CoreConstants;
    // Reached only when all three removals have succeeded; otherwise the former status stays.
    await CoreFilepool.instance.storePackageStatus(site.getId(), NOT_DOWNLOADED, handler.component, module.id);
  }

  /**
   * Asking for the state can also store the module as outdated, through `markChanged`.
   */
  private async isCurrent(
    module: CoreCourseModuleRecord,
    courseId: number,
    component: string,
    siteId: string,
  ): Promise<boolean> {
    const { DOWNLOADED } = CoreConstants;
    // The stored state first: most downloads begin with nothing, and then the site needn't be asked.
    const stored = await CoreFilepool.instance.getPackageStatus(siteId, component, module.id);
    return stored === DOWNLOADED && (await this.getState(module, courseId)).status === DOWNLOADED;
  }

  /** A module that the client may not show needs no copy. */
  private findHandler({ modname }: CoreCourseModuleRecord): CoreCourseModulePrefetchHandler | undefined {
    return CoreCourseModules.instance.isModuleTypeDisabled(modname)
      ? undefined
      : this.handlers.getHandler(modname, true);
  }

  /** Asks the site which downloaded modules have changed since. The answer is stored: it holds without a network too. */
  private async markChanged(
    site: CoreSite,
    courseId: number,
    stored: readonly StoredModule[],
    states: Map<number, CoreCourseModuleDownloadState>,
  ): Promise<void> {
    // The copy still counts as downloaded, but the site can't tell whether it has changed.
    const untold = (id: number): void =>
      void states.set(id, { status: CoreConstants.DOWNLOADED, canCheckUpdates: false });
    if (!site.wsAvailable('core_course_check_updates')) {
      stored.forEach(({ id }) => untold(id));
      return;
    }

    const tocheck = stored.map(({ id, since }) => ({ contextlevel: 'module', id, since }));
    const read = site.read<CheckUpdatesReply>(
      'core_course_check_updates',
      { courseid: courseId, tocheck },
      { cacheKey: updatesCacheKey(courseId) },
    );
    // Without an answer, what is there counts as current.
    const reply = await ignoreErrors(read);
    for (const { itemid, warningcode } of reply?.warnings ?? []) {
      if (itemid && warningcode === 'missingcallback') {
        untold(itemid);
      }
    }

    // With no reply the map is empty, so no module below becomes outdated.
    const updates = new Map(reply?.instances.map((instance) => [instance.id, instance.updates]));
    await Promise.all(
      stored.map(async ({ id, handler }) => {
        // With no `updates` in the handler, `tracks` is ignored and an unlisted name such as
        // `scenes` counts. A handler that lists `tracks` makes it count as well.
        const counts = (name: string): boolean => !HARMLESS_UPDATES.includes(name) || !!handler.updates?.includes(name);
        if (updates.get(id)?.some(({ name }) => counts(name))) {
          states.set(id, { status: CoreConstants.OUTDATED, canCheckUpdates: true });
          // Stored too, so that the next `download` runs without `refresh`, as `isCurrent` no
          // longer finds a downloaded package.
          await CoreFilepool.instance.storePackageStatus(site.getId(), CoreConstants.OUTDATED, handler.component, id);
        }
      }),
    );
  }
}

/**
 * Leaves out entries of other types and those without a URL; a module without contents gives an
 * empty list.
 */
function filesOf(module: CoreCourseModuleRecord): CoreWSFileRecord[] {
  return (module.contents ?? []).filter(({ type, fileurl }) => type === 'file' && fileurl);
}

function updatesCacheKey(courseId: number): string {
  return `CoreCourse:updates:${courseId}`;
}
