import { CoreCanceledError } from '@/classes/errors';
import type { SQLiteDB } from '@/classes/sqlitedb';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { translatedError } from '@/classes/translated-error';
import type { DeviceTransferProgress } from '@/device/file-transfer';
import type { CoreWSProgressCallback } from '@/services/ws/types';
import { allPromises, ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites, CoreTimeUtils, CoreWS } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { concatenatePaths } from '@/singletons/paths';
import { CoreFilepoolPackageRecord, PACKAGES_TABLE_NAME } from './database';
import { FilepoolDownloads } from './downloads';
import { FilepoolFiles } from './files';
import { fixComponentId, getPackageId } from './ids';
import { FilepoolQueue } from './queue';

type ComponentId = string | number | null;

/** How far the download of a package is. */
export interface CoreFilepoolPackageProgress {
  packageDownload: true;
  /** Bytes of all its files so far. */
  loaded: number;
  fileProgress: DeviceTransferProgress;
}

/** Where a file of a package goes. The site's names must not lead out of the package's folder. */
export function packageFilePath(dirPath: string, file: CoreWSFileRecord): string {
  const folders = (file.filepath ?? '').split('/').filter((name) => name && name !== '.');
  const filename = file.filename ?? '';
  if (folders.includes('..') || ['', '.', '..'].includes(filename) || /[/\\]/.test(filename + folders.join(''))) {
    throw translatedError('core.errordownloading');
  }
  return concatenatePaths(dirPath, [...folders, filename].join('/'));
}

/** Sets of files that belong together, such as those of an activity: their states, and their download as a whole. */
export class FilepoolPackages {
  /** The runs that go on now, by site and package. */
  protected readonly packagesPromises = new Map<string, Map<string, Promise<void>>>();
  /** By site: what was being downloaded when the app was closed. */
  protected readonly interrupted = new Map<string, CoreFilepoolPackageRecord[]>();
  /** By site: the states that an earlier run of the app left behind have been mended. */
  protected readonly mended = new Map<string, Promise<void>>();

  constructor(
    protected readonly files: FilepoolFiles,
    protected readonly downloads: FilepoolDownloads,
    protected readonly queue: FilepoolQueue,
  ) {}

  // States

  protected async open(siteId: string): Promise<{ db: SQLiteDB; id: string }> {
    const site = await CoreSites.instance.getSite(siteId);
    const opened = { db: site.getDb(), id: site.getId() };
    let mending = this.mended.get(opened.id);
    if (!mending) {
      mending = this.mendInterrupted(opened.db, opened.id);
      this.mended.set(opened.id, mending);
      mending.catch(() => this.mended.delete(opened.id));
    }
    await ignoreErrors(mending);
    return opened;
  }

  /** The end of the app ends its downloads: a package that still says "downloading" would say so for ever. */
  protected async mendInterrupted(db: SQLiteDB, siteId: string): Promise<void> {
    const rows = await db.getRecords<CoreFilepoolPackageRecord>(PACKAGES_TABLE_NAME, {
      status: CoreConstants.DOWNLOADING,
    });
    this.interrupted.set(siteId, rows);
    for (const row of rows) {
      await this.restorePrevious(db, siteId, row);
    }
  }

  /** The packages whose download the end of the app has interrupted. Whoever asks first goes on with them. */
  async takeInterruptedPackages(siteId: string): Promise<CoreFilepoolPackageRecord[]> {
    const { id } = await this.open(siteId);
    const interrupted = this.interrupted.get(id) ?? [];
    this.interrupted.delete(id);
    return interrupted;
  }

  protected async restorePrevious(db: SQLiteDB, siteId: string, row: CoreFilepoolPackageRecord): Promise<string> {
    const status = row.previous || CoreConstants.NOT_DOWNLOADED;
    const wasDownloading = row.status === CoreConstants.DOWNLOADING;
    await db.updateRecords(
      PACKAGES_TABLE_NAME,
      {
        status,
        updated: Date.now(),
        // A download that did not end doesn't count.
        downloadTime: wasDownloading ? (row.previousDownloadTime ?? null) : undefined,
      },
      { id: row.id },
    );
    this.triggerPackageStatusChanged(siteId, status, row.component, row.componentId);
    return status;
  }

