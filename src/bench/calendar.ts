/*
 * Measures in the running app how long the calendar takes to show the month after the one on
 * screen, and how many frames come late while it does. `prepare` signs in, has the demo site fill
 * two months, reads the whole year once and cuts the network. Before a timed step, `standBefore`
 * brings the calendar to the empty month in front of the wanted one; `showNextMonth` is the step
 * itself. Events are counted in the whole document, so just one calendar may stand there at a
 * time.
 */
import { ApplicationRef, Component, ComponentRef, Type, createComponent, input } from '@angular/core';
import { AddonCalendarCalendarComponent } from '@/features/calendar/components/calendar/calendar';
import { AddonCalendar } from '@/features/calendar/services/calendar';
import { dateOf, startOfDay } from '@/features/calendar/services/event-time';
import { newFilter } from '@/features/calendar/services/event-types';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { Benchmark, compare } from './benchmark';

type Month = { year: number; month: number };

const YEAR = 2031;
/**
 * Months 3 and 7 have empty months before them. `standBefore` waits in months 2 and 6 until no
 * event is left on the page, and wouldn't come back if they had some.
 */
const FULL = { year: YEAR, month: 3, count: 500 };
const QUIET = { year: YEAR, month: 7, count: 20 };
/** The eye notices a frame that comes later than two others would have. */
const LONG_FRAME_MS = 50;

class App extends makeSingleton(ApplicationRef) {}

/** As many buttons as a month has, with words as long, and nothing else. */
@Component({
  selector: 'app-bench-grid',
  template: `
    <table>
      @for (cell of cells(); track $index) {
        <tr>
          @for (text of cell; track $index) {
            <td>
              <button type="button">{{ text }}</button>
            </td>
          }
        </tr>
      }
    </table>
  `,
})
class PlainGrid {
  /**
   * One inner array for each row of the table.
   */
  readonly cells = input.required<string[][]>();
}

type Calendar = AddonCalendarCalendarComponent;

const screens: ComponentRef<unknown>[] = [];

function clear(): void {
  // `splice(0)` empties the list while it gives its screens, so none is destroyed a second time by
  // a later call.
  screens.splice(0).forEach((screen) => screen.destroy());
}

function place<Screen>(type: Type<Screen>, inputs: Record<string, unknown>): ComponentRef<Screen> {
  const screen = createComponent(type, { environmentInjector: App.instance.injector });
  screens.push(screen);
  for (const [name, value] of Object.entries(inputs)) {
    // Before the view is attached: a required input has to have its value when the component is
    // first checked for changes.
    screen.setInput(name, value);
  }
  document.querySelector('ion-app')!.append(screen.location.nativeElement);
  // Without this the application wouldn't check the component for changes, and nothing would be
  // drawn in it.
  App.instance.attachView(screen.hostView);
  return screen;
}

const nextFrame = (): Promise<number> => new Promise((resolve) => requestAnimationFrame(resolve));
const countOf = (selector: string): number => document.querySelectorAll(selector).length;
const EVENTS = 'addon-calendar-calendar .addon-calendar-event';

/** Until so many elements have been painted: a frame is only on the screen when the next one begins. */
async function untilSeen(selector: string, count: number): Promise<void> {
  // Looks once a frame and has no time limit: with fewer elements than asked for it goes on
  // waiting.
  while (countOf(selector) < count) {
    await nextFrame();
  }
  // If the elements were there from the start, no frame has passed yet. The first callback runs
  // before its frame is painted, the second one after that.
  await nextFrame();
  await nextFrame();
}

/** A calendar that shows the month before another one, which has no events. */
async function standBefore(calendar: Calendar, { year, month }: Month): Promise<void> {
  // Doesn't step over the turn of a year: month 3 becomes 2, but month 1 would become 0. Callers
  // ask for month 2 or later.
  calendar.month.set({ year, month: month - 1, day: 1 });
  calendar.shown.clear();
  await calendar.shown.open();
  // Events of the month shown before must be gone, or `untilSeen` would count them and end the
  // next measurement at once.
  while (countOf(EVENTS)) {
    await nextFrame();
  }
  // Otherwise the next month would come from the memory: it was read with this one.
  AddonCalendar.instance.forgetRecentMonths();
}

/** Until the next month has what it shows of its events. */
async function showNextMonth(calendar: Calendar, events: number): Promise<void> {
  // Nothing here is awaited: that the month has come is read from the elements on the page.
  calendar.loadNext();
  await untilSeen(EVENTS, events);
}

async function showPlainGrid(cells: string[][]): Promise<void> {
  const grid = place(PlainGrid, { cells });
  await untilSeen('app-bench-grid button', cells.flat().length);
  // The grid is the last screen that was placed. It is taken off the list because it is destroyed
  // right here, within the measured time, and `clear` must not do it again.
  screens.pop();
  grid.destroy();
}

