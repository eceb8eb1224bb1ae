import type { CoreSite } from '@/classes/site';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreStatusAnswer, checkStatus, isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreApp, CoreSites, CoreSync } from '@/singletons/companions';
import { CoreOutbox } from '@/services/sync/outbox';
import { CoreCourse, CoreCourseProvider } from './course';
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

/** Milliseconds: people tick one box after the other, and a course is long to read. */
const REREAD_DELAY = 2000;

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

  const block = [COMPLETION_OUTBOX.name, courseId, String(cmId), siteId] as const;
  CoreSync.instance.blockOperation(...block);
  try {
    const offline = !CoreApp.instance.isOnline() || !(await sendNow(site, courseId, cmId, completed));
    if (offline) {
      // Also back to what the site knows: it may have got a mark whose answer was lost.
      const about = { courseId, cmId, written: [], isWhole: true };
      await COMPLETION_OUTBOX.put({ item: courseId, key: cmId, data: { completed }, about }, siteId);
    }
    return { ...changed, offline };
  } finally {
    CoreSync.instance.unblockOperation(...block);
  }
}

/** Gives whether the site could be reached. */
async function sendNow(site: CoreSite, courseId: number, cmId: number, completed: boolean): Promise<boolean> {
  const siteId = site.getId();
  // A former mark that is just being sent would take the place of this one.
  await CoreSync.instance.waitForSync(COMPLETION_OUTBOX.name, courseId, siteId);
  const waiting = await COMPLETION_OUTBOX.get(courseId, cmId, siteId);
  try {
    await sendCompletion(site, cmId, completed);
  } catch (error) {
    if (isWebServiceError(error)) {
      throw error;
    }
    return false;
  }
  if (waiting) {
    await COMPLETION_OUTBOX.remove(waiting, siteId);
  }
  keepMarks(courseId, siteId);
  return true;
}

const rereads = new Map<string, ReturnType<typeof setTimeout>>();

/** The site has new marks: the device reads them again, or the course would lack them as soon as the network is gone. */
export function keepMarks(courseId: number, siteId: string): void {
  const key = `${siteId} ${courseId}`;
  const read = async (): Promise<unknown> => CoreCourse.instance.getSections(courseId, { siteId });
  clearTimeout(rereads.get(key));
  rereads.set(
    key,
    setTimeout(() => {
      rereads.delete(key);
      void ignoreErrors(read());
    }, REREAD_DELAY),
  );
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
