/*
 * Joins a course through the service while its row is already on the screen, then opens it from
 * that row. The list of the user's courses is slowed down in between, so the course has to open
 * without waiting for a fresh one.
 */
import { page } from 'vitest/browser';
import { CoreNavigator } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { initCoreCourseDB } from '../../services/course-status';
import { CoreCourses } from '../../services/courses';
import { CoreCoursesCategoriesPage } from './categories';

const SCIENCES = 1;
const CHEMISTRY = 9;

describe('the courses of a category', () => {
  const path = 'home/course/:courseId';
  setUpClient(
    ...providePages([
      { path: 'home/courses/categories', component: CoreCoursesCategoriesPage },
      { path, loadComponent: () => import('../section/section').then((m) => m.CoreCourseSectionPage) },
    ]),
  );
  beforeEach(initCoreCourseDB);

  it('let in who has just joined one, though the site is still asked for the list of their courses', async () => {
    const demo = demoSite();
    await signIn(demo);
    CoreNavigator.instance.registerPages({ CoreCourseSectionPage: 'course/:courseId' });
    await openPages(`/home/courses/categories;categoryId=${SCIENCES}`);
    const row = page.getByText('Chemistry in the kitchen');
    await expect.element(row).toBeVisible();

    // Read before the fault is set, as `selfEnrol` needs the id of an enrolment instance.
    const { selfEnrolInstances } = await CoreCourses.instance.getEnrolmentState(CHEMISTRY);
    const slow = { kind: 'slow', delay: 2000, function: 'core_enrol_get_users_courses', times: 0 } as const;
    // Set only now, so that signing in and opening the category run at normal speed.
    await demo.control({ faults: [slow] });
    await CoreCourses.instance.selfEnrol(CHEMISTRY, selfEnrolInstances[0].id, 'saffron');
    await row.click();
    // A text from inside the course: the row's own name would prove nothing.
    await expect.element(page.getByText('Why salt melts ice')).toBeVisible();
  });
});
