import { CoreCourse } from '@/core/courses/services/course';
import type { CorePageParams } from '@/services/navigator';
import { CoreSites } from '@/singletons/companions';
import { readAssessment, readSubmission } from './workshop-ws';

/** What an address inside a workshop opens. It names a submission with its module, or only an assessment. */
export async function findTarget(
  { cmid, id, asid }: Record<string, string>,
  siteId?: string,
): Promise<{ name: string; params: CorePageParams }> {
  if (!asid) {
    const { cmId, courseId } = await CoreCourse.instance.getModulePlace(Number(cmid), siteId);
    const submissionId = Number(id) || undefined;
    return {
      name: submissionId ? 'AddonModWorkshopSubmissionPage' : 'AddonModWorkshopIndexPage',
      params: { cmId, courseId, submissionId },
    };
  }
  const assessmentId = Number(asid);
  const { submissionid: submissionId, reviewerid } = await readAssessment(assessmentId, { cmId: 0, siteId });
  const { workshopid } = await readSubmission(submissionId, { cmId: 0, siteId });
  const { cmId, courseId } = await CoreCourse.instance.getModulePlaceByInstance('workshop', workshopid, siteId);
  // The form to fill in stands below the submission.
  const isOwn = reviewerid === (await CoreSites.instance.getSite(siteId)).getUserId();
  return {
    name: isOwn ? 'AddonModWorkshopSubmissionPage' : 'AddonModWorkshopAssessmentPage',
    params: { cmId, courseId, submissionId, assessmentId },
  };
}
