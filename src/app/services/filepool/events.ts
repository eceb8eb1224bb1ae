import { CoreEvents } from '@/singletons/events';
import { CoreFilepoolComponentRef } from './database';

/** What happened to a file. "download" says that one has ended, well or not. */
export const CoreFilepoolFileActions = {
  DOWNLOAD: 'download',
  DOWNLOADING: 'downloading',
  DELETED: 'deleted',
  OUTDATED: 'outdated',
} as const;

export type CoreFilepoolFileEventAction = (typeof CoreFilepoolFileActions)[keyof typeof CoreFilepoolFileActions];

/** The data of the event of one file. */
export interface CoreFilepoolFileEvent {
  fileId: string;
  action: CoreFilepoolFileEventAction;
  /** Only with "download". */
  success?: boolean;
}

/** The data of COMPONENT_FILE_ACTION. */
export interface CoreFilepoolComponentFileEvent extends CoreFilepoolFileEvent, CoreFilepoolComponentRef {
  siteId: string;
}

type Links = readonly CoreFilepoolComponentRef[];

/** The name of the event that tells what happens to one file. */
export function getFileEventName(siteId: string, fileId: string): string {
  return `CoreFilepoolFile:${siteId}:${fileId}`;
}

function notify(siteId: string, event: CoreFilepoolFileEvent, links: Links): void {
  CoreEvents.trigger(getFileEventName(siteId, event.fileId), event);
  notifyFileActionToComponents(siteId, event, links);
}

export function notifyFileActionToComponents(siteId: string, event: CoreFilepoolFileEvent, links: Links): void {
  for (const { component, componentId } of links) {
    CoreEvents.trigger(CoreEvents.COMPONENT_FILE_ACTION, { component, componentId, ...event }, siteId);
  }
}

export function notifyFileDownloading(siteId: string, fileId: string, links: Links): void {
  notify(siteId, { fileId, action: 'downloading' }, links);
}

export function notifyFileDownloaded(siteId: string, fileId: string, links: Links): void {
  notify(siteId, { fileId, action: 'download', success: true }, links);
}

export function notifyFileDownloadError(siteId: string, fileId: string, links: Links): void {
  notify(siteId, { fileId, action: 'download', success: false }, links);
}

export function notifyFileDeleted(siteId: string, fileId: string, links: Links): void {
  notify(siteId, { fileId, action: 'deleted' }, links);
}

export function notifyFileOutdated(siteId: string, fileId: string, links: Links): void {
  notify(siteId, { fileId, action: 'outdated' }, links);
}

/** Whether the file is on the device, or gone from it, since just now. */
export function isFileEventDownloadedOrDeleted(data: CoreFilepoolFileEvent): boolean {
  return (data.action === 'download' && !!data.success) || data.action === 'deleted';
}
