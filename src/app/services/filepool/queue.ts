import { CoreError } from '@/classes/errors';
import type { SQLiteDB } from '@/classes/sqlitedb';
import { translatedError } from '@/classes/translated-error';
import { isNotFound } from '@/device/file';
import type { CoreWSProgressCallback } from '@/services/ws/types';
import { parseJSON } from '@/services/utils/text/json';
import { KeyedLock, ignoreErrors } from '@/services/utils/utils/promises';
import { CoreApp, CoreFile, CoreSites } from '@/singletons/companions';
import {
  APP_SCHEMA,
  CoreFilepoolComponentRef,
  CoreFilepoolFileOptions,
  CoreFilepoolQueueEntry,
  CoreFilepoolQueueRecord,
  QUEUE_TABLE_NAME,
} from './database';
import { notifyFileDownloading } from './events';
import { FilepoolFiles } from './files';
import { createComponentLink, getFileIdByUrl, getRevisionFromUrl, storableUrl } from './ids';
import { ONE_OF_FILES, RowReader } from './row-reader';
import { FilepoolWaiters } from './waiters';

/** Later requests can take a file elsewhere before it is stored; after so many times something else is wrong. */
const MOST_ATTEMPTS = 3;

/** From so many on it is quicker to read the whole queue of a site, which is short most of the time. */
const MANY_FILES = 100;

interface QueueRequest {
  siteId: string;
  fileId: string;
  url: string;
  priority: number;
  revision: number;
  timemodified: number;
  filePath?: string;
  onProgress?: CoreWSProgressCallback;
  options: CoreFilepoolFileOptions;
  link?: CoreFilepoolComponentRef;
}

/** The table of the files that wait for their download, of all sites. It outlives the app's run. */
export class FilepoolQueue {
  readonly waiters = new FilepoolWaiters();

  protected readonly appDB: SQLiteDB = CoreApp.instance.getDB();
  /** Completes also when the table could not be made; its use then fails. */
  protected readonly dbReady = ignoreErrors(CoreApp.instance.createTablesFromSchema(APP_SCHEMA));

  /** A request that changes a row and the worker that removes it must not get between each other. */
  protected readonly rowLock = new KeyedLock();
  /** Rows that a later request has changed, perhaps after the worker took them. */
  protected readonly changedRows = new Set<string>();

  protected readonly reader = new RowReader<CoreFilepoolQueueRecord>((db, siteId, fileIds) =>
    fileIds.length < MANY_FILES
      ? db.getRecordsSelect(QUEUE_TABLE_NAME, `siteId = ? AND ${ONE_OF_FILES}`, [siteId, JSON.stringify(fileIds)])
      : db.getRecords(QUEUE_TABLE_NAME, { siteId }),
  );

  /** @param wakeWorker Called when there is something to do. */
  constructor(
    protected readonly files: FilepoolFiles,
    protected readonly wakeWorker: () => void,
  ) {}

  // Reading

  /** Fails when the file isn't queued. */
  async hasFileInQueue(siteId: string, fileId: string): Promise<CoreFilepoolQueueEntry> {
    await this.dbReady;
    return withLinks(await this.reader.get(this.appDB, siteId, fileId));
  }

  /** The same for those who don't mind when it isn't. */
  async findFileInQueue(siteId: string, fileId: string): Promise<CoreFilepoolQueueEntry | undefined> {
    await this.dbReady;
    const row = await ignoreErrors(this.reader.find(this.appDB, siteId, fileId));
    return row && withLinks(row);
  }

  /** Completes when the file is queued, and fails when it isn't. */
  async isFileDownloadingByUrl(siteId: string, fileUrl: string): Promise<void> {
    const { fileurl } = await this.files.fixPluginfileURL(siteId, fileUrl);
    await this.hasFileInQueue(siteId, getFileIdByUrl(fileurl));
  }

  /** The file whose turn it is, or nothing. The one in hand doesn't count. */
  async getFirst(inHand?: CoreFilepoolQueueRecord): Promise<CoreFilepoolQueueEntry | undefined> {
    await this.dbReady;
    const rows = await ignoreErrors(
      this.appDB.getRecords<CoreFilepoolQueueRecord>(
        QUEUE_TABLE_NAME,
        undefined,
        'priority DESC, added ASC',
        '*',
        0,
        2,
      ),
    );
    const first = rows?.find((row) => !inHand || keyOf(row) !== keyOf(inHand));
    return first && withLinks(first);
  }

