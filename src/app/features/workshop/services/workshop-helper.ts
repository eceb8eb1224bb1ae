import { Injectable } from '@angular/core';
import { CoreUser, CoreUserProfile } from '@/features/user';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { replacePluginfileUrls } from '@/services/utils/text/plugin-files';
import { formatFloat } from '@/services/utils/utils/values';
import { CoreSites, CoreTextUtils } from '@/singletons/companions';
import { escapeHTML } from '@/singletons/escape';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModWorkshopOffline, AddonModWorkshopPending } from './workshop-offline';
import type {
  AddonModWorkshopAccess,
  AddonModWorkshopAssessment,
  AddonModWorkshopGradeChoice,
  AddonModWorkshopSubmission,
  AddonModWorkshopWorkshop,
} from './workshop-records';

/** How much an assessment can count. */
export const WEIGHTS: readonly number[] = Array.from({ length: 17 }, (_, weight) => weight);

/** What cards and pages of workshops share: what is shown, and the site's answers with what waits on the device. */
@Injectable({ providedIn: 'root' })
export class AddonModWorkshopHelperProvider {
  /** Handed on as a bare function. 0 is a grade. */
  readonly showGrade = (value: unknown): boolean => value !== undefined && value !== null && value !== '';

  /** An emptied editor still leaves some markup. */
  hasText(html: string | undefined): boolean {
    const content = html ? CoreTextUtils.instance.convertToElement(html) : undefined;
    return !!content?.textContent.trim() || !!content?.querySelector('img, video, audio, iframe, object, embed, svg');
  }

  /** The user's own submission as it will be when all has arrived; nothing when there is none. */
  async applyOwnChanges(
    workshop: AddonModWorkshopWorkshop,
    submission: AddonModWorkshopSubmission | undefined,
    pending: readonly AddonModWorkshopPending[],
  ): Promise<AddonModWorkshopSubmission | undefined> {
    const written = find(pending, 'submission');
    const marked = this.markDeleted(submission, pending);
    if (!written) {
      return marked;
    }
    const { title, content } = written.data;
    return {
      id: 0,
      workshopid: workshop.id,
      authorid: CoreSites.instance.getCurrentSiteUserId(),
      published: false,
      attachmentfiles: [],
      ...marked,
      title: escapeHTML(title),
      content: replacePluginfileUrls(content ?? '', submission?.contentfiles),
      ...(written.filesId && { attachmentfiles: await AddonModWorkshopOffline.instance.getFiles(written) }),
      offline: true,
      deleted: !!find(pending, 'deletion', submission?.id ?? 0),
    };
  }

  /** A submission with what a teacher has decided about it. */
  applyEvaluation(
    workshop: AddonModWorkshopWorkshop,
    submission: AddonModWorkshopSubmission,
    pending: readonly AddonModWorkshopPending[],
  ): AddonModWorkshopSubmission {
    const evaluation = find(pending, 'submission-evaluation', submission.id);
    const marked = this.markDeleted(submission, pending) ?? submission;
    return evaluation
      ? {
          ...marked,
          published: evaluation.data.published,
          submissiongradeover: pointsIn(evaluation.data.grade, workshop),
          feedbackauthor: evaluation.data.feedback,
          gradeoverby: CoreSites.instance.getCurrentSiteUserId(),
          offline: true,
        }
      : marked;
  }

  /** An assessment with what waits about it, of its reviewer and of a teacher. */
  applyToAssessment(
    workshop: AddonModWorkshopWorkshop,
    assessment: AddonModWorkshopAssessment,
    pending: readonly AddonModWorkshopPending[],
  ): AddonModWorkshopAssessment {
    const own = find(pending, 'assessment', assessment.id);
    const evaluation = find(pending, 'assessment-evaluation', assessment.id)?.data;
    return {
      ...assessment,
      ...(own && { offline: true, weight: own.data.weight ?? assessment.weight }),
      ...(evaluation && {
        offline: true,
        weight: evaluation.weight,
        gradinggradeover: pointsIn(evaluation.grade, workshop),
        feedbackreviewer: evaluation.feedback,
        gradinggradeoverby: CoreSites.instance.getCurrentSiteUserId(),
      }),
    };
  }

