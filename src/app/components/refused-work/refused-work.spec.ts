/*
 * Checks that discarding refused work stays with the account it was read in. Both accounts get a
 * refused entry for the same item 1, so a removal in the wrong account would find something to
 * delete there.
 */
import { TestBed } from '@angular/core/testing';
import { CoreOutbox } from '@/services/sync/outbox';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { answerAlert } from '@testing/dialogs';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { CoreRefusedWorkComponent } from './refused-work';

describe('what a site refused', () => {
  setUpClient();

  it('is given up in the account that it was read in, also when another one has opened since', async () => {
    const outbox = new CoreOutbox<object>('Notes');
    const demo = demoSite();
    const accounts: string[] = [];
    for (const username of ['teacher', 'student']) {
      const siteId = (await signIn(demo, username)).getId();
      await outbox.put({ item: 1, data: {}, about: { written: [`Of the ${username}`] } }, siteId);
      await outbox.markRefused((await outbox.list(1, siteId))[0], 'No', siteId);
      accounts.push(siteId);
    }
    const [teacher, student] = accounts;

    // The student signed in last, so the component is created in, and bound to, that account.
    const fixture = TestBed.createComponent(CoreRefusedWorkComponent);
    const element: HTMLElement = fixture.nativeElement;
    await eventually(() => expect(element.innerText).toContain('Of the student'));
    element.querySelector<HTMLElement>('ion-button[color=danger]')!.click();
    await vi.waitUntil(() => document.querySelector('ion-alert'));
    // The switch happens while the question is still open, between the click and the answer.
    await signIn(demo, 'teacher');
    await answerAlert('Delete');
    await eventually(async () => expect(await outbox.has(1, student)).toBe(false));
    // Checked after the student's entry is gone, when the removal has done its work.
    expect(await outbox.has(1, teacher)).toBe(true);
  });
});
