import type { CoreWSFileRecord } from '@/classes/ws-file';
import { introFilesOf } from '@/core/courses/services/activity-records';
import { CoreFilepool } from '@/services/filepool';
import { CoreGroups } from '@/services/groups';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { onlyLeadsOn } from '../judge/copy';
import { AddonModLesson } from './lesson';
import type { AddonModLessonPageData } from './lesson-records';

/**
 * Only lessons that can be played without a network are of any use there. One with a password has to be opened first:
 * who downloads a whole course doesn't want to be asked in the middle of it.
 */
export async function isDownloadable(courseId: number, cmId: number): Promise<boolean> {
  const lesson = await AddonModLesson.instance.getLesson(courseId, cmId);
  return !!(await AddonModLesson.instance.openLesson(lesson))?.allowofflineattempts;
}

/** Reads all pages with their answers and jumps: without a network the app plays and judges by itself. */
export async function downloadLesson(
  cmId: number,
  courseId: number,
  options: Required<CoreReadOptions>,
): Promise<CoreWSFileRecord[]> {
  const lessons = AddonModLesson.instance;
  const found = await lessons.getLesson(courseId, cmId, options);
  const lesson = (await lessons.openLesson(found, options)) ?? found;
  const access = await lessons.getAccessInformation(lesson, options);
  const [pages] = await Promise.all([
    lessons.getPages(lesson, options),
    lessons.getPossibleJumps(lesson, options),
    lessons.getProgress(lesson, access.attemptscount, options),
    lessons.getStartTime(lesson, options),
    access.canviewreports && lessons.getOverview(lesson, 0, options),
    access.canviewreports && ignoreErrors(CoreGroups.instance.getActivityGroupInfo(cmId, options)),
  ]);
  const contents = await Promise.all(
    pages.filter((page) => !onlyLeadsOn(page)).map(({ id }) => lessons.getPageData(lesson, id, options)),
  );
  return [...introFilesOf(lesson), ...(lesson.mediafiles ?? []), ...contents.flatMap(filesOf)];
}

function filesOf({ pagecontent = '', answers }: AddonModLessonPageData): CoreWSFileRecord[] {
  const texts = [pagecontent, ...answers.flatMap(({ answer = '', response = '' }) => [answer, response])];
  return CoreFilepool.instance.extractDownloadableFilesFromHtmlAsFakeFileObjects(texts.join(''));
}
