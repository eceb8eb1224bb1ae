/*
 * Measures how long the dashboard takes offline until the names of its courses can be read,
 * against a page that reads the courses from the cache and draws an empty card for each. `open`
 * shows either page, waits for its elements and takes it away again. The first opening is online
 * and not measured: it brings on the device what the later ones need.
 */
import { ApplicationRef, Component, Type, createComponent, signal } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { CoreCoursesDashboardPage } from '@/core/courses/pages/dashboard/dashboard';
import { CoreCourses } from '@/core/courses/services/courses';
import { CoreCoursesHelper } from '@/core/courses/services/courses-helper';
import { forgetChoices } from '@/features/blocks/choices';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { Benchmark, compare } from './benchmark';

class App extends makeSingleton(ApplicationRef) {}

/** One read from the device, and a card for each course. */
@Component({
  selector: 'app-bench-cards',
  imports: [IonCard, IonContent, IonHeader, IonTitle, IonToolbar],
  template: `
    <ion-header>
      <ion-toolbar><ion-title>Courses</ion-title></ion-toolbar>
    </ion-header>
    <ion-content>
      @for (id of ids(); track id) {
        <ion-card class="ready" />
      }
    </ion-content>
  `,
})
class EmptyCards {
  protected readonly ids = signal<number[]>([]);

  constructor() {
    // The read begins with the page and nobody waits for it here; `open` notices its end by the
    // cards that appear.
    void CoreCourses.instance
      .getUserCourses({ readingStrategy: ReadingStrategy.OnlyCache })
      .then((courses) => this.ids.set(courses.map(({ id }) => id)));
  }
}

/**
 * A name counts once its text is no longer hidden, not when its element is created.
 */
const NAMES = 'addon-block-myoverview .name core-format-text:not(.opacity-hide)';

export const benchmarks: Benchmark[] = [
  {
    name: 'opening the dashboard offline until its courses can be read, against one read from the device plus empty cards',
    atMost: 2,
    measure: async ({ site }) => {
      const { token, privateToken } = await CoreSites.instance.getUserToken(site, 'student', 'school');
      await CoreSites.instance.newSite(site, token, privateToken);
      // The number of courses is the number of names, or cards, to wait for. With no courses
      // `open` wouldn't wait at all.
      const { length } = await CoreCourses.instance.getUserCourses();
      // The first time all of it comes from the site, pictures included.
      await open(CoreCoursesDashboardPage, NAMES, length, 3000);
      // Only after the dashboard has been open once with the network.
      CoreApp.instance.setForceOffline(true);
      const ratio = await compare(
        () => open(CoreCoursesDashboardPage, NAMES, length),
        () => open(EmptyCards, '.ready.hydrated', length),
        20,
        // What is in memory is gone when the app is opened.
        async () => {
          // Runs before both works, though just the dashboard profits from what is forgotten here.
          // It isn't part of the measured time.
          CoreCoursesHelper.instance.forget();
          forgetChoices();
        },
      );
      // The setting belongs to the whole app, so it would stay for whatever runs next.
      CoreApp.instance.setForceOffline(false);
      return ratio;
    },
  },
];

/** Shows a page until it has as many elements as are wanted. */
async function open(page: Type<unknown>, selector: string, count: number, stay = 0): Promise<void> {
  const screen = createComponent(page, { environmentInjector: App.instance.injector });
  const element: HTMLElement = screen.location.nativeElement;
  // The class gives the element the place and size that the framework gives its pages.
  element.classList.add('ion-page');
  element.style.background = 'white';
  document.querySelector('ion-app')!.append(element);
  App.instance.attachView(screen.hostView);
  while (element.querySelectorAll(selector).length < count) {
    // A timer and not a frame: the page is looked at more often than the screen is drawn, and the
    // work of the page gets its turn in between.
    await new Promise((resolve) => setTimeout(resolve));
  }
  // People see it when the browser has drawn it.
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  // With 0 this costs one more turn of the timers, for both pages alike. The 3000 of the first
  // opening leave time for pictures to arrive.
  await new Promise((resolve) => setTimeout(resolve, stay));
  screen.destroy();
  element.remove();
}
