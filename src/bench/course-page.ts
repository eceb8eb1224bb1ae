/*
 * Measures a large course page in two ways: the time until all of its modules stand there, against
 * the same rows made of plain framework items, and the late frames while it is scrolled. `signIn`
 * comes first, because it opens the session, reads the course once and registers the downloads
 * that the rows offer. `show` lays a screen over the page and `untilDrawn` watches its elements;
 * the caller has to take the screen away with `remove`.
 */
import { ApplicationRef, Component, Type, createComponent, signal, viewChild } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { CoreCourseFormatComponent } from '@/core/courses/components/format/format';
import { CoreCourseHelper } from '@/core/courses/services/course-helper';
import { CoreCourses } from '@/core/courses/services/courses';
import { CoreCourseModulePrefetch } from '@/core/courses/services/module-prefetch-delegate';
import type { CoreCourseRecord, CoreCourseSectionRecord } from '@/core/courses/services/records';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { Benchmark, BenchmarkContext, compare } from './benchmark';

/** 40 sections with 600 modules. */
const COURSE = 90;
/**
 * Has to be the number that the demo course really has: with fewer, `untilDrawn` would wait
 * without end and `countLongFrames` would throw.
 */
const MODULES = 600;
/** The eye notices a frame that comes later than two others would have. */
const LONG_FRAME_MS = 50;
const PIXELS_PER_FRAME = 60;

class App extends makeSingleton(ApplicationRef) {}

@Component({
  selector: 'app-bench-course',
  imports: [CoreCourseFormatComponent, IonContent],
  template: `
    <ion-content>
      @if (course(); as shown) {
        <core-course-format [course]="shown" [sections]="sections()" [downloadEnabled]="true" />
      }
    </ion-content>
  `,
})
class CourseScreen {
  /**
   * Nothing of the page is created until there is a course.
   */
  readonly course = signal<CoreCourseRecord | undefined>(undefined);
  readonly sections = signal<readonly CoreCourseSectionRecord[]>([]);
  /**
   * Undefined until the course is set and the view has been checked for changes.
   */
  readonly contents = viewChild(CoreCourseFormatComponent);
}

/** The same sections and modules as the framework's own rows. */
@Component({
  selector: 'app-bench-rows',
  imports: [IonContent, IonIcon, IonItem, IonItemDivider, IonLabel],
  template: `
    <ion-content>
      @for (section of sections(); track section.id) {
        <ion-item-divider>
          <ion-label>{{ section.name }}</ion-label>
          <ion-icon slot="end" name="cloud-download" />
        </ion-item-divider>
        @for (module of section.modules; track module.id) {
          <ion-item button>
            <img slot="start" width="24" height="24" alt="" [src]="module.modicon" />
            <ion-label>{{ module.name }}</ion-label>
            <ion-icon slot="end" name="cloud-download" />
          </ion-item>
        }
      }
    </ion-content>
  `,
})
class PlainRows {
  readonly sections = signal<readonly CoreCourseSectionRecord[]>([]);
}

async function signIn({ site }: BenchmarkContext): Promise<void> {
  const { token, privateToken } = await CoreSites.instance.getUserToken(site, 'archivist', 'school');
  await CoreSites.instance.newSite(site, token, privateToken);
  // This first read is not measured; the later ones ask for the same course.
  const { sections } = await open();
  const downloads = CoreCourseModulePrefetch.instance;
  // Every row offers its download, also of types that can't be downloaded yet.
  for (const modName of new Set(sections.flatMap(({ modules }) => modules).map(({ modname }) => modname))) {
    // The `Set` leaves one handler for each type of module, however many of the 600 modules share
    // it.
    downloads.registerHandler({ name: modName, modName, component: `mod_${modName}`, isEnabled: () => true });
  }
  await downloads.updateHandlers();
}

const open = async () => ({
  course: await CoreCourses.instance.getCourse(COURSE),
  sections: await CoreCourseHelper.instance.getSectionsToShow(COURSE),
});

/** Puts a screen over the page, and gives its component and a way to take it away. */
function show<Screen>(type: Type<Screen>): { screen: Screen; element: HTMLElement; remove(): void } {
  const component = createComponent(type, { environmentInjector: App.instance.injector });
  App.instance.attachView(component.hostView);
  // The component is drawn in a fixed box that covers the window, so the page below has no part in
  // its layout.
  const frame = document.createElement('div');
  frame.style.cssText = 'position: fixed; inset: 0; z-index: 1; background: white';
  frame.append(component.location.nativeElement);
  document.body.append(frame);
  return {
    screen: component.instance,
    element: frame,
    remove: () => {
      component.destroy();
      // Angular doesn't know the box around the component, so it has to be taken away by hand.
      frame.remove();
    },
  };
}

