/*
 * Reads a whole workshop ahead of time and returns the files to fetch with it; a separate function
 * sums up file sizes without reading that much. The download starts from the index view, collects
 * submission numbers from it and from the report, then reads these submissions in batches with
 * their assessments and forms. Many calls are made although their results aren't used here: the
 * reading itself, under the given options, is what counts. The returned list is drawn from the
 * texts and attachments found on the way.
 */
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { introFilesOf } from '@/core/courses/services/activity-records';
import type { CoreCourseModuleRecord } from '@/core/courses/services/records';
import { CoreUser } from '@/features/user';
import { CoreFilepool } from '@/services/filepool';
import type { CoreFileUploaderFile } from '@/services/file-uploader';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import type { CoreFileSizeSum } from '@/services/utils/dom';
import { isFileEntry } from '@/services/utils/utils/files';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CorePluginFile } from '@/singletons/companions';
import { AddonModWorkshop, AddonModWorkshopProvider } from './workshop';
import type {
  AddonModWorkshopAssessment,
  AddonModWorkshopSubmission,
  AddonModWorkshopWorkshop,
} from './workshop-records';
import { AddonModWorkshopIndexView, isEvaluated, prepareToWrite, readIndexView } from './workshop-views';

/** Submissions that are read at the same time: a site must not take a download for an attack. */
const AT_ONCE = 10;

/**
 * Each option must be given, so that no read below silently falls back to a default.
 */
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
  // The set makes sure that a submission which is both listed on the index and part of the report
  // is read once. Missing submissions become 0, which is no real number and is taken out again
  // below.
  const ids = new Set([...shown.map((one) => one?.id ?? 0), ...(await readReport(view, options))]);
  ids.delete(0);
  const waiting = [...ids];
  // Unfiltered copies are needed just where the user sees the report and the workshop is being
  // evaluated; elsewhere they would double the requests in vain.
  const isEdited = !!view.report && isEvaluated(workshop);
  const found: Found[] = [];
  // `splice` takes the numbers out of `waiting`, which ends the loop: 23 submissions are read as
  // 10, 10 and 3. A batch starts when the one before is complete, and one submission that can't be
  // read fails the whole download.
  while (waiting.length) {
    const read = waiting.splice(0, AT_ONCE).map((id) => readWithAssessments(workshop, id, isEdited, options));
    found.push(...(await Promise.all(read)));
  }
  // What the user has to judge isn't among those that others may know.
  const known = new Set(found.flatMap((one) => one.assessments.map(({ id }) => id)));
  // Only the assessments that no submission has brought along are read here, so no form is asked
  // for twice.
  const own = await readForms(
    workshop,
    assessments.filter(({ id }) => !known.has(id)),
    false,
    options,
  );

  const { instructauthors, instructreviewers, conclusion } = workshop;
  // Equal texts are searched for files once. That works for the questions because `readForms`
  // joins them into one string, which is often the same for several submissions.
  const texts = new Set([
    ...[instructauthors, instructreviewers, conclusion],
    // All are asked the same.
    ...found.flatMap(({ submission, questions }) => [submission.content, questions]),
    own.questions,
  ]);
  return [
    ...introFilesOf(workshop),
    ...CoreFilepool.instance.extractDownloadableFilesFromHtmlAsFakeFileObjects([...texts].join('')),
    ...found.flatMap((one) => one.submission.attachmentfiles).filter(isOnSite),
    ...[...own.assessments, ...found.flatMap((one) => one.assessments)]
      .flatMap((one) => one.feedbackattachmentfiles)
      .filter(isOnSite),
  ];
}

/** What a download would fetch beside texts: what people handed in is most of it. */
export async function getDownloadSize(module: CoreCourseModuleRecord, courseId: number): Promise<CoreFileSizeSum> {
  const { activity: workshop, assessments } = await readIndexView(module, courseId, { group: 0, page: 0 }, {});
  // `flatMap` with an empty array drops assessments whose submission is missing.
  const submissions = [
    ...(await AddonModWorkshop.instance.getSubmissions(workshop)),
    ...assessments.flatMap(({ submission }) => submission ?? []),
  ];
  const files = submissions.flatMap(({ attachmentfiles }) => attachmentfiles).filter(isOnSite);
  // Keyed by address, so a file counts once even if its submission is among both the listed and
  // the assessed ones.
  const all = new Map([...introFilesOf(workshop), ...files].map((file) => [file.fileurl, file]));
  return CorePluginFile.instance.getFilesDownloadSize([...all.values()]);
}