  // Putting files in

  /** Completes when the queue has fetched the file. One that is queued already gets what is new in this request. */
  async addToQueueByUrl(
    siteId: string,
    fileUrl: string,
    component?: string,
    componentId?: string | number,
    timemodified = 0,
    filePath?: string,
    onProgress?: CoreWSProgressCallback,
    priority = 0,
    options: CoreFilepoolFileOptions = {},
    revision = 0,
    alreadyFixed = false,
  ): Promise<void> {
    await this.dbReady;
    if (!CoreFile.instance.isAvailable()) {
      throw new CoreError('File system cannot be used.');
    }
    if (!(await CoreSites.instance.getSite(siteId)).canDownloadFiles()) {
      throw new CoreError("Site doesn't allow downloading files.");
    }

    const file = alreadyFixed ? { fileurl: fileUrl } : await this.files.fixPluginfileURL(siteId, fileUrl);
    const request: QueueRequest = {
      siteId,
      fileId: getFileIdByUrl(file.fileurl),
      url: file.fileurl,
      priority,
      revision: revision || getRevisionFromUrl(file.fileurl),
      timemodified: ('timemodified' in file && file.timemodified) || timemodified,
      filePath,
      onProgress,
      options,
      link: createComponentLink(component, componentId),
    };

    for (let attempt = 1; attempt <= MOST_ATTEMPTS; attempt++) {
      await (
        await this.enqueue(request)
      ).promise;
      if (!filePath || (await isThere(filePath))) {
        return;
      }
    }
    throw translatedError('core.errordownloading');
  }

  // These give the waiter in a record: the lock must not be held until the file is there.

  protected enqueue(request: QueueRequest): Promise<{ promise: Promise<void> }> {
    return this.locked(request, async () => {
      const row = await this.findFileInQueue(request.siteId, request.fileId);
      if (!row || !(await this.updateRow(row, request))) {
        return this.insertRow(request);
      }
      // The queue may have paused because of this very file.
      this.wakeWorker();
      return this.waiterOf(request);
    });
  }

  addToQueue(
    siteId: string,
    fileId: string,
    url: string,
    priority: number,
    revision: number,
    timemodified: number,
    filePath?: string,
    onProgress?: CoreWSProgressCallback,
    options: CoreFilepoolFileOptions = {},
    link?: CoreFilepoolComponentRef,
  ): Promise<void> {
    const request = { siteId, fileId, url, priority, revision, timemodified, filePath, onProgress, options, link };
    // It may take the place of one.
    this.changedRows.add(keyOf(request));
    return this.locked(request, () => this.insertRow(request)).then((waiter) => waiter.promise);
  }

  protected async insertRow(request: QueueRequest): Promise<{ promise: Promise<void> }> {
    const { siteId, fileId, priority, revision, timemodified, options } = request;
    const links = request.link ? [request.link] : [];
    await this.dbReady;
    await this.appDB.insertRecord(QUEUE_TABLE_NAME, {
      siteId,
      fileId,
      url: storableUrl(request.url),
      priority,
      revision,
      timemodified,
      path: request.filePath || null,
      isexternalfile: options.isexternalfile ? 1 : 0,
      repositorytype: options.repositorytype,
      links: JSON.stringify(links),
      added: Date.now(),
    });
    const waiter = this.waiterOf(request);
    this.wakeWorker();
    notifyFileDownloading(siteId, fileId, links);
    return waiter;
  }

  /** Whether the row was still there. */
  protected async updateRow(row: CoreFilepoolQueueEntry, request: QueueRequest): Promise<boolean> {
    const { options, link } = request;
    const isexternalfile = options.isexternalfile ?? undefined;
    const isLinked = row.linksUnserialized.some(
      (known) => known.component === link?.component && String(known.componentId) === String(link.componentId),
    );
    this.changedRows.add(keyOf(row));
    const changed = await this.appDB.updateRecords(
      QUEUE_TABLE_NAME,
      {
        priority: Math.max(row.priority || 0, request.priority),
        revision: request.revision || undefined,
        timemodified: request.timemodified || undefined,
        path: request.filePath || undefined,
        isexternalfile: isexternalfile === undefined ? undefined : Number(!!isexternalfile),
        repositorytype: options.repositorytype ?? undefined,
        links: link && !isLinked ? JSON.stringify([...row.linksUnserialized, link]) : undefined,
      },
      { siteId: row.siteId, fileId: row.fileId },
    );
    return changed > 0;
  }

