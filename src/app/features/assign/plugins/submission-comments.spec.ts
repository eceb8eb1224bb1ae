import { inputBinding, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { CoreSites } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { AddonModAssignSubmissionCommentsComponent } from './submission-comments';

const ASSIGNMENT = 2150;

describe('the comments on a submission', () => {
  setUpClient();

  it('are counted anew when the submission is refreshed', async () => {
    await signIn(demoSite(), 'teacher');
    const submission = signal({ id: 7000 });
    const fixture = TestBed.createComponent(AddonModAssignSubmissionCommentsComponent, {
      bindings: [
        inputBinding('assign', signal({ cmid: ASSIGNMENT, course: 20 })),
        inputBinding('submission', submission),
        inputBinding('plugin', signal({ type: 'comments', name: 'Comments' })),
      ],
    });
    const shows = (count: number) =>
      eventually(() => expect(fixture.nativeElement.textContent).toContain(`Comments (${count})`));
    await shows(0);

    const comment = {
      contextlevel: 'module',
      instanceid: ASSIGNMENT,
      component: 'assignsubmission_comments',
      itemid: 7000,
      area: 'submission_comments',
      content: 'Well done',
    };
    await CoreSites.instance.getCurrentSite()!.write('core_comment_add_comments', { comments: [comment] });
    submission.set({ id: 7000 });
    await shows(1);
  });
});
