/*
 * Works out marks: strings that are equal when two versions of a submission, an assessment or an
 * evaluation count as the same. A mark can be made from what the site answers or from a change
 * that waits on the device. Both ways end in the same builders, so a builder's format has to stay
 * the same for both. Reading a place compares the site's mark with those that the change carries,
 * which tells whether the site still has what the user saw.
 */
import type { CoreFileUploaderFile } from '@/services/file-uploader';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { markFiles, wordsOf } from '@/services/sync/content-marks';
import type { CoreOutboxPlace } from '@/services/sync/outbox-sync';
import { isGone } from '@/services/utils/utils/ws-errors';
import { CoreSites, CoreTextUtils } from '@/singletons/companions';
import { readAnswers, writeAnswers } from './assessment-form';
import { AddonModWorkshopChange, AddonModWorkshopOffline, AddonModWorkshopPending } from './workshop-offline';
import type { AddonModWorkshopSubmission } from './workshop-records';
import {
  AddonModWorkshopReadOptions,
  WSAssessment,
  WSForm,
  WSSubmission,
  readAssessment,
  readForm,
  readSubmission,
  readSubmissions,
} from './workshop-ws';

// Marks tell versions apart. Nothing is written over a version that the user hasn't seen, and nothing twice.

/** Nothing is there. */
export const NOTHING = '';

/** @param title As it was typed, or as HTML: some sites show the tags in it, others drop them. */
function markSubmission(title: string, content: string | null, files: readonly string[]): string {
  // Entities are decoded first, so a typed ampersand and its HTML entity give the same mark. JSON
  // keeps the three parts apart, whatever characters they contain.
  return JSON.stringify([wordsOf(CoreTextUtils.instance.decodeHTMLEntities(title)), wordsOf(content ?? ''), files]);
}

/**
 * Empty answers are dropped and the rest sorted, so neither an unanswered question nor the order
 * of the names changes the mark. Without any answer the result is `NOTHING`, whatever the feedback
 * or files. The string "0" counts as an answer.
 */
export function markAssessment(
  answers: Readonly<Record<string, string>>,
  feedback: string | null | undefined,
  files: readonly string[],
): string {
  const given = Object.entries(answers).flatMap(([name, value]) => (value ? [`${name} ${wordsOf(value)}`] : []));
  return given.length ? JSON.stringify([given.sort(), wordsOf(feedback ?? ''), files]) : NOTHING;
}

/** @param percent Of the most points; nothing for the computed grade. */
export function markEvaluation(
  feedback: string | null | undefined,
  percent: number | null | undefined,
  other: boolean | number,
): string {
  // Two decimals absorb small differences from converting points: 66.666 and 66.6667 both give
  // "66.67". No grade stays null and so differs from 0, which gives "0.00". True becomes 1, and a
  // weight stays as it is.
  return JSON.stringify([wordsOf(feedback ?? ''), percent?.toFixed(2) ?? null, Number(other)]);
}

export async function markSubmissionOnSite({
  title,
  content,
  attachmentfiles = [],
}: Pick<AddonModWorkshopSubmission, 'title' | 'content'> & {
  attachmentfiles?: readonly CoreFileUploaderFile[];
}): Promise<string> {
  return markSubmission(title, content, await markFiles(attachmentfiles));
}

export async function markAssessmentOnSite(
  form: WSForm,
  {
    feedbackauthor,
    feedbackattachmentfiles = [],
  }: { feedbackauthor?: string | null; feedbackattachmentfiles?: readonly CoreFileUploaderFile[] },
): Promise<string> {
  // The form's answers become names with strings, the shape in which a change keeps its own, so
  // that the two can be compared.
  return markAssessment(writeAnswers(readAnswers(form)), feedbackauthor, await markFiles(feedbackattachmentfiles));
}

/** What the site has now in the place of a change. */
export interface AddonModWorkshopPlace extends CoreOutboxPlace {
  submission?: WSSubmission;
  assessment?: WSAssessment;
  form?: WSForm;
}

