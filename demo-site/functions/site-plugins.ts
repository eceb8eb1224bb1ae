/*
 * Answers the two calls through which an app learns of the site's plugins and fetches their
 * screens. The first lists the plugins, with real addresses put in place of the placeholders in
 * their handlers. The second finds a function in a table by component and method, runs it with the
 * arguments sent, and packs its answer as a template, a script and data. Both heed the setting
 * `sitePlugins`: without it the list is empty and every method is unknown. The seats booked on the
 * boats are kept between calls, so a later screen shows earlier bookings.
 */
import { missingRecord, SiteError } from '../errors.ts';
import { fileUrl } from '../files.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { list, optional, record, text } from '../schema.ts';
import { fullName } from '../school/people.ts';
import { activitiesIn, SYSTEM_CONTEXT } from '../school/school.ts';
import { PLUGIN_STYLES, SITE_PLUGINS } from '../school/site-plugins.ts';
import { show } from '../texts.ts';
import { memory } from '../world.ts';
import { viewed } from '../activities.ts';

/** The styles of all plugins, free to everybody like those of the site's own pages. */
const styles = memory((world) =>
  world.files.add({ contextId: SYSTEM_CONTEXT, component: 'local_boat', area: 'styles', itemId: 0 }, PLUGIN_STYLES),
);

define('tool_mobile_get_plugins_supporting_mobile', {}, (_, { world, root }) => {
  // The styles lose the `/webservice/` part of their address, which makes it one of the site's
  // plain file addresses.
  const addresses = new Map([
    ['{styles}', fileUrl(root, styles(world)).replace('/webservice/', '/')],
    ['{icon}', `${root}/theme/image.php/harbour/boat/1/icon`],
  ]);
  // The replacer visits every value nested in the handlers and swaps those that equal a
  // placeholder as a whole; `{icon}` within a longer text would stay as it is.
  const filled = (value: unknown) => JSON.stringify(value, (_, inner) => addresses.get(inner) ?? inner);
  const plugins = world.settings.sitePlugins ? SITE_PLUGINS : [];
  return {
    plugins: plugins.map(({ component, handlers, lang }) => ({
      component,
      addon: component,
      version: '2020110900',
      fileurl: '',
      filehash: '',
      filesize: 0,
      dependencies: [],
      handlers: filled(handlers),
      lang: lang ? JSON.stringify(lang) : '',
    })),
    warnings: [],
  };
});

type Arguments = ReadonlyMap<string, string>;

/**
 * What a method returns before it is packed for the client. Only `html` is required, and the
 * values in `data` may be of any kind, since they become text later.
 */
interface Answer {
  /** HTML with the client's bindings: `{{ }}` reads from `data`. */
  readonly html: string;
  readonly data?: Readonly<Record<string, unknown>>;
  readonly javascript?: string;
  readonly restrict?: { readonly users?: readonly number[]; readonly courses?: readonly number[] };
}

/**
 * Accepts digits only, so `0` passes, while an empty text, `-1` and `1.5` are reported as if the
 * argument were missing.
 */
function given(args: Arguments, name: string): number {
  const value = args.get(name);
  if (!value || !/^\d+$/.test(value)) throw new SiteError('missingparam', `A required parameter (${name}) was missing`);
  return Number(value);
}

const BOATS = ['Petrel', 'Kittiwake', 'Old Molly'];

/** Seats that people have booked, by "activity boat". */
const bookings = memory(() => new Map<string, number>([['2220 Petrel', 3]]));

/**
 * Serves both to show the boats and to book a seat: without a `boat` argument nothing is booked.
 * Booking comes before the rows are built, so the answer already shows the new number.
 */
function booking(call: Call, args: Arguments): Answer {
  const activity = call.world.school.open(call.person, given(args, 'cmid'), 'boat');
  const booked = bookings(call.world);
  const wanted = args.get('boat');
  if (wanted) {
    // Checked before the key is made, so that only known boats ever get an entry.
    if (!BOATS.includes(wanted)) throw missingRecord('the boat');
    const key = `${activity.id} ${wanted}`;
    // Activity 2220 starts with 3 seats on Petrel, so its first booking there makes 4; a boat
    // without an entry goes from 0 to 1.
    booked.set(key, (booked.get(key) ?? 0) + 1);
    call.world.progress.fulfil(call.person, activity, 'submitted');
  }
  viewed(call, activity);
  const rows = BOATS.map((name) => `<li>${name}: ${booked.get(`${activity.id} ${name}`) ?? 0} of 6 seats taken</li>`);
  return {
    html: `<div class="addon-mod-boat">${show(call, activity.intro)}<ul>${rows.join('')}</ul></div>`,
    data: { boats: BOATS, cmid: activity.id },
    javascript: 'this.displayPrefetch = false;',
  };
}

/** A row of a list, with bindings in it. */
const row = (name: string, html: string) =>
  `<ion-item><ion-label class="ion-text-wrap"><h2>{{ ${name} }}</h2><p>${html}</p></ion-label></ion-item>`;

/**
 * `as text` does two things: it shows the block only if the first editor field has a text, and it
 * gives that text the name used inside.
 */
const partOfWork = (words: string) =>
  `<ng-container *ngIf="plugin.editorfields?.[0]?.text as text">${row('plugin.name', `${words}: <core-format-text [text]="text"></core-format-text>`)}</ng-container>`;

/**
 * Keys are component and method with one space between, just as the content function joins them.
 * Methods may rely on each other: the fleet screen calls `whereIs`, which is defined by the script
 * of `crewcourses`.
 */
