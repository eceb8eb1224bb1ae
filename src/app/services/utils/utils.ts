import { Injectable } from '@angular/core';
import type { CoreError } from '@/classes/errors';
import type { InAppBrowserOptions, InAppBrowserWindow } from '@/device/in-app-browser';
import { CoreWS } from '@/singletons/companions';
import { CoreOverlays } from '@/singletons/overlays';
import { Platform } from '@/singletons/platform';
import { CoreBrowserWindows } from './utils/browser';
import { copyToClipboard } from './utils/clipboard';
import { basicLeftCompare, sameAtKeyMissingIsBlank } from './utils/compare';
import {
  getCountryKeysList,
  getCountryKeysListForLanguage,
  getCountryList,
  getCountryListSorted,
  getCountryName,
} from './utils/countries';
import { hasRepeatedFilenames, isFileEntry, sumFileSizes } from './utils/files';
import {
  arrayToObject,
  filterByRegexp,
  formatTree,
  indexOfRegexp,
  makeMenuFromList,
  mergeArraysWithoutDuplicates,
  objectToArray,
  uniqueArray,
} from './utils/lists';
import {
  DONT_CLONE,
  clone,
  copyProperties,
  emptyArray,
  emptyObject,
  flattenObject,
  isObject,
  notNullOrUndefined,
  objectToArrayOfObjects,
  objectToGetParams,
  objectToKeyValueMap,
  prefixKeys,
  sortAndStringify,
  sortProperties,
  sortValues,
} from './utils/objects';
import {
  allPromises,
  debounce,
  executeOrderedPromises,
  filterEnabledSites,
  ignoreErrors,
  promiseDefer,
  promiseFails,
  promiseWorks,
  timeoutPromise,
  wait,
} from './utils/promises';
import { CoreQRScan } from './utils/qr-scan';
import { checkRedirect } from './utils/redirect';
import { formatFloat, isFalseOrZero, isTrueOrOne, unformatFloat } from './utils/values';
import { addDataNotDownloadedError, isWebServiceError } from './utils/ws-errors';

export type { CoreCountry } from './utils/countries';
export type { CoreMenuItem, TreeNode } from './utils/lists';
export type { OrderedPromiseData, PromiseDefer, TimeoutReason } from './utils/promises';

/** Nothing at the start opens files. */
const files = () => import('./utils/open-files');

/** Promises, objects, lists, and the opening of files and links. Each operation is described where it is defined. */
@Injectable({ providedIn: 'root' })
export class CoreUtilsProvider {
  readonly allPromises = allPromises;
  readonly executeOrderedPromises = executeOrderedPromises;
  readonly timeoutPromise = timeoutPromise;
  readonly ignoreErrors = ignoreErrors;
  readonly promiseWorks = promiseWorks;
  readonly promiseFails = promiseFails;
  readonly promiseDefer = promiseDefer;
  readonly wait = wait;
  readonly debounce = debounce;
  readonly filterEnabledSites = filterEnabledSites;

  readonly DONT_CLONE = DONT_CLONE;
  readonly clone = clone;
  readonly copyProperties = copyProperties;
  readonly isObject = isObject;
  readonly notNullOrUndefined = notNullOrUndefined;
  readonly emptyArray = emptyArray;
  readonly emptyObject = emptyObject;
  readonly objectToArrayOfObjects = objectToArrayOfObjects;
  readonly objectToKeyValueMap = objectToKeyValueMap;
  readonly flattenObject = flattenObject;
  readonly objectToGetParams = objectToGetParams;
  readonly prefixKeys = prefixKeys;
  readonly sortProperties = sortProperties;
  readonly sortAndStringify = sortAndStringify;
  readonly sortValues = sortValues;
  readonly basicLeftCompare = basicLeftCompare;
  readonly sameAtKeyMissingIsBlank = sameAtKeyMissingIsBlank;

