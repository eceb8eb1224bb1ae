/*
 * Drives the shared frame of activities through a small forum screen whose reads the tests
 * control: they can fail, hang, or report unsent work. The tests set its fields, open or reload
 * it, and look at the page for the result. The number of successful reads from the site is part of
 * the text on the page, so a test can tell new content from content that was kept.
 */
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { page } from 'vitest/browser';
import { CoreError, CoreWSError } from '@/classes/errors';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreApp } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { signIn } from '@testing/signed-in';
import { CoreCourseActivityFrameComponent } from './activity-frame';
import { CoreCourseModuleFrameComponent } from './module-frame';
import type { CoreActivityContent } from './resource-frame';

/**
 * Has no sync of its own, so the frame never tries to send anything here, and a refresh comes down
 * to reading again.
 */
@Component({
  selector: 'app-talk',
  imports: [CoreContextMenuItemComponent, CoreCourseModuleFrameComponent, IonHeader, IonToolbar],
  template: `
    <ion-header><ion-toolbar /></ion-header>
    <core-course-module-frame [frame]="this">
      <core-context-menu-item content="Sort" [priority]="650" (action)="reads.set(0)" />
      <p>Read {{ reads() }} times</p>
    </core-course-module-frame>
  `,
})
class Talk extends CoreCourseActivityFrameComponent {
  override readonly component = 'mod_forum';
  readonly reads = signal(0);
  /**
   * While set, every read that may go to the site throws it; a read of the cache alone ignores it.
   */
  error?: Error;
  offlineWork = false;
  /**
   * Makes a read from the site hang for good, as with a server that never answers.
   */
  isSiteSilent = false;

  protected override async read({ readingStrategy }: CoreReadOptions): Promise<CoreActivityContent> {
    // The frame's reload asks the cache first. That read succeeds only when there is unsent work;
    // otherwise it throws, and the frame goes on with the site's answer.
    if (readingStrategy !== ReadingStrategy.OnlyCache) {
      if (this.error) {
        throw this.error;
      }
      // When the site isn't silent this awaits false and goes on at once.
      await (this.isSiteSilent && new Promise(() => undefined));
      // Stands after the throw and the wait, so failed and hanging reads don't count.
      this.reads.update((count) => count + 1);
    } else if (!this.offlineWork) {
      throw new Error('The device knows nothing');
    }
    const activity = { id: 5, course: 20, coursemodule: 2030, name: 'Talk', intro: '<p>Say hello.</p>' };
    return { activity, hasOffline: this.offlineWork };
  }
}

describe('the frame of an activity', () => {
  setUpClient();

  async function open(prepare: (talk: Talk) => void = () => undefined): Promise<Talk> {
    await signIn(demoSite());
    const fixture = TestBed.createComponent(Talk);
    fixture.componentRef.setInput('module', { id: 2030, modname: 'forum', name: 'Talk', url: 'https://a.example/1' });
    fixture.componentRef.setInput('courseId', 20);
    // Runs before the wait below, which lets the component do its first read, so the fields set
    // here already apply to that read.
    prepare(fixture.componentInstance);
    await fixture.whenStable();
    return fixture.componentInstance;
  }

  // The popover opens some time after the click. Its rows are read only once a known entry is
  // visible, or the list could still be empty.
  async function menu(): Promise<string[]> {
    await page.getByRole('button', { name: 'More options' }).click();
    await expect.element(page.getByRole('link', { name: 'Open in browser' })).toBeVisible();
    return [...document.querySelectorAll('ion-popover ion-item')].map((item) => item.textContent?.trim() ?? '');
  }

  // Refresh needs a network and no unsent work, synchronising needs a network and unsent work, so
  // at most one of them is offered, and neither when offline.
  it.each([
    { state: 'online', offlineWork: false, online: true, entry: ['Refresh'] },
    { state: 'online with unsent work', offlineWork: true, online: true, entry: ['Synchronise now'] },
    { state: 'offline with unsent work', offlineWork: true, online: false, entry: [] },
  ])('offers what is possible $state, with its own entries in their place', async ({ offlineWork, online, entry }) => {
    await open((made) => (made.offlineWork = offlineWork));
    CoreApp.instance.setForceOffline(!online);
    // The frame asks for the state of the network again only when a change is reported, so forcing
    // the state isn't enough.
    window.dispatchEvent(new Event(online ? 'online' : 'offline'));

    const status = page.getByRole('status');
    await (offlineWork
      ? expect.element(status).toHaveTextContent("This forum has changes that haven't been sent yet.")
      : expect.element(status).not.toBeInTheDocument());
    // Entries stand by falling priority: Sort has 650 and synchronising 600, so Sort comes first
    // there, while Refresh is expected above it. Offline, Sort is left alone.
    const sorted = entry[0] === 'Refresh' ? [...entry, 'Sort'] : ['Sort', ...entry];
    expect(await menu()).toEqual(['Open in browser', 'Description', ...sorted]);
  });

  it('shows at once what was written, however slow the site is', async () => {
    const talk = await open();
    await expect.element(page.getByText('Read 1 times')).toBeVisible();
    // The cached read now reports unsent work, while the read from the site never ends.
    talk.offlineWork = talk.isSiteSilent = true;
    // Returns only because the frame doesn't wait for the site once it knows of unsent work;
    // otherwise the test would hang here.
    await talk.reload();
    await expect.element(page.getByText("This forum has changes that haven't been sent yet.")).toBeVisible();
  });

  it('says why there is nothing, and tries again', async () => {
    const talk = await open((made) => (made.error = new CoreError('The tide took it')));
    await expect.element(page.getByText('The tide took it')).toBeVisible();
    // Cleared before the click, so the second attempt succeeds. It still shows 1, because the
    // failed read threw before counting.
    talk.error = undefined;
    await page.getByRole('button', { name: 'Try again' }).click();
    await expect.element(page.getByText('Read 1 times')).toBeVisible();
  });

  it('that the site keeps closed leads back to the course, and has nothing to try again', async () => {
    // An error from the web service counts as closed, where trying again won't help. The course is
    // known to be 20, so the button names the course instead of just going back.
    await open((made) => (made.error = new CoreWSError({ errorcode: 'requireloginerror', message: 'Not open yet' })));
    await expect.element(page.getByText('Not open yet')).toBeVisible();
    await expect.element(page.getByRole('button', { name: 'Back to the course' })).toBeVisible();
    await expect.element(page.getByRole('button', { name: 'Try again' })).not.toBeInTheDocument();
  });

  it('ends every refresh, whatever fails, and keeps what it showed', async () => {
    const talk = await open();
    await expect.element(page.getByText('Read 1 times')).toBeVisible();
    const control = { complete: vi.fn() };
    await talk.doRefresh(control);
    await expect.element(page.getByText('Read 2 times')).toBeVisible();

    // From here on the site's reads fail, so the count has to stay at 2.
    talk.error = new CoreError('The tide took it');
    const done = vi.fn();
    await talk.doRefresh(control, done);
    // Once for each refresh, the failed one included; the second callback was passed only to the
    // failed one.
    expect(control.complete).toHaveBeenCalledTimes(2);
    expect(done).toHaveBeenCalledOnce();
    // Both icons turn into a spinner while the frame is busy, so this shows that the failure
    // didn't leave it busy.
    expect([talk.refreshIcon(), talk.syncIcon()]).toEqual(['refresh', 'sync']);
    await expect.element(page.getByText('Read 2 times')).toBeVisible();
  });
});
