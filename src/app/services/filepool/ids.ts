import { Md5 } from 'ts-md5';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { removeSpecialCharactersForFiles } from '@/services/utils/text/format';
import { safeDecodeURIComponent } from '@/services/utils/text/uri';
import { CoreMimetypeUtils, CorePluginFile, CoreUrlUtils } from '@/singletons/companions';
import { decodeHTML } from '@/singletons/escape';
import { CoreFilepoolComponentRef } from './database';

// Parameters that don't change which file an address names. Stored ids are made from what is left: never change these.
const urlAttributes = [
  /[?&]token=[A-Za-z0-9]*/,
  /[?&]forcedownload=[01]/,
  /[?&]preview=[A-Za-z0-9]+/,
  /[?&]offline=[01]/g,
];

/** The web-service form of an address that carries the user's access key in its path. */
export function withoutAccessKey(url: string): string {
  return url.replace(/\/tokenpluginfile\.php\/[^/]+\//, '/webservice/pluginfile.php/');
}

/** The address of a site file without what belongs to the user: fit to be stored, and made whole again before its use. */
export function storableUrl(url: string): string {
  const serviceUrl = withoutAccessKey(url);
  return isServiceFileUrl(serviceUrl) ? withoutParams(serviceUrl, ['token', 'offline', 'preview']) : url;
}

/** The address of the file itself, not of a small picture of it. */
export function withoutPreview(url: string): string {
  return isServiceFileUrl(withoutAccessKey(url)) ? withoutParams(url, ['preview']) : url;
}

function withoutParams(url: string, names: string[]): string {
  const [, address, query, fragment = ''] = /^([^?#]*)\??([^#]*)(#[\s\S]*)?$/.exec(url) ?? ['', url, ''];
  const rest = query.split('&').filter((param) => param && !names.includes(param.split('=', 1)[0]));
  return address + (rest.length ? `?${rest.join('&')}` : '') + fragment;
}

function isServiceFileUrl(url: string): boolean {
  return url.includes('/webservice/pluginfile');
}

function removeAttributes(url: string): string {
  return isServiceFileUrl(url) ? urlAttributes.reduce((rest, attribute) => rest.replace(attribute, ''), url) : url;
}

/** Screens ask about the same files again and again. */
const knownIds = new Map<string, string>();
const MOST_KNOWN_IDS = 5000;

/** The same for every token, access key and revision in the address. The extension is no part of it. */
export function getFileIdByUrl(fileUrl: string): string {
  const urlWithoutRevision = removeRevisionFromUrl(withoutAccessKey(fileUrl));
  let id = knownIds.get(urlWithoutRevision);
  if (id === undefined) {
    const url = removeAttributes(decodeHTML(safeDecodeURIComponent(urlWithoutRevision)));
    id = addHashToFilename(url, guessFilenameFromUrl(url));
    if (knownIds.size >= MOST_KNOWN_IDS) {
      knownIds.clear();
    }
    // As long as the types of files aren't loaded, an id would keep its extension: such a one must not last.
    if (CoreMimetypeUtils.instance.getMimeType('txt')) {
      knownIds.set(urlWithoutRevision, id);
    }
  }
  return id;
}

export function guessFilenameFromUrl(fileUrl: string): string {
  const urls = CoreUrlUtils.instance;
  const last = urls.getLastFileWithoutParams(fileUrl);
  let filename = last;

  if (isServiceFileUrl(fileUrl)) {
    const path = urls.extractUrlParams(fileUrl)['file'];
    filename = path ? path.slice(path.lastIndexOf('/') + 1) : last;
  } else if (urls.isGravatarUrl(fileUrl)) {
    filename = `gravatar_${last}`;
  } else if (urls.isThemeImageUrl(fileUrl)) {
    filename = `default_${/\/core\/([^/]*)\//.exec(fileUrl)?.[1] ?? ''}_${last}`;
  }

  const [name, ...anchors] = filename.split('#');
  return removeSpecialCharactersForFiles([CoreMimetypeUtils.instance.removeExtension(name), ...anchors].join('_'));
}

export function addHashToFilename(url: string, filename: string): string {
  // A file that was downloaded here and uploaded again carries the ending already.
  const ending = filename.match(/_[a-f0-9]{32}/g)?.pop();
  return ending && ending === `_${hashOfUrl(url.replace(ending, ''))}` ? filename : `${filename}_${hashOfUrl(url)}`;
}

function hashOfUrl(url: string): string {
  return Md5.hashStr(`url:${url}`);
}

/** Context, component and file area of a site file, and what its component puts behind them. */
export function getPluginFileArgs(url: string): string[] | undefined {
  if (!CoreUrlUtils.instance.isPluginFileUrl(url)) {
    return undefined;
  }
  const args = url.slice(url.indexOf('/pluginfile.php') + '/pluginfile.php/'.length).split('/');
  return args.length < 3 ? undefined : args;
}

/** The place of a site file: all files of a folder have the same. Nothing for files from elsewhere. */
export function getFileArea(url: string): string | undefined {
  return getPluginFileArgs(withoutAccessKey(url))?.slice(0, 3).join('/');
}

export function removeRevisionFromUrl(url: string): string {
  const args = getPluginFileArgs(url);
  return args ? CorePluginFile.instance.removeRevisionFromUrl(url, args) : url;
}

/** 0 when there is none. */
export function getRevisionFromUrl(fileUrl: string): number {
  const url = withoutAccessKey(fileUrl);
  const args = getPluginFileArgs(url);
  const pattern = args && CorePluginFile.instance.getComponentRevisionRegExp(args);
  // A global pattern gives whole matches only, so its first group is read with a copy.
  const revision = pattern && new RegExp(pattern.source, pattern.flags.replace(/[gy]/g, '')).exec(url)?.[1];
  return parseInt(revision ?? '', 10) || 0;
}

export function getRevisionFromFileList(files: readonly CoreWSFileRecord[]): number {
  return files.reduce((revision, { fileurl }) => Math.max(revision, fileurl ? getRevisionFromUrl(fileurl) : 0), 0);
}

export function getTimemodifiedFromFileList(files: readonly CoreWSFileRecord[]): number {
  return files.reduce((latest, { timemodified }) => Math.max(latest, timemodified ?? 0), 0);
}

/** The folder that holds the files of a package named by this address. */
export function getPackageDirNameByUrl(url: string): string {
  return packageDirName(withoutAccessKey(url));
}

/** As folders were named when the access key counted. */
export function getOldPackageDirNameByUrl(url: string): string {
  return packageDirName(url);
}

function packageDirName(url: string): string {
  const fileUrl = removeAttributes(removeRevisionFromUrl(url));
  const extension = isServiceFileUrl(fileUrl) ? CoreMimetypeUtils.instance.guessExtensionFromUrl(fileUrl) : undefined;
  return hashOfUrl(fileUrl) + (extension && extension !== 'php' ? `.${extension}` : '');
}

/** Numbers as numbers, other texts as they are, and -1 for no id. */
export function fixComponentId(componentId?: number | string | null): number | string {
  if (typeof componentId === 'number') {
    return componentId;
  }
  if (componentId === undefined || componentId === null) {
    return -1;
  }
  const id = parseInt(componentId, 10);
  return Number.isNaN(id) ? componentId : id;
}

export function createComponentLink(
  component?: string | null,
  componentId?: number | string | null,
): CoreFilepoolComponentRef | undefined {
  return component === undefined || component === null
    ? undefined
    : { component, componentId: fixComponentId(componentId) };
}

export function createComponentLinks(
  component?: string | null,
  componentId?: number | string | null,
): CoreFilepoolComponentRef[] {
  const link = createComponentLink(component, componentId);
  return link ? [link] : [];
}

export function getPackageId(component: string, componentId?: number | string | null): string {
  return Md5.hashStr(`${component}#${fixComponentId(componentId)}`);
}

/** Names a download: the same address into the same place. */
export function getFileDownloadId(fileUrl: string, filePath: string): string {
  return Md5.hashStr(`${fileUrl}###${filePath}`);
}