  /** Puts names and pictures to submissions, and to those who wrote about them. */
  async addPeople(
    submissions: readonly AddonModWorkshopSubmission[],
    courseId: number,
    options: CoreReadOptions = {},
  ): Promise<AddonModWorkshopSubmission[]> {
    const ids = submissions.flatMap(({ authorid, gradeoverby = 0 }) => [authorid, gradeoverby]).filter(Boolean);
    const people = await CoreUser.instance.findUsers(ids, courseId, options);
    return submissions.map((submission) => ({
      ...submission,
      author: people.get(submission.authorid) ?? ownProfile(submission.authorid),
      evaluator: people.get(submission.gradeoverby ?? 0),
    }));
  }

  /** The same for assessments. */
  async addReviewers(
    assessments: readonly AddonModWorkshopAssessment[],
    courseId: number,
    options: CoreReadOptions = {},
  ): Promise<AddonModWorkshopAssessment[]> {
    const ids = assessments.flatMap(({ reviewerid, gradinggradeoverby = 0 }) => [reviewerid, gradinggradeoverby]);
    const people = await CoreUser.instance.findUsers(ids.filter(Boolean), courseId, options);
    return assessments.map((assessment) => ({
      ...assessment,
      reviewer: people.get(assessment.reviewerid),
      evaluator: people.get(assessment.gradinggradeoverby ?? 0),
    }));
  }

  /** Whether the author may write it now. One that the site doesn't have yet is still new there. */
  canWrite(access: AddonModWorkshopAccess, submission: AddonModWorkshopSubmission | undefined): boolean {
    return submission?.id
      ? !!access.modifyingsubmissionallowed
      : !!access.creatingsubmissionallowed && !!access.examplesassessedbeforesubmission;
  }

  /**
   * The choices for a grade in place of the computed one; the first stands for none.
   *
   * @param current That in force: one that was given elsewhere may lie between the others.
   */
  getGradeChoices(most: number, current: number): AddonModWorkshopGradeChoice[] {
    const points = Array.from({ length: Math.floor(most) + 1 }, (_, index) => Math.floor(most) - index);
    const values = new Set([...points, ...(current >= 0 ? [current] : []), most]);
    const none = { value: -1, label: Translate.instance.instant('addon.mod_workshop.notoverridden') };
    return [none, ...[...values].sort((a, b) => b - a).map((value) => ({ value, label: formatFloat(value) }))];
  }

  private markDeleted(
    submission: AddonModWorkshopSubmission | undefined,
    pending: readonly AddonModWorkshopPending[],
  ): AddonModWorkshopSubmission | undefined {
    return submission && find(pending, 'deletion', submission.id) ? { ...submission, deleted: true } : submission;
  }
}

export class AddonModWorkshopHelper extends makeSingleton(AddonModWorkshopHelperProvider) {}

/** What still waits to be sent. What the site has refused isn't shown as if it were there. */
export function find<K extends AddonModWorkshopPending['data']['kind']>(
  pending: readonly AddonModWorkshopPending[],
  kind: K,
  id?: number,
): AddonModWorkshopPending<K> | undefined {
  const key = id === undefined ? kind : `${kind}#${id}`;
  const found = pending.find((entry) => entry.key === key && entry.refusal === undefined);
  return found as AddonModWorkshopPending<K> | undefined;
}

/** Also without a network the user has a name. */
function ownProfile(userId: number): CoreUserProfile | undefined {
  const info = CoreSites.instance.getCurrentSite()?.getInfo();
  return info?.userid === userId
    ? { id: userId, fullname: info.fullname, profileimageurl: info.userpictureurl }
    : undefined;
}

function pointsIn(grade: string, { gradedecimals }: AddonModWorkshopWorkshop): string | undefined {
  return grade === '' ? undefined : formatFloat(Number(grade).toFixed(gradedecimals));
}
