/*
 * Turns the site's answers into the records for the screens, without requests or shared state.
 * Submissions and assessments come with grades in percent, which become points of the workshop's
 * maximum before they are formatted; rows of the report go straight to formatting. Mixing up the
 * two ways would scale a grade twice or not at all. Null from the site becomes undefined, the
 * records' sign for a missing value.
 */
import { formatFloat } from '@/services/utils/utils/values';
import type {
  AddonModWorkshopAssessment,
  AddonModWorkshopGrade,
  AddonModWorkshopPhase,
  AddonModWorkshopSubmission,
  AddonModWorkshopWorkshop,
} from './workshop-records';
import type { WSAssessment, WSPhase, WSReportRow, WSReview, WSSubmission } from './workshop-ws';

// What the site answers, made into what the screens show.

type Percent = number | null | undefined;

/** @param points Nothing where there is no grade. */
export function showPoints(points: Percent, { gradedecimals = 0 }: AddonModWorkshopWorkshop): AddonModWorkshopGrade {
  // Compared with null and undefined, not tested for truth, because 0 is a grade and has to be
  // shown.
  return points === null || points === undefined ? undefined : formatFloat(points.toFixed(Number(gradedecimals)));
}

/** The points of a grade that the site has in percent. */
export function pointsOf(percent: Percent, most: number, workshop: AddonModWorkshopWorkshop): AddonModWorkshopGrade {
  // With 75 percent and `most` 80 this gives 60 points, which are then rounded to the workshop's
  // decimals.
  return showPoints(typeof percent === 'number' ? (percent * most) / 100 : undefined, workshop);
}

/**
 * The fields named in the parameter are kept out of `submission`, so the raw percent in `grade`
 * can't slip into the result through the spread.
 */
export function shapeSubmission(
  workshop: AddonModWorkshopWorkshop,
  { grade, gradeover, gradeoverby, feedbackauthor, published, attachmentfiles = [], ...submission }: WSSubmission,
): AddonModWorkshopSubmission {
  return {
    ...submission,
    published: !!published,
    attachmentfiles,
    submissiongrade: pointsOf(grade, workshop.grade, workshop),
    submissiongradeover: pointsOf(gradeover, workshop.grade, workshop),
    feedbackauthor: feedbackauthor ?? undefined,
    gradeoverby: gradeoverby ?? undefined,
  };
}

export function shapeAssessment(
  workshop: AddonModWorkshopWorkshop,
  assessment: WSAssessment,
): AddonModWorkshopAssessment {
  // Each grade has its own maximum: with `grade` 50 and `gradinggrade` 20 in the workshop, 80
  // percent is 40 points for the submission but 16 for the assessing.
  const { grade, gradinggrade, gradinggradeover, gradinggradeoverby, ...others } = assessment;
  const { feedbackreviewer, feedbackauthor, feedbackattachmentfiles = [] } = assessment;
  // `others` still holds the feedback as the site sent it, perhaps null, so the spread has to come
  // before the fields that replace it.
  return {
    ...others,
    grade: pointsOf(grade, workshop.grade, workshop),
    gradinggrade: pointsOf(gradinggrade, workshop.gradinggrade, workshop),
    gradinggradeover: pointsOf(gradinggradeover, workshop.gradinggrade, workshop),
    gradinggradeoverby: gradinggradeoverby ?? undefined,
    feedbackreviewer: feedbackreviewer ?? undefined,
    feedbackauthor: feedbackauthor ?? undefined,
    feedbackattachmentfiles,
  };
}

/** The report has points already. */
export function shapeReportRow(workshop: AddonModWorkshopWorkshop, row: WSReportRow): AddonModWorkshopSubmission {
  const { reviewedby = [], reviewerof = [] } = row;
  // A grade of 0 counts as graded; null doesn't.
  const graded = (reviews: readonly WSReview[]): number => reviews.filter(({ grade }) => grade !== null).length;
  const shape = (review: WSReview): AddonModWorkshopAssessment => ({
    id: review.assessmentid,
    submissionid: review.submissionid,
    reviewerid: review.userid,
    weight: review.weight,
    grade: showPoints(review.grade, workshop),
    gradinggrade: showPoints(review.gradinggrade, workshop),
    gradinggradeover: showPoints(review.gradinggradeover, workshop),
    feedbackattachmentfiles: [],
  });
  // Text, attachments and `published` are constants here, not taken from the row, so they tell
  // nothing about the submission itself. A modification time of 0 becomes undefined.
  return {
    id: row.submissionid,
    workshopid: workshop.id,
    authorid: row.userid,
    title: row.submissiontitle,
    content: '',
    attachmentfiles: [],
    timemodified: row.submissionmodified || undefined,
    published: false,
    submissiongrade: showPoints(row.submissiongrade, workshop),
    submissiongradeover: showPoints(row.submissiongradeover, workshop),
    gradinggrade: showPoints(row.gradinggrade, workshop),
    reviewedbycount: graded(reviewedby),
    reviewedby: reviewedby.map(shape),
    reviewerofcount: graded(reviewerof),
    reviewerof: reviewerof.map(shape),
  };
}

const EXAMPLES = ['examples', 'prepareexamples'];

/** @param externalUrl The workshop's page on the site: examples are only there. */
export function shapePhase({ code, title, tasks, actions }: WSPhase, externalUrl: string): AddonModWorkshopPhase {
  // A link that the site gave is kept; only example tasks without one get the workshop's page, in
  // a copy of the task. An action without a URL is passed over, so `switchUrl` is empty unless
  // there is somewhere to go.
  return {
    code: Number(code),
    title,
    tasks: (tasks ?? []).map((task) =>
      !task.link && EXAMPLES.includes(task.code) ? { ...task, link: externalUrl } : task,
    ),
    switchUrl: actions?.find(({ type, url }) => type === 'switchphase' && url)?.url ?? '',
  };
}
