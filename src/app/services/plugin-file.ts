import { Injectable } from '@angular/core';
import { CoreDelegate, CoreDelegateHandler } from '@/classes/delegate';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { CoreFileSizeSum } from '@/services/utils/dom/download-size';
import type { CoreWSDownloadResult, CoreWSProgressCallback } from '@/services/ws/types';
import { CoreSites } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';

export interface CorePluginFileDownloadableResult {
  downloadable: boolean;
  /** Why not; the failure that callers get. */
  reason?: string;
}

/** Special treatment for the site files of one component. */
export interface CorePluginFileHandler extends CoreDelegateHandler {
  /** Whose files it treats. */
  component: string;

  /** Without it, the handler only knows about revisions. */
  shouldHandleFile?(file: CoreWSFileRecord): boolean;

  /** The first group is the revision. The arguments are context, component, file area, and what follows. */
  getComponentRevisionRegExp?(args: string[]): RegExp | undefined;

  /** What stands in place of the revision in ids. */
  getComponentRevisionReplace?(args: string[]): string;

  /** The file to download in place of the given one. */
  getDownloadableFile?(file: CoreWSFileRecord, siteId?: string): Promise<CoreWSFileRecord | undefined>;

  /** Addresses of files that a text needs. */
  getDownloadableFilesFromHTML?(container: HTMLElement): string[];

  /** In bytes. */
  getFileSize?(file: CoreWSFileRecord, siteId?: string): Promise<number | undefined> | number | undefined;

  isFileDownloadable?(file: CoreWSFileRecord, siteId?: string): Promise<CorePluginFileDownloadableResult>;

  treatDownloadedFile?(
    fileUrl: string,
    file: CoreWSDownloadResult,
    siteId?: string,
    onProgress?: CoreWSProgressCallback,
  ): Promise<void>;

  fileDeleted?(fileUrl: string, path: string, siteId?: string): Promise<void>;
}

/**
 * For an activity whose files carry their version in the address: ".../mod_page/content/3/index.html". Without it, a new
 * version would be another file, and the old one neither outdated nor there for a time without a network.
 */
export function versionedContents(component: string): CorePluginFileHandler {
  return {
    name: component,
    component,
    isEnabled: () => true,
    getComponentRevisionRegExp: () => new RegExp(`/${component}/content/([0-9]+)/`),
    getComponentRevisionReplace: () => `/${component}/content/0/`,
  };
}

/** The handlers of site files. Without any, files are taken as the site gives them. */
@Injectable({ providedIn: 'root' })
export class CorePluginFileDelegate extends CoreDelegate<CorePluginFileHandler> {
  protected override readonly handlerNameProperty = 'component';

  constructor() {
    super('CorePluginFileDelegate', true);
  }

  getHandlerForFile(file: CoreWSFileRecord): CorePluginFileHandler | undefined {
    return this.enabled().find((handler) => handler.shouldHandleFile?.(file));
  }

  protected enabled(): CorePluginFileHandler[] {
    return [...this.enabledHandlers.values()];
  }

  async isFileDownloadable(file: CoreWSFileRecord, siteId?: string): Promise<CorePluginFileDownloadableResult> {
    const handler = this.getHandlerForFile(file);
    return handler?.isFileDownloadable ? handler.isFileDownloadable(file, siteId) : { downloadable: true };
  }

  /** The file to download for this one. Fails when there is nothing to download. */
  async getDownloadableFile(file: CoreWSFileRecord, siteId?: string): Promise<CoreWSFileRecord> {
    return this.getHandlerDownloadableFile(file, this.getHandlerForFile(file), siteId);
  }

  /** The same when the handler is known. */
  async getHandlerDownloadableFile(
    file: CoreWSFileRecord,
    handler?: CorePluginFileHandler,
    siteId?: string,
  ): Promise<CoreWSFileRecord> {
    const { downloadable, reason } = await this.isFileDownloadable(file, siteId);
    if (!downloadable) {
      return Promise.reject(reason);
    }
    return (await handler?.getDownloadableFile?.(file, siteId)) ?? file;
  }

  getComponentRevisionRegExp(args: string[]): RegExp | undefined {
    // An address means the same before anybody has signed in.
    return this.getHandler(args[1])?.getComponentRevisionRegExp?.(args);
  }

  removeRevisionFromUrl(url: string, args: string[]): string {
    const handler = this.getHandler(args[1]);
    const pattern = handler?.getComponentRevisionReplace && handler.getComponentRevisionRegExp?.(args);
    return pattern ? url.replace(pattern, handler.getComponentRevisionReplace?.(args) ?? '') : url;
  }

  getDownloadableFilesFromHTML(container: HTMLElement): string[] {
    return this.enabled().flatMap((handler) => handler.getDownloadableFilesFromHTML?.(container) ?? []);
  }

  /** In bytes; 0 for a file that can't be downloaded, nothing when the size can't be told. */
  async getFileSize(file: CoreWSFileRecord, siteId?: string): Promise<number | undefined> {
    if (!(await this.isFileDownloadable(file, siteId)).downloadable) {
      return 0;
    }
    const handler = this.getHandlerForFile(file);
    const downloadable = await this.getHandlerDownloadableFile(file, handler, siteId);
    if (handler?.getFileSize) {
      try {
        return await handler.getFileSize(downloadable, siteId);
      } catch (error) {
        this.logger.debug('A handler could not tell the size of a file', error);
      }
    }
    return downloadable.filesize ?? 0;
  }

  async getFilesSize(files: readonly CoreWSFileRecord[], siteId?: string): Promise<CoreFileSizeSum> {
    const sizes = await Promise.all(files.map((file) => this.getFileSize(file, siteId)));
    return {
      size: sizes.reduce<number>((sum, size) => sum + (size ?? 0), 0),
      total: sizes.every((size) => size !== undefined),
    };
  }

  /** Leaves out what is on the device already. */
  async getFilesDownloadSize(
    files: readonly CoreWSFileRecord[],
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<CoreFileSizeSum> {
    const { CoreFilepool } = await import('./filepool');
    const states = await Promise.all(
      files.map((file) => CoreFilepool.instance.getFileStateByUrl(siteId, file.fileurl ?? '', file.timemodified)),
    );
    const done: string[] = [CoreConstants.DOWNLOADED, CoreConstants.NOT_DOWNLOADABLE];
    return this.getFilesSize(
      files.filter((_, index) => !done.includes(states[index])),
      siteId,
    );
  }

  async treatDownloadedFile(
    fileUrl: string,
    file: CoreWSDownloadResult,
    siteId?: string,
    onProgress?: CoreWSProgressCallback,
  ): Promise<void> {
    await this.getHandlerForFile({ fileurl: fileUrl })?.treatDownloadedFile?.(fileUrl, file, siteId, onProgress);
  }

  async fileDeleted(fileUrl: string, path: string, siteId?: string): Promise<void> {
    await this.getHandlerForFile({ fileurl: fileUrl })?.fileDeleted?.(fileUrl, path, siteId);
  }
}