const frame = (): Promise<number> => new Promise((resolve) => requestAnimationFrame(resolve));

/** Until a number of rows stand there with their final layout. */
async function untilDrawn(element: HTMLElement, selector: string, count: number): Promise<void> {
  // Looks once a frame, and accepts more rows than asked for. It has no time limit.
  while (element.querySelectorAll(selector).length < count) {
    await frame();
  }
  // Asking for the position makes the browser lay out the rows now, so that this work is part of
  // the measured time.
  element.querySelector('ion-content')?.getBoundingClientRect();
}

export const benchmarks: Benchmark[] = [
  {
    name: `a course with 40 sections and ${MODULES} modules from the cache, until all stand there, against plain framework items`,
    atMost: 1.5,
    measure: async (context) => {
      await signIn(context);
      const { sections } = await open();
      // Shared by both works and the preparation: each work leaves its screen standing, and the
      // next preparation takes it away outside of the measured time.
      let shown: ReturnType<typeof show> | undefined;
      return compare(
        async () => {
          const { screen, element, remove } = show(CourseScreen);
          shown = { screen, element, remove };
          // Read again within the measured time, because opening the course from the cache is part
          // of what is compared. The plain rows get sections that were read before.
          const contents = await open();
          // Before the course: setting the course is what creates the list, which then begins with
          // its sections.
          screen.sections.set(contents.sections);
          screen.course.set(contents.course);
          // `contents` is undefined before the list has been drawn. Without this wait the loop
          // below could end at once, with nothing loaded.
          await untilDrawn(element, '.core-course-module-handler', 1);
          // The list grows in portions, so it is asked for more until it has no more to give.
          while (screen.contents()?.canLoadMore()) {
            await screen.contents()?.showMoreActivities();
          }
          await untilDrawn(element, '.core-course-module-handler', MODULES);
        },
        async () => {
          const { screen, element, remove } = show(PlainRows);
          shown = { screen, element, remove };
          screen.sections.set(sections);
          // The framework sets `hydrated` on an item once it has drawn itself; before that the row
          // is just an empty element.
          await untilDrawn(element, 'ion-item.hydrated', MODULES);
        },
        8,
        async () => {
          // Nothing to remove before the very first work. The pause lets the clearing up end
          // before the clock starts.
          shown?.remove();
          await new Promise((resolve) => setTimeout(resolve, 300));
        },
        2,
      );
    },
  },
  {
    name: `long frames while a course of ${MODULES} modules is scrolled from its top to its end`,
    atMost: 0,
    measure: async (context) => {
      await signIn(context);
      // The machine may be busy with something else once.
      const rounds = [await countLongFrames(), await countLongFrames(), await countLongFrames()];
      // The middle one of three rounds, so a single disturbed round doesn't decide.
      return rounds.sort((a, b) => a - b)[1];
    },
  },
];

async function countLongFrames(): Promise<number> {
  const { screen, element, remove } = show(CourseScreen);
  const { course, sections } = await open();
  screen.sections.set(sections);
  screen.course.set(course);
  await untilDrawn(element, '.core-course-module-handler', 1);
  // The first portion of rows gets two seconds to settle, so that its drawing isn't counted as
  // scrolling.
  await new Promise((resolve) => setTimeout(resolve, 2000));
  // The content scrolls in an element inside of it, which it has to be asked for.
  const scroller = await element.querySelector('ion-content')!.getScrollElement();

  let long = 0;
  let last = await frame();
  // Ends after 60 frames in a row without movement. Reaching the end of the rows once isn't
  // enough, as more of them may still be loading.
  for (let still = 0; still < 60;) {
    const before = scroller.scrollTop;
    scroller.scrollTop += PIXELS_PER_FRAME;
    // From 120 to 180 pixels sets the count back to 0. At the end the browser keeps the old
    // position, both values are equal, and the count goes up by 1.
    still = scroller.scrollTop === before ? still + 1 : 0;
    const now = await frame();
    long += now - last > LONG_FRAME_MS ? 1 : 0;
    last = now;
  }
  // A course that stopped loading halfway would have had less to draw and a better result, so the
  // number of rows is checked.
  const rows = element.querySelectorAll('.core-course-module-handler').length;
  // Before the check, so that the screen is gone also when it throws.
  remove();
  if (rows < MODULES) {
    throw new Error(`Only ${rows} modules were scrolled through.`);
  }
  return long;
}
