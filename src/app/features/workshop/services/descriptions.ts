/*
 * Turns a submission, an evaluation or a filled-in assessment into a list of HTML pieces for a
 * person to read. `describePlace` starts from the site's records, brings them into the shape that
 * the other two describers take and hands them on; those can also be called directly with what was
 * typed. Empty pieces drop out in one shared filter, so callers get no blank entries. Titles,
 * contents and feedback pass through as markup, while file names and grades are escaped here.
 */
import { isFileEntry } from '@/services/utils/utils/files';
import type { CoreFileUploaderFile } from '@/services/file-uploader';
import { escapeHTML } from '@/singletons/escape';
import { Translate } from '@/singletons/platform';
import { describeAnswers, readAnswers, readAssessmentForm } from './assessment-form';
import type { AddonModWorkshopPlace } from './workshop-marks';
import type { AddonModWorkshopAssessmentEvaluation, AddonModWorkshopSubmissionEvaluation } from './workshop-offline';
import type { AddonModWorkshopWorkshop } from './workshop-records';
import { pointsOf } from './workshop-shapes';

// What people wrote, in words and as HTML: to read and copy when the site doesn't take it, or beside another version.

/** @param title HTML */
export function describeSubmission(
  title: string,
  content: string | null,
  files: readonly CoreFileUploaderFile[] = [],
): string[] {
  // A missing name still gives an empty paragraph, which the filter keeps, so there is one entry
  // for each file.
  const names = files.map((file) => `<p>${escapeHTML((isFileEntry(file) ? file.name : file.filename) ?? '')}</p>`);
  return filled([`<p>${title}</p>`, content, ...names]);
}

type Evaluation =
  | Pick<AddonModWorkshopSubmissionEvaluation, 'feedback' | 'grade' | 'published'>
  | Pick<AddonModWorkshopAssessmentEvaluation, 'feedback' | 'grade' | 'weight'>;

/** What a teacher has decided. */
export function describeEvaluation(evaluation: Evaluation): string[] {
  const { feedback, grade } = evaluation;
  // The presence of the key decides, not its value: a weight of 0 still makes this the evaluation
  // of an assessment. When `published` is false, `more` is false too and leaves no line.
  const [feedbackKey, gradeKey, more] =
    'weight' in evaluation
      ? ['feedbackreviewer', 'gradinggradeover', line('weightinfo', evaluation.weight)]
      : ['feedbackauthor', 'gradeover', evaluation.published && line('publishsubmission')];
  // The grade is a string, so "0" is truthy and is shown, while "" (no override) drops out
  // together with its label.
  return filled([
    more,
    grade && `${line(gradeKey)}<p>${escapeHTML(grade)}</p>`,
    feedback && `${line(feedbackKey)}${feedback}`,
  ]);
}

/** What the site has in the place of a change. */
export function describePlace(
  workshop: AddonModWorkshopWorkshop,
  isEvaluation: boolean,
  { submission, assessment, form }: AddonModWorkshopPlace,
): string[] {
  if (submission && isEvaluation) {
    const { feedbackauthor, gradeover, published } = submission;
    const grade = pointsOf(gradeover, workshop.grade, workshop) ?? '';
    return describeEvaluation({ feedback: feedbackauthor ?? '', grade, published: !!published });
  }
  if (submission) {
    return describeSubmission(submission.title, submission.content, submission.attachmentfiles);
  }
  if (assessment && isEvaluation) {
    const { feedbackreviewer, gradinggradeover, weight } = assessment;
    const grade = pointsOf(gradinggradeover, workshop.gradinggrade, workshop) ?? '';
    return describeEvaluation({ feedback: feedbackreviewer ?? '', grade, weight });
  }
  // Questions and answers come from the same form, so they match by index. Without the form
  // nothing is described, not even the feedback.
  return assessment && form
    ? filled([
        ...describeAnswers(readAssessmentForm(workshop.strategy, form), readAnswers(form)),
        assessment.feedbackauthor,
      ])
    : [];
}

function line(key: string, $a?: number): string {
  return `<p>${Translate.instance.instant(`addon.mod_workshop.${key}`, { $a })}</p>`;
}

function filled(texts: readonly (string | null | undefined | false)[]): string[] {
  return texts.filter((text) => !!text) as string[];
}