  /** Fails when no state of the package was ever stored. */
  async getPackageData(
    siteId: string,
    component: string,
    componentId?: ComponentId,
  ): Promise<CoreFilepoolPackageRecord> {
    const { db } = await this.open(siteId);
    return db.getRecord<CoreFilepoolPackageRecord>(PACKAGES_TABLE_NAME, { id: getPackageId(component, componentId) });
  }

  /** All packages of a site that ever had a state. */
  async getPackages(siteId: string): Promise<CoreFilepoolPackageRecord[]> {
    const { db } = await this.open(siteId);
    return db.getAllRecords<CoreFilepoolPackageRecord>(PACKAGES_TABLE_NAME);
  }

  /** Never fails. */
  async getPackageStatus(siteId: string, component: string, componentId?: ComponentId): Promise<string> {
    const data = await ignoreErrors(this.getPackageData(siteId, component, componentId));
    return data?.status || CoreConstants.NOT_DOWNLOADED;
  }

  /** The state before the last change. Never fails. */
  async getPackagePreviousStatus(siteId: string, component: string, componentId?: ComponentId): Promise<string> {
    const data = await ignoreErrors(this.getPackageData(siteId, component, componentId));
    return data?.previous || CoreConstants.NOT_DOWNLOADED;
  }

  /** What the package's owner keeps with it. */
  async getPackageExtra(
    siteId: string,
    component: string,
    componentId?: ComponentId,
  ): Promise<string | null | undefined> {
    return (await this.getPackageData(siteId, component, componentId)).extra;
  }

  /** Without `extra`, the stored one stays. Nothing happens when the package has this state already. */
  async storePackageStatus(
    siteId: string,
    status: string,
    component: string,
    componentId?: ComponentId,
    extra?: string | null,
  ): Promise<void> {
    const { db } = await this.open(siteId);
    const id = getPackageId(component, componentId);
    const stored = await ignoreErrors(db.getRecord<CoreFilepoolPackageRecord>(PACKAGES_TABLE_NAME, { id }));
    if (stored?.status === status) {
      return;
    }

    const isStart = status === CoreConstants.DOWNLOADING;
    await db.insertRecord(PACKAGES_TABLE_NAME, {
      id,
      component,
      componentId: fixComponentId(componentId),
      status,
      previous: stored?.status,
      updated: Date.now(),
      downloadTime: isStart ? CoreTimeUtils.instance.timestamp() : stored?.downloadTime,
      previousDownloadTime: isStart ? stored?.downloadTime : stored?.previousDownloadTime,
      extra: extra ?? stored?.extra,
    });
    this.triggerPackageStatusChanged(siteId, status, component, componentId);
  }

  /** Goes back to the state before the last change, and gives it. */
  async setPackagePreviousStatus(siteId: string, component: string, componentId?: ComponentId): Promise<string> {
    const { db, id } = await this.open(siteId);
    const row = await db.getRecord<CoreFilepoolPackageRecord>(PACKAGES_TABLE_NAME, {
      id: getPackageId(component, componentId),
    });
    return this.restorePrevious(db, id, row);
  }

  /** After a download that made data on the site: it must not count as a later change. */
  async updatePackageDownloadTime(siteId: string, component: string, componentId?: ComponentId): Promise<void> {
    const { db } = await this.open(siteId);
    await db.updateRecords(
      PACKAGES_TABLE_NAME,
      { downloadTime: CoreTimeUtils.instance.timestamp() },
      { id: getPackageId(component, componentId) },
    );
  }

