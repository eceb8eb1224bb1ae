/*
 * Tries the completion report in a browser against a demo site. One test declares a course
 * complete, with and without losing the site's answer; the other keeps a failed read apart from a
 * completion that isn't tracked. Faults are set after signing in and before the page opens.
 */
import { page } from 'vitest/browser';
import { setUpClient, withFeatures } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { answerAlert } from '@testing/dialogs';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { AddonCourseCompletionModule } from './coursecompletion.module';
import { AddonCourseCompletionReportPage } from './pages/report/report';

const COURSE = 2;
const SELF_COMPLETION = 'core_completion_mark_course_self_completed';

describe('the completion of a course', () => {
  setUpClient(
    withFeatures(AddonCourseCompletionModule),
    ...providePages([{ path: 'completion/:courseId', component: AddonCourseCompletionReportPage }]),
  );

  // Both rows expect the same outcome; the second loses the answer to the request that marks the
  // course.
  it.each([
    ['is declared by the user, and the report follows', []],
    ['shows in the report also when only the answer was lost', [{ kind: 'lost', function: SELF_COMPLETION } as const]],
  ])('%s', async (_rule, faults) => {
    const demo = demoSite();
    await signIn(demo);
    await demo.control({ faults });
    await openPages(`/completion/${COURSE}`);
    await expect.element(page.getByText('Not yet started')).toBeVisible();
    const complete = page.getByRole('button', { name: 'Mark course as complete' });
    await complete.click();
    await answerAlert('OK');
    // The criterion is now met but the course as a whole isn't, hence not "completed".
    await expect.element(page.getByText('In progress')).toBeVisible();
    await expect.element(complete).not.toBeInTheDocument();
    // A lost answer must not end in an error message, because the site did record the completion.
    expect(document.querySelector('ion-alert')).toBe(null);
  });

  it('is not followed for everybody; a failure says nothing about that', async () => {
    const demo = demoSite();
    await signIn(demo, 'teacher');
    await demo.control({ faults: [{ kind: 'refuse', function: 'core_completion_get_course_completion_status' }] });
    await openPages(`/completion/${COURSE}`);
    const notTracked = page.getByText("The completion of this course isn't tracked for this person.");
    const again = page.getByRole('button', { name: 'Try again' });
    await expect.element(again).toBeVisible();
    await expect.element(notTracked).not.toBeInTheDocument();

    // The refusal is expected to hit the first read alone, so this one gets the site's real
    // answer.
    await again.click();
    await expect.element(notTracked).toBeVisible();
    await expect.element(page.getByText('Required criteria')).not.toBeInTheDocument();
  });
});
