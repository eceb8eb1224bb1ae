/*
 * Checks that the synchronisation page shows refused work together with the place it belongs to.
 * The test signs in to the demo site, puts three entries into an outbox and marks them refused. It
 * then creates the real page and reads the cards it draws. The entries cover three cases of
 * `about`: a course with a module, a place given by name, and no place at all.
 */
import { TestBed } from '@angular/core/testing';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourses } from '@/core/courses/services/courses';
import { CoreOutbox } from '@/services/sync/outbox';
import { CoreInit } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { CoreSettingsSynchronizationPage } from './synchronization';

describe('The settings of synchronisation', () => {
  setUpClient();

  it('say where work belongs that a site has refused', async () => {
    await signIn(demoSite());
    const [course] = await CoreCourses.instance.getUserCourses();
    const sections = await CoreCourse.instance.getSections(course.id);
    const [module] = sections.flatMap(({ modules }) => modules);
    const outbox = new CoreOutbox<{ text: string }>('Notes');
    const about = { courseId: course.id, cmId: module.id, written: ['<p>Mine</p>'] };
    await outbox.put({ item: 1, key: 1, data: { text: 'Mine' }, about });
    // What belongs to no course must not seem to.
    await outbox.put({ item: 2, data: { text: '' }, about: { place: 'Ada', written: ['<p>A message</p>'] } });
    await outbox.put({ item: 3, data: { text: '' }, about: { written: ['<p>A comment</p>'] } });
    for (const entry of await outbox.list()) {
      await outbox.markRefused(entry, 'Closed');
    }

    // The page waits for `CoreInit` to be ready before it loads, so the processes that lead there
    // are started first.
    CoreInit.instance.executeInitProcesses();
    const page = TestBed.createComponent(CoreSettingsSynchronizationPage);
    document.body.append(page.nativeElement);
    await eventually(() => {
      const cards: HTMLElement[] = [...page.nativeElement.querySelectorAll('core-refused-work ion-card')];
      for (const words of [module.name, course.fullname, 'Mine', 'Closed']) {
        expect(cards[0]?.textContent).toContain(words);
      }
      // The second card is headed by the place it was given, and the third has no `h2`, so the
      // optional chain yields undefined.
      expect(cards.slice(1).map((card) => card.querySelector('h2')?.textContent.trim())).toEqual(['Ada', undefined]);
    });
    page.nativeElement.remove();
  });
});