  readonly arrayToObject = arrayToObject;
  readonly objectToArray = objectToArray;
  readonly uniqueArray = uniqueArray;
  readonly mergeArraysWithoutDuplicates = mergeArraysWithoutDuplicates;
  readonly filterByRegexp = filterByRegexp;
  readonly indexOfRegexp = indexOfRegexp;
  readonly formatTree = formatTree;
  readonly makeMenuFromList = makeMenuFromList;

  readonly isTrueOrOne = isTrueOrOne;
  readonly isFalseOrZero = isFalseOrZero;
  readonly formatFloat = formatFloat;
  readonly unformatFloat = unformatFloat;
  readonly isFileEntry = isFileEntry;
  readonly hasRepeatedFilenames = hasRepeatedFilenames;
  readonly sumFileSizes = sumFileSizes;
  readonly isWebServiceError = isWebServiceError;
  readonly addDataNotDownloadedError = addDataNotDownloadedError;

  readonly getCountryName = getCountryName;
  readonly getCountryList = getCountryList;
  readonly getCountryListSorted = getCountryListSorted;
  readonly getCountryKeysList = getCountryKeysList;
  readonly getCountryKeysListForLanguage = getCountryKeysListForLanguage;

  readonly checkRedirect = checkRedirect;
  readonly copyToClipboard = copyToClipboard;

  protected readonly uniqueIds = new Map<string, number>();

  private readonly windows = new CoreBrowserWindows();
  private readonly qrScan = new CoreQRScan();

  constructor() {
    void Platform.instance.ready().then(() => this.overrideWindowOpen());
  }

  /** 1, 2, 3 ... for each name; for ids of elements. */
  getUniqueId(name: string): number {
    const id = (this.uniqueIds.get(name) ?? 0) + 1;
    this.uniqueIds.set(name, id);
    return id;
  }

  /** @deprecated */
  createFakeWSError(message: string, needsTranslate?: boolean): CoreError {
    return CoreWS.instance.createFakeWSError(message, needsTranslate);
  }

  /** @deprecated Pages decide themselves whether they may be left. */
  blockLeaveView(): void {
    return;
  }

  // Files in other apps

  /** Opens a file of the device in another app. */
  async openFile(path: string): Promise<void> {
    await (await files()).openFile(path);
  }

  /** Opens a file of a site while it is being read, without storing it. */
  async openOnlineFile(url: string): Promise<void> {
    await (await files()).openOnlineFile(url);
  }

  /** From the ending of the address, else from the site; empty when neither tells. Never fails. */
  async getMimeTypeFromUrl(url: string): Promise<string> {
    return (await files()).getMimeTypeFromUrl(url);
  }

  // Browser windows

  /** Opens a page in a window over the app; its loads and its end are told as events. Nothing for an empty address. */
  openInApp(url: string, options?: InAppBrowserOptions): InAppBrowserWindow | undefined {
    return this.windows.openInApp(url, options);
  }

  /** Opens a page in the system's browser. */
  openInBrowser(url: string): void {
    this.windows.openInBrowser(url);
  }

  /** Closes the window that `openInApp` opened last. */
  closeInAppBrowser(): void {
    this.windows.closeInAppBrowser();
  }

  /** From now on no link can lead the web view itself away from the app. */
  overrideWindowOpen(): void {
    this.windows.overrideWindowOpen();
  }

  // QR codes

  canScanQR(): boolean {
    return this.qrScan.canScanQR();
  }

  /** Reads a QR code on a page of its own; nothing when the user cancels or the camera fails. */
  async scanQR(title?: string): Promise<string | undefined> {
    const modal = await CoreOverlays.openModal('qrScanner', { title });
    const { data } = await modal.onWillDismiss<string>();
    return data || undefined;
  }

  /** Turns the camera on and waits for a code. */
  startScanQR(): Promise<string> {
    return this.qrScan.startScanQR();
  }

  /** Turns the camera off: with the text that was read, with an error, or because the user cancelled. */
  stopScanQR(data?: unknown, error?: boolean): void {
    this.qrScan.stopScanQR(data, error);
  }
}