  /** Forgets the states of all packages of a site. */
  async clearAllPackagesStatus(siteId: string): Promise<void> {
    const { db, id } = await this.open(siteId);
    const rows = await db.getAllRecords<CoreFilepoolPackageRecord>(PACKAGES_TABLE_NAME);
    await db.deleteRecords(PACKAGES_TABLE_NAME);
    for (const row of rows) {
      this.triggerPackageStatusChanged(id, CoreConstants.NOT_DOWNLOADED, row.component, row.componentId);
    }
  }

  /** Removes the files of a component. Other packages that lose one of theirs no longer say that they are whole. */
  async removeFilesByComponent(siteId: string, component: string, componentId?: ComponentId): Promise<void> {
    const removed = await this.files.getComponentFiles((await this.open(siteId)).db, component, componentId);
    const links = await Promise.all(removed.map(({ fileId }) => this.files.getFileLinks(siteId, fileId)));
    const users = new Map(links.flat().map((link) => [getPackageId(link.component, link.componentId), link]));
    users.delete(getPackageId(component, componentId));

    await this.files.removeFilesByComponent(siteId, component, componentId);
    for (const user of users.values()) {
      if ((await this.getPackageStatus(siteId, user.component, user.componentId)) === CoreConstants.DOWNLOADED) {
        await this.storePackageStatus(siteId, CoreConstants.OUTDATED, user.component, user.componentId);
      }
    }
  }

  triggerPackageStatusChanged(siteId: string, status: string, component: string, componentId?: ComponentId): void {
    CoreEvents.trigger(
      CoreEvents.PACKAGE_STATUS_CHANGED,
      { component, componentId: fixComponentId(componentId), status },
      siteId,
    );
  }

  // Downloads

  /** Fetches the files now. A package that is being downloaded already is not started again. */
  downloadPackage(
    siteId: string,
    fileList: readonly CoreWSFileRecord[],
    component: string,
    componentId?: string | number,
    extra?: string,
    dirPath?: string,
    onProgress?: (progress: CoreFilepoolPackageProgress) => void,
  ): Promise<void> {
    return this.downloadOrPrefetchPackage(siteId, fileList, false, component, componentId, extra, dirPath, onProgress);
  }

  /** The same through the queue, which also waits for the network. It tells no progress. */
  prefetchPackage(
    siteId: string,
    fileList: readonly CoreWSFileRecord[],
    component: string,
    componentId?: string | number,
    extra?: string,
    dirPath?: string,
    onProgress?: (progress: CoreFilepoolPackageProgress) => void,
  ): Promise<void> {
    return this.downloadOrPrefetchPackage(siteId, fileList, true, component, componentId, extra, dirPath, onProgress);
  }

  getPackageDownloadPromise(siteId: string, component: string, componentId?: ComponentId): Promise<void> | undefined {
    return this.packagesPromises.get(siteId)?.get(getPackageId(component, componentId));
  }

  downloadOrPrefetchPackage(
    siteId: string,
    fileList: readonly CoreWSFileRecord[],
    prefetch: boolean,
    component: string,
    componentId?: string | number,
    extra?: string,
    dirPath?: string,
    onProgress?: (progress: CoreFilepoolPackageProgress) => void,
  ): Promise<void> {
    return this.fetchPackage(siteId, component, componentId, async () => {
      const progressOf = packageProgress(onProgress);
      await Promise.all(
        fileList.map((file) =>
          this.fetchFile(siteId, file, prefetch, false, component, componentId, dirPath, progressOf?.()),
        ),
      );
      return extra;
    });
  }

