import { CoreError } from '@/classes/errors';
import type { DeviceEntry } from '@/device/file';
import { CoreApp } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreLogger } from '@/singletons/logger';
import { addEndingSlash, concatenatePaths } from '@/singletons/paths';
import { File, Platform, WebView } from '@/singletons/platform';
import { safeDecodeURIComponent } from '../utils/text/uri';
import { hasScheme, pathBelow, removeStartingSlash, splitDirectoryAndName } from './paths';

/** Where the client's files lie on this device, and the forms of their paths and addresses. */
export abstract class CoreFileArea {
  /** One folder per site lies in it. */
  static readonly SITESFOLDER = 'sites';
  /** Emptied at every start. */
  static readonly TMPFOLDER = 'tmp';
  /** Files that the user attached to something not yet sent, in one folder per site. */
  static readonly UNSENTFOLDER = 'unsent';

  protected readonly logger = CoreLogger.getInstance('CoreFileProvider');
  protected initialized = false;
  protected basePath = '';
  protected isHTMLAPI = false;

  // The base folder

  /** Settles the base folder. Everything that needs it waits for this. */
  async init(): Promise<void> {
    if (this.initialized) {
      return;
    }
    await Platform.instance.ready();

    if (CoreApp.instance.isAndroid()) {
      this.basePath = File.instance.externalApplicationStorageDirectory ?? this.basePath;
    } else if (CoreApp.instance.isIOS()) {
      this.basePath = File.instance.documentsDirectory ?? this.basePath;
    } else if (!this.isAvailable() || !this.basePath) {
      this.logger.error('Error getting device OS.');
      throw new CoreError('Error getting device OS to initialize file system.');
    }

    this.initialized = true;
    this.logger.debug(`FS initialized: ${this.basePath}`);
  }

  /** Whether files can be stored at all. Ask before you use the area, and report its absence in your own words. */
  isAvailable(): boolean {
    return File.instance.isAvailable();
  }

  /** The browser's file system says where it begins. */
  setHTMLBasePath(path: string): void {
    this.isHTMLAPI = true;
    this.basePath = path;
  }

  /** Whether the area runs on a browser's file system. */
  usesHTMLAPI(): boolean {
    return this.isHTMLAPI;
  }

  async getBasePath(): Promise<string> {
    await this.init();
    return addEndingSlash(this.basePath);
  }

  /** Empty until the area is settled. */
  getBasePathInstant(): string {
    return addEndingSlash(this.basePath);
  }

  /** The form of the base folder that downloads use. */
  async getBasePathToDownload(): Promise<string> {
    await this.init();
    if (!CoreApp.instance.isIOS()) {
      return this.basePath;
    }
    return this.getInternalURL(await File.instance.resolveDirectoryUrl(this.basePath));
  }

  /** Everything that the client stores for one site lies in it. */
  getSiteFolder(siteId: string): string {
    return `${CoreFileArea.SITESFOLDER}/${siteId}`;
  }

  /** Not inside the site's folder, which the user may empty to gain space. */
  getUnsentFolder(siteId: string): string {
    return `${CoreFileArea.UNSENTFOLDER}/${siteId}`;
  }

  // Paths

  readonly removeStartingSlash = removeStartingSlash;
  readonly getFileAndDirectoryFromPath = splitDirectoryAndName;
  readonly normalizeFileName = safeDecodeURIComponent;

  addBasePathIfNeeded(path: string): string {
    return path.includes(this.basePath) ? path : concatenatePaths(this.basePath, path);
  }

  removeBasePath(path: string): string {
    if (this.isHTMLAPI) {
      return pathBelow(this.getBasePathInstant(), path) ?? path;
    }
    return this.basePath ? path.replace(this.basePath, () => '') : path;
  }

  /** A relative path is always inside. */
  isPathInAppFolder(path: string): boolean {
    return !path || !hasScheme(path) || path.includes(this.basePath);
  }

  isFileInAppFolder(path: string): boolean {
    return path.includes(this.basePath);
  }

  protected makeRelative(path: string): string {
    return removeStartingSlash(this.removeBasePath(path));
  }

  /** Not for the web view: take the entry's URL and `convertFileSrc` to show a file. */
  getInternalURL(entry: DeviceEntry): string {
    return entry.toInternalURL?.() ?? entry.toURL();
  }

  // Addresses for the web view

  /** The form of a local file's address that the web view can load. */
  convertFileSrc(src: string): string {
    return CoreApp.instance.isIOS() ? WebView.instance.convertFileSrc(src) : src;
  }

  /** The platform's own address of a file that the web view has loaded. */
  unconvertFileSrc(src: string): string {
    return CoreApp.instance.isIOS()
      ? src.replace(`${CoreConstants.CONFIG.ioswebviewscheme}://localhost/_app_file_`, () => 'file://')
      : src;
  }

  /** Where the running page lies. */
  getWWWPath(): string {
    return location.href.split('index.html')[0];
  }

  /** Where the app's own files lie on the device. */
  getWWWAbsolutePath(): string {
    const folder = File.instance.applicationDirectory;
    return folder ? concatenatePaths(folder, 'www') : this.getWWWPath();
  }
}