export async function readPlace(
  change: Pick<AddonModWorkshopPending, 'item' | 'data'>,
  siteId: string,
): Promise<AddonModWorkshopPlace> {
  const place = await readWhatIsThere(change, siteId);
  const { basedOn, sentBefore = [] } = change.data;
  // A mark equal to `basedOn` means that the site has what the user saw; one from `sentBefore`
  // means that an earlier save arrived. An empty place is untouched if the change was based on
  // `NOTHING`.
  return { ...place, isUntouched: [basedOn, ...sentBefore].includes(place.mark) };
}

async function readWhatIsThere(
  { item, data }: Pick<AddonModWorkshopPending, 'item' | 'data'>,
  siteId: string,
): Promise<Omit<AddonModWorkshopPlace, 'isUntouched'>> {
  // A stored answer could hide what has changed on the site since, so the comparison needs a fresh
  // one.
  const options = { cmId: data.cmId, filter: false, readingStrategy: ReadingStrategy.OnlyNetwork, siteId };
  try {
    if ('assessmentId' in data) {
      const assessment = await readAssessment(data.assessmentId, options);
      if (data.kind === 'assessment-evaluation') {
        const { feedbackreviewer, gradinggradeover, weight } = assessment;
        return { mark: markEvaluation(feedbackreviewer, gradinggradeover, weight), assessment };
      }
      // Only the reviewer's own change needs the form; the mark of an evaluation has no answers in
      // it.
      const form = await readForm(data.assessmentId, options);
      return { mark: await markAssessmentOnSite(form, assessment), assessment, form };
    }
    // An ID of 0, or a change without `submissionId`, leads to the user's own submission. `item`
    // is then the workshop's ID.
    const submission =
      'submissionId' in data && data.submissionId
        ? await readSubmission(data.submissionId, options)
        : await findOwnSubmission(Number(item), options);
    if (!submission) {
      return { mark: NOTHING };
    }
    const { feedbackauthor, gradeover, published } = submission;
    const mark =
      data.kind === 'submission-evaluation'
        ? markEvaluation(feedbackauthor, gradeover, !!published)
        : await markSubmissionOnSite(submission);
    return { mark, submission };
  } catch (error) {
    // What is gone counts as an empty place. Other errors go on to the caller: a failed connection
    // must not look like a deletion.
    if (isGone(error)) {
      return { mark: NOTHING };
    }
    throw error;
  }
}

/** What the site will have when a change has arrived. */
export async function markOfChange(pending: AddonModWorkshopPending, siteId?: string): Promise<string> {
  const files = pending.filesId ? await AddonModWorkshopOffline.instance.getFiles(pending, siteId) : undefined;
  return markOfData(pending.data, files);
}

/** @param files Those of the form, when they are others than on the site. */
export async function markOfData(
  data: AddonModWorkshopChange,
  files: readonly CoreFileUploaderFile[] | undefined,
): Promise<string> {
  // Changes keep points where the site has percent: 12 of 80 becomes 15, marked "15.00". Empty is
  // tested first, because `Number('')` is 0 and would pass for a real grade.
  const percentOf = (grade: string, most: number): number | null =>
    grade === '' ? null : (100 * Number(grade)) / most;
  // An empty list still replaces the files and gives a mark without any. Only undefined falls back
  // on `kept`, which holds marks already.
  const filesOf = async (kept: readonly string[]): Promise<readonly string[]> => (files ? markFiles(files) : kept);
  switch (data.kind) {
    case 'submission':
      return markSubmission(data.title, data.content, await filesOf(data.keptFiles));
    case 'deletion':
      return NOTHING;
    case 'assessment':
      return markAssessment(data.answers, data.feedback, await filesOf(data.keptFiles));
    case 'submission-evaluation':
      return markEvaluation(data.feedback, percentOf(data.grade, data.maxGrade), data.published);
    case 'assessment-evaluation':
      return markEvaluation(data.feedback, percentOf(data.grade, data.maxGrade), data.weight);
  }
}

/** Of the user. */
export async function findOwnSubmission(
  workshopId: number,
  options: AddonModWorkshopReadOptions,
): Promise<WSSubmission | undefined> {
  const userId = (await CoreSites.instance.getSite(options.siteId)).getUserId();
  return (await readSubmissions(workshopId, options)).find(({ authorid }) => authorid === userId);
}