/** Signs in, and brings a year with a full and a quiet month on the device. */
async function prepare(url: string): Promise<Calendar> {
  const { token, privateToken } = await CoreSites.instance.getUserToken(url, 'student', 'school');
  await CoreSites.instance.getSite(await CoreSites.instance.newSite(url, token, privateToken));
  for (const fill of [FULL, QUIET]) {
    await fetch(`${url}/__control`, { method: 'POST', body: JSON.stringify({ calendar: { fill } }) });
  }
  // Month 13 is needed too: `countLongFrames` begins in month 1 and takes twelve steps.
  for (let month = 1; month <= 13; month++) {
    const { events } = await AddonCalendar.instance.getMonth(dateOf(startOfDay({ year: YEAR, month, day: 1 })));
    // 500 for month 3, 20 for month 7 and 0 for the others. Anything else would make the ratios
    // meaningless, so it stops the benchmark.
    const wanted = [FULL, QUIET].find((fill) => fill.month === month)?.count ?? 0;
    if (events.length !== wanted) {
      throw new Error(`Month ${month} has ${events.length} events`);
    }
  }
  // Not before all months have been read: from here on the calendar has to do with what the device
  // keeps, and no request gets into the measured time.
  CoreApp.instance.setForceOffline(true);
  const inputs = { initialYear: YEAR, initialMonth: 1, filter: newFilter() };
  return place(AddonCalendarCalendarComponent, inputs).instance;
}

function end(): void {
  clear();
  // The next benchmark signs in again and needs the network for it.
  CoreApp.instance.setForceOffline(false);
}

/** How many events a month names in its days. */
async function countShown(calendar: Calendar, month: Month): Promise<number> {
  // A month may name fewer events in its days than it has, so the number to wait for is taken from
  // the page. The first event and two more frames are taken as the sign that all of them stand
  // there.
  await standBefore(calendar, month);
  await showNextMonth(calendar, 1);
  return countOf(EVENTS);
}

export const benchmarks: Benchmark[] = [
  {
    name: `going to a month of ${FULL.count} events, from the device, against a plain grid of as many buttons`,
    atMost: 2,
    measure: async ({ site }) => {
      const calendar = await prepare(site);
      const count = await countShown(calendar, FULL);
      // The words for the plain grid are those of the real buttons; a button without text lends
      // its label.
      const texts = [...document.querySelectorAll('addon-calendar-calendar td button')].map(
        (button) => button.textContent.trim() || (button.getAttribute('aria-label') ?? ''),
      );
      // Seven buttons to a row, the last row taking what is left: 16 buttons would give 3 rows of
      // 7, 7 and 2.
      const cells = Array.from({ length: Math.ceil(texts.length / 7) }, (_, row) => texts.slice(row * 7, row * 7 + 7));
      const ratio = await compare(
        () => showNextMonth(calendar, count),
        () => showPlainGrid(cells),
        20,
        () => standBefore(calendar, FULL),
      );
      end();
      return ratio;
    },
  },
  {
    name: `going to a month of ${FULL.count} events, from the device, against one of ${QUIET.count}`,
    atMost: 3,
    measure: async ({ site }) => {
      const calendar = await prepare(site);
      const counts = [await countShown(calendar, FULL), await countShown(calendar, QUIET)];
      // `compare` prepares before each work and begins with the subject. The flag therefore turns
      // true before the full month and false before the quiet one, also in the rounds that only
      // warm up.
      let isFull = false;
      const ratio = await compare(
        () => showNextMonth(calendar, counts[0]),
        () => showNextMonth(calendar, counts[1]),
        20,
        () => standBefore(calendar, (isFull = !isFull) ? FULL : QUIET),
      );
      end();
      return ratio;
    },
  },
  {
    name: 'long frames while the calendar goes from month to month through a year',
    atMost: 0,
    measure: async ({ site }) => {
      const calendar = await prepare(site);
      // The machine may be busy with something else once.
      const rounds = [
        await countLongFrames(calendar),
        await countLongFrames(calendar),
        await countLongFrames(calendar),
      ];
      end();
      // The middle one of three: 0, 0 and 4 late frames count as 0.
      return rounds.sort((a, b) => a - b)[1];
    },
  },
];

/** As fast as somebody taps who looks for a date. */
async function countLongFrames(calendar: Calendar): Promise<number> {
  await standBefore(calendar, { year: YEAR, month: 2 });
  // Thirty frames for the work that the first month has left over, so that it isn't counted.
  for (let still = 0; still < 30; still++) {
    await nextFrame();
  }
  let last = await nextFrame();
  let long = 0;
  for (let month = 0; month < 12; month++) {
    calendar.loadNext();
    // Each month gets 15 frames, about a quarter of a second at 60 frames a second, before the
    // next tap.
    for (let frame = 0; frame < 15; frame++) {
      const now = await nextFrame();
      // A gap of 16 ms adds nothing and one of 67 ms adds 1. The work of `loadNext` falls into the
      // first gap after it, because `last` was taken before the call.
      long += now - last > LONG_FRAME_MS ? 1 : 0;
      last = now;
    }
  }
  return long;
}
