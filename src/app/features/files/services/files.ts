import { Injectable } from '@angular/core';
import { CoreSite } from '@/classes/site';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { CoreReadOptions, ReadingStrategy, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { makeSure } from '@/services/sync/lost-answer';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites, CoreTextUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { canViewPrivateFiles, canViewSiteFiles } from './available';

/** The user's own files, or those of the site. */
export type AddonFilesRoot = 'my' | 'site';

/** A file or a folder. */
export interface AddonFilesEntry extends CoreWSFileRecord {
  filename: string;
  isdir: boolean;
  contextid: number;
  /** Leads into a folder. */
  link: string;
  /** The picture of a folder. */
  imgPath: string;
}

export interface AddonFilesPrivateInfo {
  filecount: number;
  /** In bytes; what lies outside the site doesn't count. */
  filesizewithoutreferences: number;
}

/** The place of a folder on the site. */
interface Folder {
  contextid: number;
  component: string;
  filearea: string;
  itemid: number;
  filepath: string;
  filename: string;
}

interface FileRecord {
  contextid: number;
  component: string | null;
  filearea: string | null;
  itemid: number | null;
  filepath: string | null;
  filename: string;
  isdir: boolean;
  url: string | null;
  timemodified: number;
  filesize?: number;
}

const TOP: Omit<Folder, 'contextid'> = { component: '', filearea: '', itemid: 0, filepath: '', filename: '' };

/** Files that belong to no course: the user's own, and what the site offers to everybody. */
@Injectable({ providedIn: 'root' })
export class AddonFilesProvider {
  /** Under this name the pool keeps downloaded files. */
  static readonly COMPONENT = 'AddonFiles';

  canViewPrivateFiles(site = CoreSites.instance.getCurrentSite()): boolean {
    return canViewPrivateFiles(site);
  }

  canViewSiteFiles(site = CoreSites.instance.getCurrentSite()): boolean {
    return canViewSiteFiles(site);
  }

  /** Into the private files. */
  canUploadFiles(site = CoreSites.instance.getCurrentSite()): boolean {
    return !!site?.canAccessMyFiles() && site.canUploadFiles() && !site.isFeatureDisabled('AddonFilesUpload');
  }

  /** @param link Of a folder; without one the top folder of the root is listed. */
  async getFiles(
    root: AddonFilesRoot,
    link?: string,
    { readingStrategy, siteId }: CoreReadOptions = {},
  ): Promise<AddonFilesEntry[]> {
    const site = await CoreSites.instance.getSite(siteId);
    const { files } = await site.read<{ files: FileRecord[] }>(
      'core_files_get_files',
      link ? { ...readLink(link) } : topOf(root, site),
      {
        updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
        ...getReadingStrategyPreSets(readingStrategy),
      },
    );
    return files.map(({ url, component, filearea, itemid, filepath, ...file }) => ({
      ...file,
      fileurl: url ?? undefined,
      filepath: filepath ?? undefined,
      link: JSON.stringify({
        contextid: file.contextid,
        component: component ?? '',
        filearea: filearea ?? '',
        itemid: itemid ?? 0,
        filepath: filepath ?? '',
        filename: '',
      } satisfies Folder),
      imgPath: 'assets/img/files/folder-64.png',
    }));
  }

  async getPrivateFilesInfo({ readingStrategy, siteId }: CoreReadOptions = {}): Promise<AddonFilesPrivateInfo> {
    const site = await CoreSites.instance.getSite(siteId);
    return site.read<AddonFilesPrivateInfo>(
      'core_user_get_private_files_info',
      { userid: site.getUserId() },
      {
        updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
        ...getReadingStrategyPreSets(readingStrategy),
      },
    );
  }

  /** Adds the files of a draft area to the private ones. */
  async addPrivateFiles(draftId: number, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    const options = { readingStrategy: ReadingStrategy.OnlyNetwork, siteId: site.getId() };
    const before = await ignoreErrors(this.getPrivateFilesInfo(options));
    await makeSure(
      site.write('core_user_add_user_private_files', { draftid: draftId }, { responseExpected: false }),
      async () => !!before && (await this.getPrivateFilesInfo(options)).filecount > before.filecount,
    );
  }
}

export class AddonFiles extends makeSingleton(AddonFilesProvider) {}

function topOf(root: AddonFilesRoot, site: CoreSite): Record<string, string | number> {
  return root === 'my'
    ? {
        ...TOP,
        contextid: -1,
        component: 'user',
        filearea: 'private',
        contextlevel: 'user',
        instanceid: site.getUserId(),
      }
    : { ...TOP, contextid: 0 };
}

/** It comes from the address of a page, which anybody can write. A wrong one leads nowhere: the site checks rights. */
function readLink(link: string): Folder {
  const folder = CoreTextUtils.instance.parseJSON<Partial<Record<keyof Folder, unknown>>>(link, {}) ?? {};
  const text = (name: keyof Folder): string => (typeof folder[name] === 'string' ? folder[name] : '');
  return {
    contextid: Number(folder.contextid) || 0,
    component: text('component'),
    filearea: text('filearea'),
    itemid: Number(folder.itemid) || 0,
    filepath: text('filepath'),
    filename: text('filename'),
  };
}