/**
 * Files that exist just on the device have no address to download from and are left out.
 */
function isOnSite(file: CoreFileUploaderFile): file is CoreWSFileRecord {
  return !isFileEntry(file);
}

/** The report of everybody, and of each group. Gives the numbers of the submissions. */
async function readReport({ activity, report, groupInfo }: AddonModWorkshopIndexView, options: Options) {
  if (!report) {
    return [];
  }
  const submissions: AddonModWorkshopSubmission[] = [];
  // The group shown at first comes from the report itself and may be in the list of groups again;
  // the set keeps it from being read twice.
  const groups = new Set([report.group, ...(groupInfo?.groups ?? []).map(({ id }) => id)]);
  for (const group of groups) {
    // The first page is read in any case, then `hasNextPage` of each answer decides whether
    // another follows. Pages and groups are read one after the other.
    for (let page = 0, hasNextPage = true; hasNextPage; page++) {
      const read = await AddonModWorkshop.instance.getGradesReport(activity, group, page, options);
      submissions.push(...read.grades);
      ({ hasNextPage } = read);
    }
  }
  // The same author may turn up in several groups. The users are looked up once, after the last
  // page.
  await CoreUser.instance.findUsers(
    submissions.map(({ authorid }) => authorid),
    activity.course,
    options,
  );
  return submissions.map(({ id }) => id);
}

interface Forms {
  assessments: readonly AddonModWorkshopAssessment[];
  /** HTML */
  questions: string;
}

interface Found extends Forms {
  submission: AddonModWorkshopSubmission;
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
  // Only the first result is kept. The second read asks for the unfiltered text, as the evaluation
  // form does when it opens.
  const [submission] = await Promise.all([
    AddonModWorkshop.instance.getSubmission(workshop, submissionId, options),
    isEdited && AddonModWorkshop.instance.getSubmission(workshop, submissionId, { ...options, filter: false }),
  ]);
  // Before the assessment phase there is nothing to ask for, so the submission stands alone.
  if (workshop.phase < AddonModWorkshopProvider.PHASE_ASSESSMENT) {
    return { submission, assessments: [], questions: '' };
  }
  const { authorid } = submission;
  // Most people may know only a part of it.
  const [received] = await Promise.all([
    ignoreErrors(AddonModWorkshop.instance.getSubmissionAssessments(workshop, submissionId, options)),
    authorid && ignoreErrors(AddonModWorkshop.instance.getReviewerAssessments(workshop, authorid, options)),
  ]);
  return { submission, ...(await readForms(workshop, received ?? [], isEdited, options)) };
}

/** What was answered, and who did. */
async function readForms(
  workshop: AddonModWorkshopWorkshop,
  assessments: readonly AddonModWorkshopAssessment[],
  isEdited: boolean,
  options: Options,
): Promise<Forms> {
  // A grade that nobody has overridden gives 0 here, which `filter(Boolean)` removes before the
  // users are looked up.
  const people = assessments.flatMap(({ reviewerid, gradinggradeoverby = 0 }) => [reviewerid, gradinggradeoverby]);
  // The forms come first, as only they are used below; the users and the single assessments are
  // read alongside them.
  const [forms] = await Promise.all([
    Promise.all(assessments.map(({ id }) => AddonModWorkshop.instance.getAssessmentForm(workshop, id, options))),
    CoreUser.instance.findUsers(people.filter(Boolean), workshop.course, options),
    ...assessments.flatMap(({ id }) => [
      AddonModWorkshop.instance.getAssessment(workshop, id, options),
      isEdited && AddonModWorkshop.instance.getAssessment(workshop, id, { ...options, filter: false }),
    ]),
  ]);
  // The field values are joined without regard to their names, since they serve only as HTML to be
  // searched for files.
  return { assessments, questions: forms.flatMap(({ site }) => site.fields.map(({ value }) => value)).join('') };
}
