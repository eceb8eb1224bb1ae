import type { AppDbSchema } from '@/services/app';
import { SiteDbSchema, registerSiteSchema } from '@/services/sites/schemas';

export const QUEUE_TABLE_NAME = 'filepool_files_queue';
export const FILES_TABLE_NAME = 'filepool_files';
export const LINKS_TABLE_NAME = 'filepool_files_links';
export const PACKAGES_TABLE_NAME = 'filepool_packages';

/** The files that wait for their download, of all sites. */
export const APP_SCHEMA: AppDbSchema = {
  name: 'CoreFilepoolProvider',
  version: 1,
  tables: [
    {
      name: QUEUE_TABLE_NAME,
      columns: [
        { name: 'siteId', type: 'TEXT' },
        { name: 'fileId', type: 'TEXT' },
        { name: 'added', type: 'INTEGER' },
        { name: 'priority', type: 'INTEGER' },
        { name: 'url', type: 'TEXT' },
        { name: 'revision', type: 'INTEGER' },
        { name: 'timemodified', type: 'INTEGER' },
        { name: 'isexternalfile', type: 'INTEGER' },
        { name: 'repositorytype', type: 'TEXT' },
        { name: 'path', type: 'TEXT' },
        { name: 'links', type: 'TEXT' },
      ],
      primaryKeys: ['siteId', 'fileId'],
    },
  ],
};

/** The stored files of a site, who uses them, and the states of its packages. */
export const SITE_SCHEMA: SiteDbSchema = {
  name: 'CoreFilepoolProvider',
  version: 1,
  tables: [
    {
      name: FILES_TABLE_NAME,
      columns: [
        { name: 'fileId', type: 'TEXT', primaryKey: true },
        { name: 'url', type: 'TEXT', notNull: true },
        { name: 'revision', type: 'INTEGER' },
        { name: 'timemodified', type: 'INTEGER' },
        { name: 'stale', type: 'INTEGER' },
        { name: 'downloadTime', type: 'INTEGER' },
        { name: 'isexternalfile', type: 'INTEGER' },
        { name: 'repositorytype', type: 'TEXT' },
        { name: 'path', type: 'TEXT' },
        { name: 'extension', type: 'TEXT' },
      ],
    },
    {
      name: LINKS_TABLE_NAME,
      columns: [
        { name: 'fileId', type: 'TEXT' },
        { name: 'component', type: 'TEXT' },
        { name: 'componentId', type: 'TEXT' },
      ],
      primaryKeys: ['fileId', 'component', 'componentId'],
    },
    {
      name: PACKAGES_TABLE_NAME,
      columns: [
        { name: 'id', type: 'TEXT', primaryKey: true },
        { name: 'component', type: 'TEXT' },
        { name: 'componentId', type: 'TEXT' },
        { name: 'status', type: 'TEXT' },
        { name: 'previous', type: 'TEXT' },
        { name: 'updated', type: 'INTEGER' },
        { name: 'downloadTime', type: 'INTEGER' },
        { name: 'previousDownloadTime', type: 'INTEGER' },
        { name: 'extra', type: 'TEXT' },
      ],
    },
  ],
};

/** Call it at start, before any site database is opened. */
export function initCoreFilepoolDB(): void {
  registerSiteSchema(SITE_SCHEMA);
}

/** Who uses a file or a package: a component of the platform and an id within it; -1 stands for no id. */
export interface CoreFilepoolComponentRef {
  component: string;
  componentId: string | number;
}

/** What the site tells about a file in a repository of somebody else. */
export interface CoreFilepoolFileOptions {
  isexternalfile?: boolean | number | null;
  repositorytype?: string | null;
}

// Flags are 1 and 0. An unknown revision or time is 0 or null.

export interface CoreFilepoolFileRecord {
  fileId: string;
  /** Without the user's token. */
  url: string;
  revision?: number | null;
  /** In seconds. */
  timemodified?: number | null;
  /** The copy must be fetched again when it is asked for next. */
  stale?: number | null;
  /** In milliseconds. */
  downloadTime?: number | null;
  isexternalfile?: number | null;
  repositorytype?: string | null;
  /** Where the file lies, relative to the file area. */
  path?: string | null;
  /** Empty for a file that was stored at a place of the caller's choice. */
  extension?: string | null;
}

export interface CoreFilepoolQueueRecord {
  siteId: string;
  fileId: string;
  /** In milliseconds. */
  added: number;
  /** Higher ones come first. */
  priority: number;
  /** Without the user's token: it may have changed when the file's turn comes. */
  url: string;
  revision?: number | null;
  timemodified?: number | null;
  isexternalfile?: number | null;
  repositorytype?: string | null;
  /** Null for the site's pool folder. */
  path?: string | null;
  /** Who gets linked to the file, in JSON. */
  links?: string | null;
}

export interface CoreFilepoolQueueEntry extends CoreFilepoolQueueRecord {
  linksUnserialized: CoreFilepoolComponentRef[];
}

export interface CoreFilepoolLinkRecord extends CoreFilepoolComponentRef {
  fileId: string;
}

export interface CoreFilepoolPackageRecord {
  id: string;
  component: string;
  componentId: string | number;
  status: string | null;
  previous?: string | null;
  /** In milliseconds. */
  updated?: number | null;
  /** In seconds, like the one before it. */
  downloadTime?: number | null;
  previousDownloadTime?: number | null;
  /** What the package's owner keeps with it. */
  extra?: string | null;
}