  protected waiterOf({ siteId, fileId, onProgress }: QueueRequest): { promise: Promise<void> } {
    return { promise: this.waiters.getQueuePromise(siteId, fileId, true, onProgress) as Promise<void> };
  }

  protected locked<Result>(row: { siteId: string; fileId: string }, work: () => Promise<Result>): Promise<Result> {
    return this.rowLock.run(keyOf(row), work);
  }

  // Taking files out

  async removeFromQueue(siteId: string, fileId: string): Promise<void> {
    await this.dbReady;
    await this.appDB.deleteRecords(QUEUE_TABLE_NAME, { siteId, fileId });
  }

  /** Takes out all files of a site, whose stored data the user deletes. */
  async removeSiteFromQueue(siteId: string): Promise<void> {
    await this.dbReady;
    const rows = await this.appDB.getRecords<CoreFilepoolQueueRecord>(QUEUE_TABLE_NAME, { siteId });
    await Promise.all(rows.map((row) => this.drop(withLinks(row))));
  }

  /**
   * Takes out a file that is stored as the row asked, and links it to those who want it. Gives these links; nothing when
   * somebody has asked for more meanwhile, so that the file's turn comes again.
   */
  finish(taken: CoreFilepoolQueueEntry): Promise<FinishedItem | undefined> {
    const { siteId, fileId } = taken;
    return this.locked(taken, async () => {
      const row = await this.latest(taken);
      if (asksForMore(row, taken)) {
        return undefined;
      }
      await ignoreErrors(this.files.addFileLinks(siteId, fileId, row.linksUnserialized));
      return this.settle(row, true);
    });
  }

  /** Takes out a file that can't be had. */
  drop(taken: CoreFilepoolQueueEntry, message?: string): Promise<FinishedItem> {
    return this.locked(taken, async () => this.settle(await this.latest(taken), false, message));
  }

  /** The row as later requests have left it. */
  protected async latest(taken: CoreFilepoolQueueEntry): Promise<CoreFilepoolQueueEntry> {
    const { siteId, fileId } = taken;
    // Hardly any has been changed, and hundreds of small files would wait for this question.
    return (this.changedRows.delete(keyOf(taken)) && (await this.findFileInQueue(siteId, fileId))) || taken;
  }

  protected async settle(row: CoreFilepoolQueueEntry, isStored: boolean, message?: string): Promise<FinishedItem> {
    let isRemoved = true;
    try {
      await this.removeFromQueue(row.siteId, row.fileId);
    } catch {
      isRemoved = false;
    }
    // Only now: whoever asks for the file from here on needs a row of his own.
    this.waiters.treatQueueDeferred(row.siteId, row.fileId, isStored, message);
    return { links: row.linksUnserialized, isRemoved };
  }
}

/** What became of a row. */
export interface FinishedItem {
  links: CoreFilepoolComponentRef[];
  /** False when the database refused, so the row will come again. */
  isRemoved: boolean;
}

function keyOf({ siteId, fileId }: { siteId: string; fileId: string }): string {
  return `${siteId}/${fileId}`;
}

function withLinks(row: CoreFilepoolQueueRecord): CoreFilepoolQueueEntry {
  const links = parseJSON<unknown>(row.links || '[]', []);
  return { ...row, linksUnserialized: Array.isArray(links) ? (links as CoreFilepoolComponentRef[]) : [] };
}

function asksForMore(row: CoreFilepoolQueueRecord, taken: CoreFilepoolQueueRecord): boolean {
  return (
    (row.path || '') !== (taken.path || '') ||
    (row.revision || 0) > (taken.revision || 0) ||
    (row.timemodified || 0) > (taken.timemodified || 0)
  );
}

async function isThere(path: string): Promise<boolean> {
  try {
    await CoreFile.instance.getFile(path);
    return true;
  } catch (error) {
    return !isNotFound(error);
  }
}
