/*
 * Checks that a pull to refresh on the review page reads the number of comments again. The test
 * signs in as a teacher, looks up the submission's id, opens the page and waits for the first
 * count. Then a comment is added as the student, outside the page, and the refresh has to bring
 * the count up by one.
 */
import { inputBinding, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { setUpClient, withFeatures } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { AddonModAssignModule } from '../assign.module';
import { AddonModAssignSubmissionReviewPage } from '../pages/submission-review/submission-review';
import { AddonModAssign } from '../services/assign';

const COURSE = 20;
const ASSIGNMENT = 2150;
const OMAR = 7;

describe('the comments on a submission', () => {
  setUpClient(withFeatures(AddonModAssignModule));

  it('are counted anew when the teacher pulls down the page, after the student has written one', async () => {
    const demo = demoSite();
    await signIn(demo, 'teacher');
    const { id } = await AddonModAssign.instance.getAssignment(COURSE, ASSIGNMENT);
    const { lastattempt } = await AddonModAssign.instance.getSubmissionStatus(id, { userId: OMAR });
    const itemId = lastattempt!.submission!.id;

    const { nativeElement } = TestBed.createComponent(AddonModAssignSubmissionReviewPage, {
      bindings: [
        inputBinding('courseId', signal(COURSE)),
        inputBinding('moduleId', signal(ASSIGNMENT)),
        inputBinding('submitId', signal(OMAR)),
      ],
    });
    const shows = (count: number) =>
      eventually(() => expect(nativeElement.textContent).toContain(`Comments (${count})`));
    // Has to pass before the comment is added, or the old count might never have been on screen.
    // The expected number follows from the id: 47 would give 7, and 8 after the refresh.
    await shows(itemId % 20);

    // These five keys match what the component passes to its comments element; with another item
    // or area the count would stay the same.
    await demo.elsewhere('omar', 'core_comment_add_comments', {
      'comments[0][contextlevel]': 'module',
      'comments[0][instanceid]': String(ASSIGNMENT),
      'comments[0][component]': 'assignsubmission_comments',
      'comments[0][itemid]': String(itemId),
      'comments[0][area]': 'submission_comments',
      'comments[0][content]': 'Forty-one, in fact',
    });
    nativeElement.querySelector('ion-refresher').dispatchEvent(new CustomEvent('ionRefresh'));
    // One is added after the remainder is taken, so an id of 39 goes from 19 to 20 and not to 0.
    await shows((itemId % 20) + 1);
  });
});
