import type { CoreWSFileRecord } from '@/classes/ws-file';
import { introFilesOf } from '@/core/courses/services/activity-records';
import type { CoreCourseModuleRecord } from '@/core/courses/services/records';
import { CoreUser } from '@/features/user';
import { CoreFilepool } from '@/services/filepool';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { isFileEntry } from '@/services/utils/utils/files';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { AddonModWorkshop, AddonModWorkshopProvider } from './workshop';
import type {
  AddonModWorkshopAssessment,
  AddonModWorkshopSubmission,
  AddonModWorkshopWorkshop,
} from './workshop-records';
import { AddonModWorkshopIndexView, isEvaluated, prepareToWrite, readIndexView } from './workshop-views';

/** Submissions that are read at the same time: a site must not take a download for an attack. */
const AT_ONCE = 10;

type Options = Required<CoreReadOptions>;

/** Reads what all screens of a workshop need, also to write without a network. Gives the files that belong to it. */
export async function downloadWorkshop(
  module: CoreCourseModuleRecord,
  courseId: number,
  options: Options,
): Promise<CoreWSFileRecord[]> {
  const view = await readIndexView(module, courseId, { group: 0, page: 0 }, options);
  const { activity: workshop, submission, publishedSubmissions, assessments } = view;
  await prepareToWrite(view, options);

  const shown = [submission, ...publishedSubmissions, ...assessments.map((one) => one.submission)];
  const ids = new Set([...shown.map((one) => one?.id ?? 0), ...(await readReport(view, options))]);
  ids.delete(0);
  const waiting = [...ids];
  const isEdited = !!view.report && isEvaluated(workshop);
  const found: Found[] = [];
  while (waiting.length) {
    const read = waiting.splice(0, AT_ONCE).map((id) => readWithAssessments(workshop, id, isEdited, options));
    found.push(...(await Promise.all(read)));
  }
  // What the user has to judge isn't among those that others may know.
  const known = new Set(found.flatMap((one) => one.assessments.map(({ id }) => id)));
  const own = await readForms(
    workshop,
    assessments.filter(({ id }) => !known.has(id)),
    false,
    options,
  );

  const { instructauthors, instructreviewers, conclusion } = workshop;
  const texts = [instructauthors, instructreviewers, conclusion, ...found.map((one) => one.submission.content)].join(
    '',
  );
  return [
    ...introFilesOf(workshop),
    ...CoreFilepool.instance.extractDownloadableFilesFromHtmlAsFakeFileObjects(texts),
    ...found.flatMap((one) => one.submission.attachmentfiles).filter((file) => !isFileEntry(file)),
    ...[...own, ...found.flatMap((one) => one.assessments)]
      .flatMap((one) => one.feedbackattachmentfiles)
      .filter((file) => !isFileEntry(file)),
  ] as CoreWSFileRecord[];
}

/** The report of everybody, and the first page of each group. Gives the numbers of the submissions. */
async function readReport({ activity, report, groupInfo }: AddonModWorkshopIndexView, options: Options) {
  if (!report) {
    return [];
  }
  const submissions = [...report.grades];
  for (let page = 1, hasNextPage = report.hasNextPage; hasNextPage; page++) {
    const next = await AddonModWorkshop.instance.getGradesReport(activity, report.group, page, options);
    submissions.push(...next.grades);
    hasNextPage = next.hasNextPage;
  }
  const others = groupInfo?.groups.filter(({ id }) => id !== report.group) ?? [];
  await Promise.all(others.map(({ id }) => AddonModWorkshop.instance.getGradesReport(activity, id, 0, options)));
  await CoreUser.instance.findUsers(
    submissions.map(({ authorid }) => authorid),
    activity.course,
    options,
  );
  return submissions.map(({ id }) => id);
}

interface Found {
  submission: AddonModWorkshopSubmission;
  assessments: AddonModWorkshopAssessment[];
}

/**
 * As its page shows it.
 *
 * @param isEdited Also as a teacher edits what stands there.
 */
async function readWithAssessments(
  workshop: AddonModWorkshopWorkshop,
  submissionId: number,
  isEdited: boolean,
  options: Options,
): Promise<Found> {
  const [submission] = await Promise.all([
    AddonModWorkshop.instance.getSubmission(workshop, submissionId, options),
    isEdited && AddonModWorkshop.instance.getSubmission(workshop, submissionId, { ...options, filter: false }),
  ]);
  if (workshop.phase < AddonModWorkshopProvider.PHASE_ASSESSMENT) {
    return { submission, assessments: [] };
  }
  const { authorid } = submission;
  // Most people may know only a part of it.
  const [received] = await Promise.all([
    ignoreErrors(AddonModWorkshop.instance.getSubmissionAssessments(workshop, submissionId, options)),
    authorid && ignoreErrors(AddonModWorkshop.instance.getReviewerAssessments(workshop, authorid, options)),
  ]);
  return { submission, assessments: await readForms(workshop, received ?? [], isEdited, options) };
}

/** What was answered, and who did. */
async function readForms(
  workshop: AddonModWorkshopWorkshop,
  assessments: readonly AddonModWorkshopAssessment[],
  isEdited: boolean,
  options: Options,
): Promise<AddonModWorkshopAssessment[]> {
  const people = assessments.flatMap(({ reviewerid, gradinggradeoverby = 0 }) => [reviewerid, gradinggradeoverby]);
  await Promise.all([
    CoreUser.instance.findUsers(people.filter(Boolean), workshop.course, options),
    ...assessments.flatMap(({ id }) => [
      AddonModWorkshop.instance.getAssessment(workshop, id, options),
      AddonModWorkshop.instance.getAssessmentForm(workshop, id, options),
      isEdited && AddonModWorkshop.instance.getAssessment(workshop, id, { ...options, filter: false }),
    ]),
  ]);
  return [...assessments];
}
