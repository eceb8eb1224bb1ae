import { Injectable } from '@angular/core';
import { CoreDelegate, CoreDelegateHandler } from '@/classes/delegate';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import type { CoreFileSizeSum } from '@/services/utils/dom';
import type { CoreDownloadStatus } from '@/singletons/constants';
import { makeSingleton } from '@/singletons/singleton';
import type { CoreCourseModuleDownloads } from './module-downloads';
import type { CoreCourseModuleRecord } from './records';

/** How one type of module is kept on the device. */
export interface CoreCourseModulePrefetchHandler extends CoreDelegateHandler {
  /** The type of module that it serves. */
  modName: string;
  /** Under which its files and answers are stored, with the module's id. */
  component: string;
  /** Its files are those that the course lists with the module, as with a page or a folder: they are fetched for it. */
  hasContents?: boolean;
  /** Changes that make a download outdated though they usually don't, by the site's names; see `HARMLESS_UPDATES`. */
  updates?: readonly string[];
  /** Whether a module can be downloaded at all; yes when absent. */
  isDownloadable?(module: CoreCourseModuleRecord, courseId: number): boolean | Promise<boolean>;
  /** The files to fetch, before a download, beside the contents. Only large ones matter: the user may be asked. */
  getDownloadSize?(module: CoreCourseModuleRecord, courseId: number): Promise<CoreFileSizeSum>;
  /**
   * Reads all that the screens of a module need, so that it is there without a network: hand `options` on to every
   * read, which then asks the site itself. Gives the files that belong to it.
   */
  download?(
    module: CoreCourseModuleRecord,
    courseId: number,
    options: Required<CoreReadOptions>,
  ): Promise<readonly CoreWSFileRecord[] | void>;
  /** Bytes of what it stores beside files and answers. */
  getStoredSize?(module: CoreCourseModuleRecord, courseId: number): Promise<number>;
  /** Removes what it stores beside files and answers. */
  deleteData?(module: CoreCourseModuleRecord, courseId: number): Promise<void>;
}

export interface CoreCourseModuleDownloadState {
  status: CoreDownloadStatus;
  /** Whether the site can tell that a downloaded module has changed. */
  canCheckUpdates: boolean;
}

/** What modules have on the device, and how they get there. */
@Injectable({ providedIn: 'root' })
export class CoreCourseModulePrefetchDelegate extends CoreDelegate<CoreCourseModulePrefetchHandler> {
  protected override readonly featurePrefix = 'CoreCourseModulePrefetchDelegate_';
  protected override readonly handlerNameProperty = 'modName';

  private downloads?: Promise<CoreCourseModuleDownloads>;

  constructor() {
    super('CoreCourseModulePrefetchDelegate', true);
  }

  /** Asked for many modules of a course at once, it needs one request. */
  async getModuleDownloadState(
    module: CoreCourseModuleRecord,
    courseId: number,
  ): Promise<CoreCourseModuleDownloadState> {
    return (await this.work()).getState(module, courseId);
  }

  /** The same for a list, by the ids of the modules. */
  async getModulesDownloadStates(
    modules: readonly CoreCourseModuleRecord[],
    courseId: number,
  ): Promise<Map<number, CoreCourseModuleDownloadState>> {
    return (await this.work()).getStates(modules, courseId);
  }

  /** The site will be asked again whether downloaded modules have changed. */
  async invalidateCourseUpdates(courseId: number): Promise<void> {
    await (await this.work()).invalidateUpdates(courseId);
  }

  /** Before a download: what it will fetch. */
  async getDownloadSize(modules: readonly CoreCourseModuleRecord[], courseId: number): Promise<CoreFileSizeSum> {
    return (await this.work()).getDownloadSize(modules, courseId);
  }

  /**
   * Without a question, which `CoreCourseHelper.downloadModule` asks. Joins a download that is under way.
   *
   * @param refresh Also when nothing has changed since the last download.
   */
  async downloadModule(module: CoreCourseModuleRecord, courseId: number, refresh = false): Promise<void> {
    await (await this.work()).download(module, courseId, refresh);
  }

  /** In bytes. A module without a handler stores nothing. */
  async getModuleStoredSize(module: CoreCourseModuleRecord, courseId: number): Promise<number> {
    return (await this.work()).getStoredSize(module, courseId);
  }

  /** Removes a module's files and stored answers; what the user wrote stays. */
  async deleteModuleData(module: CoreCourseModuleRecord, courseId: number): Promise<void> {
    await (await this.work()).deleteData(module, courseId);
  }

  /** The work is needed long after the start, at which features register their handlers. */
  private work(): Promise<CoreCourseModuleDownloads> {
    this.downloads ??= import('./module-downloads').then(
      ({ CoreCourseModuleDownloads }) => new CoreCourseModuleDownloads(this),
    );
    return this.downloads;
  }
}

export class CoreCourseModulePrefetch extends makeSingleton(CoreCourseModulePrefetchDelegate) {}
