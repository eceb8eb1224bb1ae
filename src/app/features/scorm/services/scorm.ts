import { Injectable } from '@angular/core';
import { CoreActivityRecords } from '@/core/courses/services/activity-records';
import { CoreCourseModulePrefetch } from '@/core/courses/services/module-prefetch-delegate';
import { CoreContentHost } from '@/services/content-host';
import { CoreFilepool } from '@/services/filepool';
import { CoreReadOptions, ReadingStrategy, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import type { CoreFileSizeSum } from '@/services/utils/dom';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import {
  AddonModScormTrack,
  AddonModScormUserData,
  GO_OFFLINE_EVENT,
  LAUNCH_NEXT_SCO_EVENT,
  LAUNCH_PREV_SCO_EVENT,
  MODE_BROWSE,
  MODE_NORMAL,
  MODE_REVIEW,
  UPDATE_TOC_EVENT,
} from '../run-time/contract';
import type { AddonModScormAccess, AddonModScormAttemptCount, AddonModScormRecord, AddonModScormSco } from './records';
import { AddonModScormOffline } from './scorm-offline';
import {
  AddonModScormTocEntry,
  AddonModScormTocNode,
  applyTracks,
  flattenToc,
  isIncomplete,
  makeFreshData,
  makeToc,
} from './toc';

interface ModuleOptions extends CoreReadOptions {
  cmId: number;
}

interface AttemptOptions extends ModuleOptions {
  /** Nothing is asked of the site that it has answered before. */
  offline?: boolean;
}

/** The only version that the app plays. */
const VERSION = 'SCORM_1.2';

/** SCORM packages: what the site says about them, with what it doesn't know yet. */
@Injectable({ providedIn: 'root' })
export class AddonModScormProvider {
  static readonly COMPONENT = 'mod_scorm';

  static readonly MODENORMAL = MODE_NORMAL;
  static readonly MODEBROWSE = MODE_BROWSE;
  static readonly MODEREVIEW = MODE_REVIEW;

  static readonly UPDATE_TOC_EVENT = UPDATE_TOC_EVENT;
  static readonly LAUNCH_NEXT_SCO_EVENT = LAUNCH_NEXT_SCO_EVENT;
  static readonly LAUNCH_PREV_SCO_EVENT = LAUNCH_PREV_SCO_EVENT;
  static readonly GO_OFFLINE_EVENT = GO_OFFLINE_EVENT;

  private readonly scorms = new CoreActivityRecords<AddonModScormRecord>(
    'mod_scorm_get_scorms_by_courses',
    ({ scorms, warnings = [] }: { scorms: AddonModScormRecord[]; warnings?: ScormWarning[] }) =>
      scorms.map((scorm) => ({
        ...scorm,
        warningMessage: warnings.find(({ item, itemid }) => item === 'scorm' && itemid === scorm.id)?.message,
      })),
  );

  // The package

  getScorm(courseId: number, cmId: number, options?: CoreReadOptions): Promise<AddonModScormRecord> {
    return this.scorms.get(courseId, cmId, options);
  }

  /** Why the app can't play a package, as the key of a text; nothing when it can. */
  whyUnplayable(scorm: AddonModScormRecord): string | undefined {
    if (scorm.warningMessage) {
      return undefined;
    }
    if (scorm.version !== VERSION) {
      return 'addon.mod_scorm.errorinvalidversion';
    }
    if (scorm.protectpackagedownloads) {
      return 'addon.mod_scorm.errornotdownloadable';
    }
    if (!/\.zip$/i.test(addressOf(scorm).split('?')[0])) {
      return 'addon.mod_scorm.errorpackagefile';
    }
    if (!CoreSites.instance.getCurrentSite()?.canDownloadFiles()) {
      return 'core.cannotdownloadfiles';
    }
    return CoreContentHost.instance.isAvailable() ? undefined : 'core.contentneedsbrowser';
  }

  /** The archive. Another content has another address, so an old copy is never taken for it. */
  getPackageFile(scorm: AddonModScormRecord): CoreWSFileRecord {
    const { sha1hash, packagesize } = scorm;
    const address = addressOf(scorm);
    const fileurl = sha1hash ? `${address}${address.includes('?') ? '&' : '?'}hash=${sha1hash}` : address;
    return { fileurl, filesize: packagesize };
  }

  /** The address of the stored archive; it is fetched when it is missing. Where that fails, an older one will do. */
  async getStoredPackage(scorm: AddonModScormRecord, siteId: string): Promise<string> {
    const { fileurl = '' } = this.getPackageFile(scorm);
    const owner = [AddonModScormProvider.COMPONENT, scorm.coursemodule] as const;
    const files = await CoreFilepool.instance.getFilesByComponent(siteId, ...owner);
    const older = files.filter(({ url }) => /[?&]hash=/.test(url) && !url.includes(`hash=${scorm.sha1hash}`));
    try {
      const stored = await CoreFilepool.instance.downloadUrl(siteId, fileurl, true, ...owner);
      older.forEach(({ fileId }) => void ignoreErrors(CoreFilepool.instance.removeFileById(siteId, fileId)));
      return stored;
    } catch (error) {
      if (!older.length) {
        throw error;
      }
      return CoreFilepool.instance.getInternalUrlById(siteId, older[0].fileId);
    }
  }

  async isDownloadable(courseId: number, cmId: number): Promise<boolean> {
    const scorm = await ignoreErrors(this.getScorm(courseId, cmId));
    // Unknown means that nobody can ask now; then a copy may be there.
    return !scorm || (!scorm.warningMessage && !this.whyUnplayable(scorm));
  }

  async getDownloadSize(courseId: number, cmId: number): Promise<CoreFileSizeSum> {
    const { packagesize } = await this.getScorm(courseId, cmId);
    return { size: packagesize ?? 0, total: !!packagesize };
  }

  /** Reads what the screens need without a network. Gives the files to fetch. */
  async prepareDownload(courseId: number, cmId: number, options: CoreReadOptions): Promise<CoreWSFileRecord[]> {
    const scorm = await this.getScorm(courseId, cmId, options);
    const own = { ...options, cmId };
    const [{ last }] = await Promise.all([
      this.getAttemptCount(scorm.id, own),
      this.getScoes(scorm.id, own),
      this.getAccessInformation(scorm.id, own),
      CoreContentHost.instance.install(),
    ]);
    const attempts = Array.from({ length: Math.max(1, last) }, (_, index) => index + 1);
    await Promise.all(attempts.map((attempt) => this.readUserData(scorm.id, attempt, own)));
    return [...(this.whyUnplayable(scorm) ? [] : [this.getPackageFile(scorm)]), ...(scorm.introfiles ?? [])];
  }

  // What the site knows

  async getScoes(scormId: number, options: ModuleOptions): Promise<AddonModScormSco[]> {
    const { scoes } = await this.read<{ scoes: AddonModScormSco[] }>('mod_scorm_get_scorm_scoes', scormId, options);
    return scoes;
  }

  getAccessInformation(scormId: number, options: ModuleOptions): Promise<AddonModScormAccess> {
    return this.read('mod_scorm_get_scorm_access_information', scormId, options);
  }

  async getAttemptCount(scormId: number, options: ModuleOptions): Promise<AddonModScormAttemptCount> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const [{ attemptscount: online }, offline] = await Promise.all([
      this.read<{ attemptscount: number }>('mod_scorm_get_scorm_attempt_count', scormId, options, {
        userid: site.getUserId(),
      }),
      AddonModScormOffline.instance.getAttempts(scormId, options.siteId),
    ]);
    return { online, offline, last: Math.max(online, ...offline) };
  }

  /** What the learner has stored in an attempt, also what the site doesn't have yet. */
  async getScormUserData(scormId: number, attempt: number, options: AttemptOptions): Promise<AddonModScormUserData> {
    const data = { ...(await this.getKnownData(scormId, attempt, options)) };
    for (const { data: save } of await AddonModScormOffline.instance.list('save', scormId, options.siteId)) {
      if (save.attempt === attempt) {
        data[save.scoId] = applyTracks(data[save.scoId], save.tracks);
      }
    }
    return data;
  }

  /** The same as the site has it. */
  async readUserData(scormId: number, attempt: number, options: ModuleOptions): Promise<AddonModScormUserData> {
    const { data } = await this.read<{ data: ScoDataReply[] }>('mod_scorm_get_scorm_user_data', scormId, options, {
      attempt,
    });
    return Object.fromEntries(
      data.map(({ scoid, userdata, defaultdata }) => [
        scoid,
        { userdata: toRecord(userdata), defaultdata: toRecord(defaultdata) },
      ]),
    );
  }

  async isAttemptIncomplete(scormId: number, attempt: number, options: AttemptOptions): Promise<boolean> {
    return isIncomplete(...(await this.getPlayed(scormId, attempt, options)));
  }

  // The table of contents

  /** Whether the player offers it. */
  displayTocInPlayer({ hidetoc }: AddonModScormRecord): boolean {
    return hidetoc !== 3;
  }

  async getOrganizationToc(
    scormId: number,
    attempt: number,
    { organization, ...options }: AttemptOptions & { organization?: string },
  ): Promise<AddonModScormTocNode[]> {
    return makeToc(...(await this.getPlayed(scormId, attempt, options)), organization);
  }

  readonly formatTocToArray = flattenToc;

  /** Where the page of a SCO lies: inside the package, or on another host. */
  getScoSrc({ launch, parameters }: Pick<AddonModScormTocEntry, 'launch' | 'parameters'>): string {
    const isOutside = /^https?:\/\//i.test(launch);
    const [, path, rest] = /^([^?#]*)(.*)$/.exec(launch) ?? [];
    // Below the page around it, whatever the package says.
    const inside = path.split('/').filter((name) => name && !/^\.+$/.test(name));
    const address = isOutside ? launch : inside.map((name) => encodeURIComponent(decode(name))).join('/') + rest;
    if (!parameters || parameters.startsWith('#')) {
      return address + parameters;
    }
    return `${address}${address.includes('?') ? '&' : '?'}${parameters.replace(/^[?&]+/, '')}`;
  }

  // What the learner does

  /**
   * Stores values: on the device, and unless it is offline then on the site. When this fails the device has them all
   * the same, and they are sent later.
   */
  async saveTracks(
    scoId: number,
    attempt: number,
    tracks: AddonModScormTrack[],
    scorm: AddonModScormRecord,
    offline: boolean,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<void> {
    await AddonModScormOffline.instance.saveTracks({ scorm, attempt, siteId }, scoId, tracks);
    if (!offline) {
      const { AddonModScormSync } = await import('./scorm-sync');
      await AddonModScormSync.instance.sendSaves(scorm.id, siteId);
    }
  }

  async logLaunchSco(scormId: number, scoId: number, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    await site.write('mod_scorm_launch_sco', { scormid: scormId, scoid: scoId }, { changesNothing: true });
  }

  /** Whether a current copy of the package is on the device. */
  async getDownloadStatus(scorm: AddonModScormRecord): Promise<string> {
    const module = { id: scorm.coursemodule, modname: 'scorm', name: scorm.name };
    const { status } = await CoreCourseModulePrefetch.instance.getModuleDownloadState(module as never, scorm.course);
    return status;
  }

  private getPlayed(
    scormId: number,
    attempt: number,
    options: AttemptOptions,
  ): Promise<[AddonModScormSco[], AddonModScormUserData]> {
    return Promise.all([this.getScoes(scormId, options), this.getScormUserData(scormId, attempt, options)]);
  }

  /** What the site has said about an attempt. It can't know one that began on the device. */
  private async getKnownData(
    scormId: number,
    attempt: number,
    { offline, ...options }: AttemptOptions,
  ): Promise<AddonModScormUserData> {
    const isAlone = offline || !CoreApp.instance.isOnline();
    const strategy = isAlone ? ReadingStrategy.PreferCache : options.readingStrategy;
    const read = (number: number) => this.readUserData(scormId, number, { ...options, readingStrategy: strategy });
    if (!isAlone) {
      return read(attempt);
    }
    const own = await ignoreErrors(read(attempt));
    for (let earlier = attempt - 1; !own && earlier > 0; earlier--) {
      const data = await ignoreErrors(read(earlier));
      if (data) {
        return makeFreshData(data);
      }
    }
    return own ?? read(attempt);
  }

  private async read<Reply>(
    method: string,
    scormId: number,
    { cmId, siteId, readingStrategy }: ModuleOptions,
    more: Record<string, number> = {},
  ): Promise<Reply> {
    const site = await CoreSites.instance.getSite(siteId);
    return site.read<Reply>(
      method,
      { scormid: scormId, ...more },
      {
        component: AddonModScormProvider.COMPONENT,
        componentId: cmId,
        ...getReadingStrategyPreSets(readingStrategy),
      },
    );
  }
}

export class AddonModScorm extends makeSingleton(AddonModScormProvider) {}

interface ScormWarning {
  item?: string;
  itemid?: number;
  message: string;
}

interface ScoDataReply {
  scoid: number;
  userdata: { element: string; value: string }[];
  defaultdata: { element: string; value: string }[];
}

/** Of the archive. Some sites give it only as the reference, which elsewhere is no more than the name of a file. */
function addressOf({ packageurl, reference = '' }: AddonModScormRecord): string {
  return packageurl || (/^https?:\/\//i.test(reference) ? reference : '');
}

function toRecord(elements: readonly { element: string; value: string }[]): Record<string, string> {
  return Object.fromEntries(elements.map(({ element, value }) => [element, value]));
}

/** Packages write names as in addresses, or plainly. */
function decode(name: string): string {
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}