  /**
   * Keeps the state of a package while the given work fetches all that belongs to it. A package that is being fetched
   * already is not started again.
   *
   * @param work Gives what is to be kept with the package.
   */
  fetchPackage(
    siteId: string,
    component: string,
    componentId: ComponentId | undefined,
    work: () => Promise<string | undefined>,
  ): Promise<void> {
    const running = this.getPackageDownloadPromise(siteId, component, componentId);
    if (running) {
      return running;
    }

    const run = async (): Promise<void> => {
      await this.storePackageStatus(siteId, CoreConstants.DOWNLOADING, component, componentId);
      const fetched = work();
      await ignoreErrors(fetched);
      if ((await this.getPackageStatus(siteId, component, componentId)) !== CoreConstants.DOWNLOADING) {
        // The user has deleted its data meanwhile: what came before that is gone, and the rest is not wanted.
        await this.removeFilesByComponent(siteId, component, componentId);
        throw new CoreCanceledError();
      }
      let extra: string | undefined;
      try {
        extra = await fetched;
      } catch (error) {
        await this.setPackagePreviousStatus(siteId, component, componentId);
        throw error;
      }
      await this.storePackageStatus(siteId, CoreConstants.DOWNLOADED, component, componentId, extra);
    };

    const id = getPackageId(component, componentId);
    const siteRuns = this.packagesPromises.get(siteId) ?? new Map<string, Promise<void>>();
    this.packagesPromises.set(siteId, siteRuns);
    const promise = run().finally(() => siteRuns.delete(id));
    siteRuns.set(id, promise);
    return promise;
  }

  /** Queues files; completes when all are fetched. */
  addFilesToQueue(
    siteId: string,
    files: readonly CoreWSFileRecord[],
    component?: string,
    componentId?: string | number,
  ): Promise<void> {
    return this.downloadOrPrefetchFiles(siteId, files, true, false, component, componentId);
  }

  /** Waits for all files, also when some fail; then fails with the first of these. */
  downloadOrPrefetchFiles(
    siteId: string,
    files: readonly CoreWSFileRecord[],
    prefetch: boolean,
    ignoreStale?: boolean,
    component?: string,
    componentId?: string | number,
    dirPath?: string,
  ): Promise<void> {
    return allPromises(
      files.map(async (file) => {
        try {
          await this.fetchFile(siteId, file, prefetch, ignoreStale, component, componentId, dirPath);
        } catch (error) {
          if (!file.filename && (await this.isRefused(siteId, file))) {
            // A picture that a text shows in vain, also online: without it nothing is missing.
            return;
          }
          // The queue gives no reason, and without one a failure would count as success here.
          throw error || translatedError('core.errordownloading');
        }
      }),
    );
  }

  /** Whether the site has no such file, or not for this user: it may lie in a course of others. */
  protected async isRefused(siteId: string, { fileurl = '' }: CoreWSFileRecord): Promise<boolean> {
    const address = (await this.files.fixPluginfileURL(siteId, fileurl)).fileurl;
    return CoreWS.instance.performHead(address).then(
      () => false,
      (error: unknown) => [403, 404].includes((error as { status?: number }).status ?? 0),
    );
  }

  protected async fetchFile(
    siteId: string,
    file: CoreWSFileRecord,
    prefetch: boolean,
    ignoreStale?: boolean,
    component?: string,
    componentId?: string | number,
    dirPath?: string,
    onProgress?: CoreWSProgressCallback,
  ): Promise<void> {
    const url = file.fileurl ?? '';
    const path = dirPath ? packageFilePath(dirPath, file) : undefined;
    const options = { isexternalfile: file.isexternalfile, repositorytype: file.repositorytype };
    if (prefetch) {
      const { timemodified } = file;
      await this.queue.addToQueueByUrl(siteId, url, component, componentId, timemodified, path, undefined, 0, options);
    } else {
      await this.downloads.downloadUrl(
        siteId,
        url,
        ignoreStale,
        component,
        componentId,
        file.timemodified,
        onProgress,
        path,
        options,
      );
    }
  }
}

/** Gives each file a callback of its own; together they report one growing total. */
function packageProgress(
  onProgress?: (progress: CoreFilepoolPackageProgress) => void,
): (() => CoreWSProgressCallback) | undefined {
  let total = 0;
  return (
    onProgress &&
    (() => {
      let loaded = 0;
      return (fileProgress) => {
        if (fileProgress.loaded) {
          total += fileProgress.loaded - loaded;
          loaded = fileProgress.loaded;
          onProgress({ packageDownload: true, loaded: total, fileProgress });
        }
      };
    })
  );
}
