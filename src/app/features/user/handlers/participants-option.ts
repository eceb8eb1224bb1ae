/*
 * Adds the participants page to the options of a course, provided that the course has a
 * participants area.
 */
import type { CoreCourseOptionsHandler } from '@/core/courses/services/options-delegate';

/** The participants of a course. */
export const participantsOption: CoreCourseOptionsHandler = {
  name: 'CoreUserParticipants',
  priority: 600,
  isEnabled: () => true,
  isEnabledForCourse: async ({ id }) => {
    // Imported when first asked, so that this module doesn't itself pull in the courses service.
    const { CoreCourses } = await import('@/core/courses/services/courses');
    return CoreCourses.instance.hasArea(id, 'participants');
  },
  getDisplayData: ({ id }) => ({
    title: 'core.user.participants',
    class: 'core-user-participants-handler',
    page: 'CoreUserParticipantsPage',
    pageParams: { courseId: id },
  }),
};
