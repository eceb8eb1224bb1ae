/*
 * Measures how long a page of database entries takes when a template with placeholders draws it,
 * against the same HTML given as one ready text. `FIELDS` feeds both sides: its `content` goes
 * into the entries and its `html` into the ready text, so the two must agree for the comparison to
 * be fair. Both components tell by `rendered` that they are done, which is what `show` waits for.
 */
import { ApplicationRef, Component, Type, createComponent, input, output } from '@angular/core';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { AddonModDataTemplateComponent } from '@/features/data/components/template/template';
import type { AddonModDataEntry, AddonModDataField, AddonModDataRecord } from '@/features/data/services/data-records';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { Benchmark, compare } from './benchmark';

const ENTRIES = 50;

/** A value of each type that has words in it, and what stands there when it is shown. */
const FIELDS = [
  { type: 'text', content: 'Shore crab', html: 'Shore crab' },
  { type: 'number', content: '14', html: '14' },
  { type: 'date', content: '1798718400', html: '31 December 2026' },
  { type: 'menu', content: 'Windy', html: 'Windy' },
  { type: 'radiobutton', content: 'Low', html: 'Low' },
  { type: 'checkbox', content: 'Limpets##Seaweed', html: 'Limpets<br>Seaweed' },
  { type: 'multimenu', content: 'Lens##Net', html: 'Lens<br>Net' },
  {
    type: 'textarea',
    content: '<p>Under <strong>every</strong> stone.</p>',
    html: '<p>Under <strong>every</strong> stone.</p>',
  },
  {
    type: 'url',
    content: 'https://tides.example/',
    html: '<a href="https://tides.example/">https://tides.example/</a>',
  },
  { type: 'latlong', content: '54.78', html: '<a href="https://maps.example/?q=54.78,0">54.78°N 0°E</a>' },
];

/**
 * A placeholder finds its field by name, so the names here and in `fields` have to be the same:
 * `[[Field 0]]` belongs to the first field, whose id is 1.
 */
const ROWS = FIELDS.map((_, index) => `<tr><th>Field ${index}</th><td>[[Field ${index}]]</td></tr>`).join('');
const TEMPLATE = `<div class="entry"><h4>An entry</h4><table><tbody>${ROWS}</tbody></table></div>`;

/**
 * The ids begin with 1, as do the keys of `contents` in `makeEntries`: the value at place 0
 * belongs to field 1.
 */
const fields: AddonModDataField[] = FIELDS.map(({ type }, index) => ({
  id: index + 1,
  type,
  name: `Field ${index}`,
  param1: '1',
}));
/**
 * Has just the properties given here; the cast hides from the compiler that a whole record may
 * have more.
 */
const database = { id: 1, course: 2, coursemodule: 3, name: 'Entries', listtemplate: TEMPLATE } as AddonModDataRecord;

/** New ones each time: what was drawn once isn't known. */
function makeEntries(): AddonModDataEntry[] {
  return Array.from({ length: ENTRIES }, (_, index) => ({
    id: index + 1,
    userid: 3,
    fullname: 'Maya Okafor',
    groupid: 0,
    timecreated: 0,
    timemodified: 0,
    approved: true,
    canmanageentry: false,
    contents: Object.fromEntries(FIELDS.map(({ content }, place) => [place + 1, { fieldid: place + 1, content }])),
  }));
}

/**
 * Puts each value in its place, so `[[Field 1]]` becomes 14. The value is given by a function
 * because `replace` would read a dollar sign in a plain string as a pattern. One replacement is
 * enough, as each placeholder stands in the template once.
 */
const wholeText = Array.from({ length: ENTRIES }, () =>
  FIELDS.reduce((html, { html: value }, index) => html.replace(`[[Field ${index}]]`, () => value), TEMPLATE),
).join('');

class App extends makeSingleton(ApplicationRef) {}

@Component({
  selector: 'app-bench-entries',
  imports: [AddonModDataTemplateComponent],
  template: `
    <addon-mod-data-template
      mode="list"
      [database]="database"
      [fields]="fields"
      [entries]="entries"
      (rendered)="rendered.emit()"
    />
  `,
})
class Entries {
  readonly rendered = output();
  protected readonly database = database;
  protected readonly fields = fields;
  /**
   * Made with the component, so each screen has entries of its own.
   */
  protected readonly entries = makeEntries();
}

@Component({
  selector: 'app-bench-whole',
  imports: [CoreFormatTextDirective],
  template: `
    <core-format-text
      component="mod_data"
      contextLevel="module"
      [text]="text()"
      [componentId]="3"
      [contextInstanceId]="3"
      [courseId]="2"
      (afterRender)="rendered.emit()"
    />
  `,
})
class Whole {
  /**
   * Each round gets the same string here, unlike the entries of the other side.
   */
  readonly text = input(wholeText);
  readonly rendered = output();
}

/** Until all of it stands in its place. Gives a way to take it away. */
async function show(type: Type<Entries | Whole>): Promise<() => void> {
  const screen = createComponent(type, { environmentInjector: App.instance.injector });
  const element: HTMLElement = screen.location.nativeElement;
  // Subscribed before the view is attached: an output keeps nothing for those who come later, and
  // `show` would wait without end if it missed the event.
  const rendered = new Promise<void>((resolve) => screen.instance.rendered.subscribe(resolve));
  document.querySelector('ion-app')!.append(element);
  App.instance.attachView(screen.hostView);
  await rendered;
  // Texts inside may still be hidden after the event, so it alone doesn't end the measurement.
  while (element.querySelector('.opacity-hide')) {
    await new Promise((resolve) => setTimeout(resolve));
  }
  // The textarea field has the one bold word of an entry, so 50 entries have 50 of them. This
  // holds for both sides and shows that neither has left something out.
  if (element.querySelectorAll('td strong').length !== ENTRIES) {
    throw new Error('Not all entries are there');
  }
  // Makes the browser lay it all out before the clock stops.
  element.getBoundingClientRect();
  // Taking the screen away is left to the caller, to keep it out of the measured time.
  return () => {
    screen.destroy();
    element.remove();
  };
}

export const benchmarks: Benchmark[] = [
  {
    name: `a page of ${ENTRIES} entries with ${FIELDS.length} fields, drawn by the template of a teacher, against the same HTML as one text`,
    atMost: 2,
    measure: async ({ site }) => {
      const { token, privateToken } = await CoreSites.instance.getUserToken(site, 'student', 'school');
      await CoreSites.instance.newSite(site, token, privateToken);
      // Undefined before the first work. After that it holds the way to take away what the last
      // work has shown.
      let remove: (() => void) | undefined;
      // The preparation removes the former screen and waits 50 ms, so that a work never starts
      // with another one's entries on the page.
      return compare(
        async () => (remove = await show(Entries)),
        async () => (remove = await show(Whole)),
        20,
        async () => {
          remove?.();
          await new Promise((resolve) => setTimeout(resolve, 50));
        },
      );
    },
  },
];
