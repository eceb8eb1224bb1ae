/*
 * Measures whether a very large glossary opens as fast as a small one and scrolls without late
 * frames. Signing in reads both glossaries in full, so that they can be opened offline afterwards.
 * One screen at a time is put into the running app and remembered in shown, and clear has to
 * remove it before the next one is made. Both the wait for a full screen and the count of long
 * frames go by animation frames and look at the drawn texts in the document.
 */
import { ApplicationRef, Component, ComponentRef, createComponent, input, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreCourse } from '@/core/courses/services/course';
import type { CoreCourseModuleRecord } from '@/core/courses/services/records';
import { AddonModGlossaryIndexComponent } from '@/features/glossary/components/index/index';
import { AddonModGlossary } from '@/features/glossary/services/glossary';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { Benchmark, compare } from './benchmark';

const LIBRARY = 90;
/** Two glossaries of the library, and how many entries they have. */
const LARGE = { cmId: 9008, count: 5000 };
/**
 * A hundredth of the large one, so work that grows with the number of entries shows clearly in the
 * ratio.
 */
const SMALL = { cmId: 9018, count: 50 };
const LONG_FRAME_MS = 50;
const PIXELS_PER_FRAME = 200;

class App extends makeSingleton(ApplicationRef) {}

/** The list of a glossary without anything beside it. */
@Component({
  selector: 'app-bench-glossary',
  imports: [AddonModGlossaryIndexComponent, IonContent],
  template: `
    <ion-content>
      <addon-mod-glossary-index [module]="module()" [courseId]="courseId" />
    </ion-content>
  `,
  providers: [{ provide: CoreSplitViewComponent, useValue: { openPage: signal(undefined) } }],
})
class GlossaryScreen {
  readonly module = input.required<CoreCourseModuleRecord>();
  protected readonly courseId = LIBRARY;
}

/**
 * The screen that is in the page now. show overwrites it without destroying the one before, so
 * every showing needs a clear after it.
 */
let shown: ComponentRef<unknown> | undefined;

function clear(): void {
  // Without a screen this does nothing, so it can be called once more after the last round.
  shown?.destroy();
  shown = undefined;
}

const frame = (): Promise<number> => new Promise((resolve) => requestAnimationFrame(resolve));

/**
 * Looked up anew in each call, as entries are added while the list is drawn. They come in document
 * order, which makes the last one the end of what is drawn.
 */
const texts = () => [...document.querySelectorAll('addon-mod-glossary-index .list core-format-text')];

/** Until the screen is full of entries that can be read. */
async function show(module: CoreCourseModuleRecord): Promise<void> {
  const screen = (shown = createComponent(GlossaryScreen, { environmentInjector: App.instance.injector }));
  // A required input must have its value before the first change detection, which can come as soon
  // as the view is attached.
  screen.setInput('module', module);
  document.querySelector('ion-app')!.append(screen.location.nativeElement);
  App.instance.attachView(screen.hostView);
  // Full means that the last text drawn begins below the window and that none of them is still
  // hidden. An empty list is not full.
  const isFull = (): boolean => {
    const drawn = texts();
    const last = drawn.at(-1)?.getBoundingClientRect();
    return !!last && last.top > innerHeight && drawn.every((text) => !text.classList.contains('opacity-hide'));
  };
  while (!isFull()) {
    await frame();
  }
}

/** Signs in, and puts a glossary on the device as a download does. */
async function prepare(url: string): Promise<void> {
  const { token, privateToken } = await CoreSites.instance.getUserToken(url, 'archivist', 'school');
  await CoreSites.instance.newSite(url, token, privateToken);
  for (const { cmId, count } of [LARGE, SMALL]) {
    const glossary = await AddonModGlossary.instance.getGlossary(LIBRARY, cmId);
    const entries = await AddonModGlossary.instance.getAllEntries(glossary, 'letter');
    // Both the ratio and the names of the benchmarks rest on these counts, so other data on the
    // site ends the run here.
    if (entries.length !== count) {
      throw new Error(`The glossary has ${entries.length} entries instead of ${count}.`);
    }
  }
}

export const benchmarks: Benchmark[] = [
  {
    name: `opening a glossary of ${LARGE.count} entries from the device until it can be used, against one of ${SMALL.count}`,
    atMost: 1.5,
    measure: async ({ site }) => {
      await prepare(site);
      // The modules are read before the app goes offline, and outside the measured time.
      const modules = [LARGE, SMALL].map(({ cmId }) => CoreCourse.instance.getModule(cmId, LIBRARY));
      const [large, small] = await Promise.all(modules);
      CoreApp.instance.setForceOffline(true);
      const ratio = await compare(
        () => show(large),
        () => show(small),
        15,
        async () => clear(),
      );
      // The last screen goes before the network comes back, so that it cannot start requests of
      // its own.
      clear();
      CoreApp.instance.setForceOffline(false);
      return ratio;
    },
  },
  {
    name: `long frames while a glossary of ${LARGE.count} entries is scrolled to its end`,
    atMost: 0,
    measure: async ({ site }) => {
      await prepare(site);
      const module = await CoreCourse.instance.getModule(LARGE.cmId, LIBRARY);
      // One round without long frames is enough, as no later one could be better. Counts of 2 and
      // 0 end after two rounds with 0, while 2, 1 and 3 give 1, which is over the limit.
      const counts: number[] = [];
      // The machine may be busy with something else once.
      while (counts.length < 3 && !counts.includes(0)) {
        await show(module);
        counts.push(await countLongFrames());
        clear();
      }
      return Math.min(...counts);
    },
  },
];

async function countLongFrames(): Promise<number> {
  const scroller = await document
    .querySelector<HTMLIonContentElement>('app-bench-glossary ion-content')!
    .getScrollElement();
  let last = await frame();
  let long = 0;
  // Sixty frames in a row without movement mean the end, about a second on a screen with 60 frames
  // a second. When more entries are drawn in that time, the list moves again and the count goes
  // back to 0.
  for (let still = 0; still < 60;) {
    const before = scroller.scrollTop;
    // Past the end the browser keeps the largest possible position, and this is how the loop
    // notices that it has arrived.
    scroller.scrollTop += PIXELS_PER_FRAME;
    const now = await frame();
    // The time between two frames also holds the drawing that the scroll step set off.
    long += now - last > LONG_FRAME_MS ? 1 : 0;
    last = now;
    still = scroller.scrollTop === before ? still + 1 : 0;
  }
  // Needs every entry to be in the document at the end. Otherwise the scrolling stopped at a part
  // of the list, and its count says nothing about the whole.
  if (texts().length < LARGE.count) {
    throw new Error(`Only ${texts().length} entries were scrolled through.`);
  }
  return long;
}
