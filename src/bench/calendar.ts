import { ApplicationRef, Component, ComponentRef, Type, createComponent, input } from '@angular/core';
import { AddonCalendarCalendarComponent } from '@/features/calendar/components/calendar/calendar';
import { AddonCalendar } from '@/features/calendar/services/calendar';
import { dateOf, startOfDay } from '@/features/calendar/services/event-time';
import { newFilter } from '@/features/calendar/services/event-types';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { Benchmark, compare } from './benchmark';

const YEAR = 2031;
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
  readonly cells = input.required<string[][]>();
}

let shown: ComponentRef<unknown> | undefined;

function clear(): void {
  shown?.destroy();
  shown = undefined;
}

function place<Screen>(type: Type<Screen>, inputs: Record<string, unknown>): ComponentRef<Screen> {
  const screen = createComponent(type, { environmentInjector: App.instance.injector });
  shown = screen;
  for (const [name, value] of Object.entries(inputs)) {
    screen.setInput(name, value);
  }
  document.querySelector('ion-app')!.append(screen.location.nativeElement);
  App.instance.attachView(screen.hostView);
  return screen;
}

const nextFrame = (): Promise<number> => new Promise((resolve) => requestAnimationFrame(resolve));
const countOf = (selector: string): number => document.querySelectorAll(selector).length;

/** Until the month has all its days, and on them what it shows of the events. */
async function showMonth({ year, month }: { year: number; month: number }, events: number): Promise<void> {
  const { instance } = place(AddonCalendarCalendarComponent, {
    initialYear: year,
    initialMonth: month,
    filter: newFilter(),
  });
  void instance.shown.open();
  while (countOf('addon-calendar-calendar .addon-calendar-event') < events) {
    await nextFrame();
  }
}

async function showPlainGrid(cells: string[][]): Promise<void> {
  place(PlainGrid, { cells });
  while (!countOf('app-bench-grid button')) {
    await nextFrame();
  }
}

/** Signs in, and brings a full and a quiet month on the device. Gives how many events each names. */
async function prepare(url: string): Promise<{ full: number; quiet: number; cells: string[][] }> {
  const { token, privateToken } = await CoreSites.instance.getUserToken(url, 'student', 'school');
  await CoreSites.instance.getSite(await CoreSites.instance.newSite(url, token, privateToken));
  for (const fill of [FULL, QUIET]) {
    await fetch(`${url}/__control`, { method: 'POST', body: JSON.stringify({ calendar: { fill } }) });
  }
  const counts: number[] = [];
  let cells: string[][] = [];
  for (const month of [FULL, QUIET]) {
    const { events } = await AddonCalendar.instance.getMonth(month);
    if (events.length !== month.count) {
      throw new Error(`The month has ${events.length} events`);
    }
    await showMonth(month, 1);
    counts.push(countOf('addon-calendar-calendar .addon-calendar-event'));
    if (month === FULL) {
      const buttons = [...document.querySelectorAll('addon-calendar-calendar td button')];
      const texts = buttons.map((button) => button.textContent.trim() || (button.getAttribute('aria-label') ?? ''));
      cells = Array.from({ length: Math.ceil(texts.length / 7) }, (_, row) => texts.slice(row * 7, row * 7 + 7));
    }
    clear();
  }
  for (let month = 1; month <= 13; month++) {
    await AddonCalendar.instance.getMonth(dateOf(startOfDay({ year: YEAR, month, day: 1 })));
  }
  CoreApp.instance.setForceOffline(true);
  return { full: counts[0], quiet: counts[1], cells };
}

export const benchmarks: Benchmark[] = [
  {
    name: `a month of ${FULL.count} events from the device, against a plain grid of as many buttons`,
    atMost: 2,
    measure: async ({ site }) => {
      const { full, cells } = await prepare(site);
      const ratio = await compare(
        () => showMonth(FULL, full),
        () => showPlainGrid(cells),
        20,
        async () => clear(),
      );
      clear();
      CoreApp.instance.setForceOffline(false);
      return ratio;
    },
  },
  {
    name: `a month of ${FULL.count} events from the device, against one of ${QUIET.count}`,
    atMost: 3,
    measure: async ({ site }) => {
      const { full, quiet } = await prepare(site);
      const ratio = await compare(
        () => showMonth(FULL, full),
        () => showMonth(QUIET, quiet),
        20,
        async () => clear(),
      );
      clear();
      CoreApp.instance.setForceOffline(false);
      return ratio;
    },
  },
  {
    name: 'long frames while the calendar goes from month to month through a year',
    atMost: 0,
    measure: async ({ site }) => {
      await prepare(site);
      // The machine may be busy with something else once.
      const rounds = [await countLongFrames(), await countLongFrames(), await countLongFrames()];
      clear();
      CoreApp.instance.setForceOffline(false);
      return rounds.sort((a, b) => a - b)[1];
    },
  },
];

/** As fast as somebody taps who looks for a date. */
async function countLongFrames(): Promise<number> {
  clear();
  const { instance } = place(AddonCalendarCalendarComponent, {
    initialYear: YEAR,
    initialMonth: 1,
    filter: newFilter(),
  });
  await instance.shown.open();
  for (let still = 0; still < 30; still++) {
    await nextFrame();
  }
  let last = await nextFrame();
  let long = 0;
  for (let month = 0; month < 12; month++) {
    instance.loadNext();
    for (let frame = 0; frame < 15; frame++) {
      const now = await nextFrame();
      long += now - last > LONG_FRAME_MS ? 1 : 0;
      last = now;
    }
  }
  return long;
}
