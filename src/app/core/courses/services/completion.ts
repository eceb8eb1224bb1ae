import type { CoreSite } from '@/classes/site';
import { CoreStatusAnswer, checkStatus, isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { CoreOutbox } from '@/services/sync/outbox';
import { CoreCourseProvider } from './course';
import type { CoreCourseModuleCompletionRecord, CoreCourseModuleRecord } from './records';

/** A module that the user marked as done by hand, or not done any more. */
export interface CoreCourseCompletionChange {
  completed: boolean;
}

/** What a completion button tells after a change. */
export interface CoreCourseCompletionChangedData {
  cmId: number;
  completion: CoreCourseModuleCompletionRecord;
}

/** By course; the key of a change is the number of its module. */
export const COMPLETION_OUTBOX = new CoreOutbox<CoreCourseCompletionChange>('CoreCourseCompletion');

/** Marks a module as done, or takes the mark back. Without a network it is kept and sent later. */
export async function changeCompletion(
  cmId: number,
  courseId: number,
  completion: CoreCourseModuleCompletionRecord,
): Promise<CoreCourseModuleCompletionRecord> {
  const site = await CoreSites.instance.getSite();
  const siteId = site.getId();
  const completed = completion.state === CoreCourseProvider.COMPLETION_INCOMPLETE;
  const changed = {
    ...completion,
    state: completed ? CoreCourseProvider.COMPLETION_COMPLETE : CoreCourseProvider.COMPLETION_INCOMPLETE,
  };

  const waiting = await COMPLETION_OUTBOX.get(courseId, cmId, siteId);
  if (CoreApp.instance.isOnline()) {
    try {
      await sendCompletion(site, cmId, completed);
      if (waiting) {
        await COMPLETION_OUTBOX.remove(waiting, siteId);
      }
      return { ...changed, offline: false };
    } catch (error) {
      if (isWebServiceError(error)) {
        throw error;
      }
    }
  }

  // Also back to what the site knows: it may have got a mark whose answer was lost.
  const about = { courseId, cmId, written: [], isWhole: true };
  await COMPLETION_OUTBOX.put({ item: courseId, key: cmId, data: { completed }, about }, siteId);
  return { ...changed, offline: true };
}

/** Fails with the site's reason when it refuses. */
export async function sendCompletion(site: CoreSite, cmid: number, completed: boolean): Promise<void> {
  const answer = await site.write<CoreStatusAnswer>('core_completion_update_activity_completion_status_manually', {
    cmid,
    completed,
  });
  checkStatus(answer);
}

/** Puts what waits to be sent over what the site says. */
export async function addUnsentCompletion(
  modules: readonly CoreCourseModuleRecord[],
  courseId: number,
  siteId?: string,
): Promise<void> {
  const waiting = await COMPLETION_OUTBOX.list(courseId, siteId);
  for (const { key, data } of waiting) {
    const completion = modules.find(({ id }) => id === Number(key))?.completiondata;
    if (completion) {
      completion.offline = true;
      completion.state = data.completed
        ? CoreCourseProvider.COMPLETION_COMPLETE
        : CoreCourseProvider.COMPLETION_INCOMPLETE;
    }
  }
}