const METHODS: Readonly<Record<string, (call: Call, args: Arguments) => Answer>> = {
  'local_boat fleet': () => ({
    html: `<div class="addon-boat"><h3>{{ heading }}</h3><p>{{ whereIs('Petrel') }}</p><ul>${BOATS.map((name) => `<li>${name}</li>`).join('')}</ul></div>`,
    data: { heading: 'Our fleet', count: BOATS.length, isCounting: false },
    // Whoever counts the boats must not run away.
    javascript: 'this.ionViewCanLeave = () => !this.isCounting;',
  }),
  'local_boat crewcourses': () => ({
    html: '',
    data: { pier: 'the north pier' },
    // All screens of the plugin have it.
    javascript: 'this.whereIs = (boat) => `${boat} lies at ${this.pier}.`;',
    restrict: { courses: [2, 20] },
  }),
  'local_boat crew': ({ world, person }, args) => {
    // The course is entered as the caller, so the groups are read only after that step has
    // succeeded.
    const course = world.school.enter(person, given(args, 'courseid'));
    const groups = course.groups.map(({ name, members }) => `<li>${name}: ${members.size} people</li>`);
    return { html: `<ul>${groups.join('')}</ul>` };
  },
  'local_boat licence': ({ world }, args) => {
    const person = world.accounts.byId(given(args, 'userid'));
    if (!person) throw missingRecord('the user');
    return { html: `<p>${fullName(person)} may steer <strong>Old Molly</strong>.</p>` };
  },
  'mod_boat booking': booking,
  'block_boat today': () => ({ html: '<p><strong>Petrel</strong> is out until five.</p>' }),
  'format_boat course': (call, args) => {
    const course = call.world.school.enter(call.person, given(args, 'courseid'));
    // The log book lists only what this person may open, so two people can see different entries
    // for the same course.
    const entries = activitiesIn(course)
      .filter((activity) => call.world.school.mayOpen(call.person, activity))
      .map(
        (one) => `<li><a href="${call.root}/mod/${one.type}/view.php?id=${one.id}">${show(call, one.name)}</a></li>`,
      );
    return { html: `<h3>Log book</h3><ol>${entries.join('')}</ol>` };
  },
  'profilefield_boat field': () => ({ html: row('field.name', '{{ field.value }}, of course!') }),
  'qtype_boat question': () => ({
    html:
      '<div class="core-question-row"><core-format-text [text]="text"></core-format-text><p><label>Course in degrees ' +
      '<input inputmode="numeric" size="4" [name]="field.name" [value]="field.value" [readonly]="field.readOnly"></label></p></div>',
    javascript: `
      const content = app.CoreDomUtils.instance.convertToElement(this.question.html);
      this.text = content.querySelector('.qtext').innerHTML;
      this.field = content.querySelector('.formulation input[type="text"]');`,
  }),
  'qbehaviour_boat behaviour': () => ({ html: '<p>Ask the captain when you are sure.</p>' }),
  'quizaccess_boat rule': () => ({
    html: '<p><input type="hidden" name="rested" value="0"><label><input type="checkbox" name="rested" value="1"> I am rested and warm</label></p>',
  }),
  'assignsubmission_boat field': () => ({ html: partOfWork('Sails in') }),
  'assignfeedback_boat field': () => ({ html: partOfWork('The captain says') }),
  'workshopform_boat field': () => ({
    html: `<div class="addon-boat"><div *ngFor="let field of assessment.form.fields; let n = index">
      <core-format-text [text]="field.description"></core-format-text>
      <p><label>Boat <select [name]="'boat_' + n" [disabled]="!edit" [(ngModel)]="selectedValues[n].boat">
        ${BOATS.map((name) => `<option value="${name}">${name}</option>`).join('')}
      </select></label></p>
      <core-input-errors *ngIf="fieldErrors['boat_' + n]" [errorText]="fieldErrors['boat_' + n]"></core-input-errors>
    </div></div>`,
  }),
};

define(
  'tool_mobile_get_content',
  { component: text, method: text, args: optional(list(record({ name: text, value: text })), []) },
  ({ component, method, args }, call) => {
    // Looks only at the table's own entries. An unknown name gives `false` and ends in the same
    // error as a site whose plugins are turned off.
    const answer = Object.hasOwn(METHODS, `${component} ${method}`) && METHODS[`${component} ${method}`];
    if (!answer || !call.world.settings.sitePlugins) {
      throw new SiteError('requesteddoesnotexist', `${component} has no method ${method}`);
    }
    // If a name is sent twice, the later value counts.
    const values = new Map(args.map(({ name, value }) => [name, value]));
    // The number is not used here; the call is made for its check, so each request needs a numeric
    // `userid` even where the method ignores it.
    given(values, 'userid');
    if (!values.get('applang')) throw new SiteError('missingparam', 'A required parameter (applang) was missing');
    const { html, data = {}, javascript = '', restrict } = answer(call, values);
    // Data leaves as text: `Our fleet` stays as it is, whereas the count 3 becomes `3` and
    // `isCounting` becomes `false`, both through JSON. A `restrict` is sent only if the method
    // gave one.
    return {
      templates: [{ id: 'main', html }],
      javascript,
      otherdata: Object.entries(data).map(([name, value]) => ({
        name,
        value: typeof value === 'string' ? value : JSON.stringify(value),
      })),
      files: [],
      disabled: false,
      ...(restrict && { restrict }),
    };
  },
);
