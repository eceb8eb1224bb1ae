/*
 * Measures how long a learner waits for the next page of a lesson that has been downloaded. The
 * lesson is first written to the demo site, then downloaded, and only then is the app taken
 * offline. One side presses the button of the real player, which stays open through all rounds.
 * The other reads the data of a page and shows its text in a small component that is destroyed
 * again. Both sides wait in the same way, until the title of the expected page can be read.
 */
import { ApplicationRef, Component, ComponentRef, Type, createComponent, input } from '@angular/core';
import { CoreCourseModulePrefetch } from '@/core/courses/services/module-prefetch-delegate';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { AddonModLessonPlayerPage } from '@/features/lesson/pages/player/player';
import { AddonModLesson } from '@/features/lesson/services/lesson';
import { getPageContents } from '@/features/lesson/services/question';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { Benchmark, compare } from './benchmark';

const COAST = 20;
const LESSON = 2176;
const PAGES = 200;

class App extends makeSingleton(ApplicationRef) {}

/** The text of a page, and nothing else. */
@Component({
  selector: 'app-bench-lesson-text',
  imports: [CoreFormatTextDirective],
  template: `
    <core-format-text
      component="mod_lesson"
      contextLevel="module"
      [text]="text()"
      [componentId]="cmId"
      [contextInstanceId]="cmId"
      [courseId]="courseId"
    />
  `,
})
class Text {
  readonly text = input.required<string>();
  protected readonly cmId = LESSON;
  protected readonly courseId = COAST;
}

/**
 * Gives the component to the caller, who has to destroy it. The inputs are set by name before the
 * view is attached, so that required ones have a value at the first change detection.
 */
function show(type: Type<unknown>, inputs: Record<string, unknown>): ComponentRef<unknown> {
  const screen = createComponent(type, { environmentInjector: App.instance.injector });
  for (const [name, value] of Object.entries(inputs)) {
    screen.setInput(name, value);
  }
  document.querySelector('ion-app')!.append(screen.location.nativeElement);
  App.instance.attachView(screen.hostView);
  return screen;
}

/** Without the pause that browsers make between timers. */
function nextTurn(): Promise<unknown> {
  const { port1, port2 } = new MessageChannel();
  return new Promise((resolve) => {
    // Setting onmessage also opens the port, so the message sent next arrives as a task of its
    // own. The browser can work in between, which a loop of resolved promises would not allow.
    port1.onmessage = resolve;
    port2.postMessage(0);
  });
}

/** Until a text can be read in its place. */
async function untilShown(place: string, text: string): Promise<void> {
  // A text that is still hidden does not count, even if its words are already in the document. The
  // place keeps the player and the reference apart, as both show the same titles.
  const isShown = (): boolean =>
    [...document.querySelectorAll(`${place} core-format-text:not(.opacity-hide)`)].some((one) =>
      one.textContent?.includes(text),
    );
  while (!isShown()) {
    await nextTurn();
  }
}

/**
 * The full stop matters, because the wait looks for this text within a larger one. Without it,
 * page 1 would also be found in "Light number 10".
 */
const nameOf = (page: number): string => `Light number ${page}.`;

/** Writes a long lesson, signs in and downloads it. */
async function prepare(url: string): Promise<void> {
  const pages = Array.from({ length: PAGES }, (_, index) => ({
    kind: 'content',
    title: nameOf(index),
    contents: `<h3>${nameOf(index)}</h3><p>It can be seen from <em>${index + 5}</em> miles.</p>`,
    answers: [{ answer: 'Next', jump: 'next' }],
  }));
  // The settings allow the lesson to be used offline and to be taken again.
  const command = { activity: { id: LESSON, settings: { pages, offline: true, progress: true, retake: true } } };
  // The lesson has to be on the site before it is downloaded below, or the device would hold
  // different pages.
  await fetch(`${url}/__control`, { method: 'POST', body: JSON.stringify(command) });
  const { token, privateToken } = await CoreSites.instance.getUserToken(url, 'student', 'school');
  await CoreSites.instance.newSite(url, token, privateToken);
  const module = await CoreCourse.instance.getModule(LESSON, COAST);
  await CoreCourseModulePrefetch.instance.downloadModule(module, COAST);
}

export const benchmarks: Benchmark[] = [
  {
    name: `the next page of a lesson of ${PAGES} pages, offline, against reading one record and showing its text`,
    atMost: 2,
    measure: async ({ site }) => {
      await prepare(site);
      CoreApp.instance.setForceOffline(true);
      const options = { readingStrategy: ReadingStrategy.PreferCache };
      // With this strategy the lesson and its pages can come from what the download stored, as the
      // app is offline by now.
      const lesson = await AddonModLesson.instance.getLesson(COAST, LESSON, options);
      const pages = await AddonModLesson.instance.getPages(lesson, options);
      const player = show(AddonModLessonPlayerPage, { lessonId: lesson.id, courseId: COAST });
      // The player must have reached its first page before its button can be pressed for the
      // second.
      await untilShown('page-addon-mod-lesson-player', nameOf(0));

      // Each side counts its own pages, and both start at index 0. The number is raised before it
      // is used, so the first round shows page 1 and no page is shown twice. All rounds together
      // must stay below the 200 pages, since pages[read] has nothing beyond index 199.
      let page = 0;
      let read = 0;
      // Kept outside the measured function, so that the step between the rounds can destroy the
      // component.
      let text: ComponentRef<unknown> | undefined;
      const ratio = await compare(
        async () => {
          document
            .querySelector<HTMLElement>('page-addon-mod-lesson-player .addon-mod_lesson-pagebuttons ion-button')!
            .click();
          // The title of the new page is awaited, and it differs from the one on the screen. The
          // old page can therefore not end the wait.
          await untilShown('page-addon-mod-lesson-player', nameOf(++page));
        },
        async () => {
          const data = await AddonModLesson.instance.getPageData(lesson, pages[++read].id, options);
          text = show(Text, { text: getPageContents(data) });
          await untilShown('app-bench-lesson-text', nameOf(read));
        },
        50,
        async () => {
          // There may be no reference text yet when this step runs. Once destroyed, an old text
          // cannot be mistaken for the new one.
          text?.destroy();
          // What the page before still has to do is not part of the next one.
          await new Promise((resolve) => setTimeout(resolve, 20));
        },
      );
      // The player closes while the app is still offline, and the network comes back only for what
      // follows.
      player.destroy();
      CoreApp.instance.setForceOffline(false);
      return ratio;
    },
  },
];
