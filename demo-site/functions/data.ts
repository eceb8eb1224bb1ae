/*
 * Answers the web service calls of the database activity: reading its settings, fields and
 * entries, searching them, and adding, changing, deleting and approving entries. Entries live in
 * one state per world, seeded from the plans of the school and then changed in place by the
 * writing calls. A reading call opens the activity or the entry first, drops what maySee refuses
 * and then shapes records. Adding and updating run checkForm before they touch the state or take
 * over draft files, so a refused form changes nothing. Every call that changes entries also notes
 * the change for the activity.
 */
import { areaOf, defineByCourses, defineView, noteChange } from '../activities.ts';
import { missingCapability, missingRecord, SiteError } from '../errors.ts';
import { fileRecord } from '../files.ts';
import { ratingInfo } from '../ratings.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { bool, int, list, oneOf, optional, record, text } from '../schema.ts';
import type { DataSettings, EntryPlan, FieldPlan } from '../school/activities/data.ts';
import type { Activity } from '../school/courses.ts';
import { fullName } from '../school/people.ts';
import type { Person } from '../school/people.ts';
import { context } from '../school/school.ts';
import { tagRecords } from '../school/tags.ts';
import type { TagName } from '../school/tags.ts';
import { show } from '../texts.ts';
import { memory } from '../world.ts';
import type { World } from '../world.ts';
import { defineTagArea } from './tags.ts';
import { pictureUrl } from './webservice.ts';

interface Field extends FieldPlan {
  readonly id: number;
}

interface Content {
  readonly content: string;
  /**
   * The second half of a value that has two: the longitude of a latlong, or the alternative text
   * of a picture.
   */
  readonly content1?: string;
}

interface Entry {
  readonly id: number;
  /**
   * Compared by identity when entries are filtered, so this has to be the very object that the
   * school hands out.
   */
  readonly database: Activity;
  readonly authorId: number;
  /** 0 for everybody. */
  readonly groupId: number;
  readonly created: number;
  readonly tags: readonly TagName[];
  readonly contents: Map<number, Content>;
  approved: boolean;
  modified: number;
}

interface Databases {
  readonly entries: Entry[];
  /**
   * The number given last, counted over all databases together. Deleting an entry doesn't lower
   * it, so no number is given twice.
   */
  lastEntry: number;
}

const settingsOf = ({ settings }: Activity) => settings as Partial<DataSettings>;

/** Their numbers follow from the activity's own. */
function fieldsOf(database: Activity): Field[] {
  // Instance 3 gives its fields 60, 61, 62 and so on. The numbers of two databases stay apart as
  // long as none has more than 20 fields. The id follows the spread so that it wins.
  return (settingsOf(database).fields ?? []).map((field, index) => ({ ...field, id: database.instance * 20 + index }));
}

/**
 * Where the files of one field of one entry are kept. The remainder takes the field's index back
 * out of its number: entry 601 and field 61 give item 60101. Storing and listing both rely on this
 * formula.
 */
const placeOf = (entry: Pick<Entry, 'id' | 'database'>, field: Field) =>
  areaOf(entry.database, 'content', entry.id * 100 + (field.id % 20));

const databases = memory((world) => {
  const state: Databases = { entries: [], lastEntry: 600 };
  for (const database of world.school.allOf('data')) {
    // The oldest have the lowest numbers.
    const plans = (settingsOf(database).entries ?? []).toSorted((a, b) => b.ago - a.ago);
    // With plans of 48 and 5 hours ago, the older gets 601 and the younger 602. The next database
    // goes on from there, so numbers follow age only within one database.
    state.entries.push(...plans.map((plan) => write(world, ++state.lastEntry, database, plan)));
  }
  return state;
});

function write(world: World, id: number, database: Activity, plan: EntryPlan): Entry {
  // A plan tells its age in hours while the clock runs in seconds: 2 hours ago is 7200 before the
  // birth of the world.
  const created = world.birth - plan.ago * 3600;
  const { groups } = world.school.course(database.courseId);
  const contents = new Map<number, Content>();
  for (const field of fieldsOf(database)) {
    const own = (plan.files ?? []).filter(({ area }) => area === field.name);
    for (const file of own) world.files.add(placeOf({ id, database }, field), file, created);
    // A planned value goes first. Without one, a file field takes the name of its first file; a
    // picture doesn't, so its plan has to give the value too.
    const given = plan.values[field.name] ?? (field.type === 'file' && own[0]?.name);
    if (given) {
      const [content, content1] = typeof given === 'string' ? [given] : given;
      contents.set(field.id, { content, content1 });
    }
  }
  // The planned group is an index into the groups of the course, so 0 means the first one and has
  // to be told from undefined. In the entry itself, 0 means no group.
  return {
    id,
    database,
    authorId: plan.by,
    groupId: plan.group === undefined ? 0 : groups[plan.group].id,
    created,
    modified: created,
    tags: plan.tags ?? [],
    contents,
    approved: !plan.waits,
  };
}

// Who may do what

function teaches({ world, person }: Call, database: Activity): boolean {
  return world.school.teaches(person, world.school.course(database.courseId));
}

/** Why students can't write now. */
function closure({ world }: Call, database: Activity): SiteError | undefined {
  // Absent limits turn into 0 and Infinity, which neither test below can hit. Both comparisons are
  // strict: at the very second of opening or closing, writing is possible.
  const { opens = 0, closes = Infinity } = settingsOf(database);
  if (opens > world.now()) return new SiteError('notopenyet', 'Sorry, this activity is not available yet');
  return closes < world.now() ? new SiteError('expired', 'Sorry, this activity is closed now') : undefined;
}

function mayManage(call: Call, { database, authorId }: Entry): boolean {
  return teaches(call, database) || (authorId === call.person.id && !closure(call, database));
}

/**
 * Counts how many entries the caller still has to write: with 3 wanted and 1 written it gives 2,
 * with 5 written 0. Unapproved ones count too. Teachers owe nothing, and an absent setting falls
 * back to 0.
 */
function entriesLeft(call: Call, database: Activity, wanted = 0): number {
  if (teaches(call, database)) return 0;
  const own = databases(call.world).entries.filter(
    (entry) => entry.database === database && entry.authorId === call.person.id,
  );
  return Math.max(0, wanted - own.length);
}

function groupsOf({ world, person }: Call, database: Activity) {
  return world.school.course(database.courseId).groups.filter(({ members }) => members.has(person.id));
}

function maySee(call: Call, entry: Entry): boolean {
  const { database, authorId, groupId, approved } = entry;
  // Has to come first: authors see their own entries while these wait for approval, and teachers
  // aren't held to the conditions below.
  if (authorId === call.person.id || teaches(call, database)) return true;
  // Other groups are shut out only under groupMode 1; an entry with groupId 0 passes in every
  // mode.
  const isOfGroup = !groupId || database.groupMode !== 1 || groupsOf(call, database).some(({ id }) => id === groupId);
  // Until the caller has written as many entries as requiredToView asks for, those of others stay
  // hidden even when approved.
  return approved && isOfGroup && !entriesLeft(call, database, settingsOf(database).requiredToView);
}

function open({ world, person }: Call, instance: number): Activity {
  return world.school.openInstance(person, 'data', instance);
}

function openEntry(call: Call, id: number): Entry {
  const entry = databases(call.world).entries.find((one) => one.id === id);
  if (!entry) throw missingRecord('data record in database table data_records.');
  call.world.school.open(call.person, entry.database.id);
  // One error covers every reason of maySee: waiting for approval, another group, or too few
  // entries of one's own.
  if (!maySee(call, entry)) throw new SiteError('notapproved', 'Entry is not approved yet.');
  return entry;
}

// Reading

defineByCourses('mod_data_get_databases_by_courses', 'data', 'databases', (_call, database) => {
  const { approval, comments, opens = 0, closes = 0, templates, assessed = 0, ratingScale = 0 } = settingsOf(database);
  return {
    comments: !!comments,
    approval: !!approval,
    timeavailablefrom: opens,
    timeavailableto: closes,
    assessed,
    scale: ratingScale,
    ...templates,
  };
});

define(
  'mod_data_get_data_access_information',
  { databaseid: int, groupid: optional(int, 0) },
  ({ databaseid, groupid }, call) => {
    const database = open(call, databaseid);
    const { required, requiredToView } = settingsOf(database);
    // Opening times bind students only, so a teacher gets true even before the start or after the
    // end.
    const isOpen = teaches(call, database) || !closure(call, database);
    const isIn = !groupid || teaches(call, database) || groupsOf(call, database).some(({ id }) => id === groupid);
    return {
      groupid,
      timeavailable: isOpen,
      canaddentry: isOpen && isIn,
      canapprove: teaches(call, database),
      canmanageentries: teaches(call, database),
      entrieslefttoadd: entriesLeft(call, database, required),
      entrieslefttoview: entriesLeft(call, database, requiredToView),
      warnings: [],
    };
  },
);

// The order of the keys matters. The empty description stands before the spread and gives way to
// one in the field, while the lines after the spread replace absent values: by empty text for the
// first three parameters, by null for the last two.
define('mod_data_get_fields', { databaseid: int }, ({ databaseid }, call) => ({
  fields: fieldsOf(open(call, databaseid)).map((field) => ({
    dataid: databaseid,
    description: '',
    ...field,
    required: !!field.required,
    param1: field.param1 ?? '',
    param2: field.param2 ?? '',
    param3: field.param3 ?? '',
    param4: field.param4 ?? null,
    param5: field.param5 ?? null,
  })),
  warnings: [],
}));

function entryRecord(call: Call, entry: Entry, withContents: boolean) {
  const { database, contents, created, modified } = entry;
  const author = call.world.accounts.byId(entry.authorId)!;
  // Without withContents, false is spread, which adds no key: contents is then absent and not an
  // empty list.
  return {
    id: entry.id,
    userid: author.id,
    groupid: entry.groupId,
    dataid: database.instance,
    timecreated: created,
    timemodified: modified,
    approved: entry.approved,
    canmanageentry: mayManage(call, entry),
    fullname: fullName(author),
    ...(withContents && {
      contents: fieldsOf(database).flatMap((field) => {
        const { content = null, content1 = null } = contents.get(field.id) ?? {};
        const files = call.world.files.list(placeOf(entry, field)).map((file) => fileRecord(call.root, file));
        const id = placeOf(entry, field).itemId;
        return [{ id, fieldid: field.id, recordid: entry.id, content, content1, files }];
      }),
    }),
    tags: tagRecords(entry.tags, context.activity(database.id)),
  };
}

type Compare = (a: Entry, b: Entry) => number;

/**
 * Finds the comparison for a sort number: a field id sorts by the content of that field, 0 and the
 * negative numbers by facts of the entry or its author. Anything else, such as a field of another
 * database, is an error. The result is ascending; pageOf turns it round.
 */
function orderOf({ world }: Call, database: Activity, sort: number): Compare {
  const author = ({ authorId }: Entry) => world.accounts.byId(authorId)!;
  const orders: Record<number, Compare> = {
    0: (a, b) => a.created - b.created,
    [-1]: (a, b) => author(a).firstname.localeCompare(author(b).firstname),
    [-2]: (a, b) => author(a).lastname.localeCompare(author(b).lastname),
    [-3]: (a, b) => Number(a.approved) - Number(b.approved),
    [-4]: (a, b) => a.modified - b.modified,
  };
  const field = fieldsOf(database).find(({ id }) => id === sort);
  const valueOf = (entry: Entry) => entry.contents.get(sort)?.content ?? '';
  const byField: Compare =
    field?.type === 'number'
      ? (a, b) => Number(valueOf(a)) - Number(valueOf(b))
      : (a, b) => valueOf(a).localeCompare(valueOf(b));
  const order = field ? byField : orders[sort];
  if (!order) throw new SiteError('invalidsort', 'Unknown order of entries');
  return order;
}

const listArguments = {
  databaseid: int,
  groupid: optional(int, 0),
  returncontents: optional(bool, false),
  sort: optional(int),
  order: optional(oneOf('ASC', 'DESC')),
  page: optional(int, 0),
  perpage: optional(int, 0),
};

interface Wanted {
  readonly databaseid: number;
  readonly groupid: number;
  readonly returncontents: boolean;
  readonly sort?: number;
  readonly order?: 'ASC' | 'DESC';
  readonly page: number;
  readonly perpage: number;
}

function visibleEntries(call: Call, { databaseid, groupid }: Wanted): Entry[] {
  const database = open(call, databaseid);
  return databases(call.world).entries.filter(
    (entry) => entry.database === database && maySee(call, entry) && (!groupid || [0, groupid].includes(entry.groupId)),
  );
}

function pageOf(call: Call, found: readonly Entry[], wanted: Wanted) {
  const { databaseid, sort = 0, order = 'ASC', page, perpage, returncontents } = wanted;
  // Made before sorting, so that an unknown order fails even when nothing was found.
  const compare = orderOf(call, open(call, databaseid), sort);
  const sign = order === 'ASC' ? 1 : -1;
  // Equal entries fall back to their ids, which gives a fixed order from page to page. The sign
  // covers the fallback as well: ties 601, 602 come as 602, 601 under DESC.
  const sorted = found.toSorted((a, b) => sign * (compare(a, b) || a.id - b.id));
  // Pages count from 0: page 1 of 10 takes the indexes 10 to 19. A perpage of 0 means no paging,
  // and page is then ignored.
  const shown = perpage ? sorted.slice(page * perpage, (page + 1) * perpage) : sorted;
  return {
    entries: shown.map((entry) => entryRecord(call, entry, returncontents)),
    totalcount: found.length,
    totalfilesize: 0,
    warnings: [],
  };
}

define('mod_data_get_entries', listArguments, (wanted, call) => pageOf(call, visibleEntries(call, wanted), wanted));

/**
 * Values arrive as JSON, so a text needs its quotes: "blue" with them parses, the bare word is
 * refused, and so is an empty value.
 */
function parse(value: string): unknown {
  try {
    return JSON.parse(value);
  } catch {
    throw new SiteError('invalidparameter', 'A value is no JSON', { exception: 'invalid_parameter_exception' });
  }
}

const CHOICES = ['checkbox', 'multimenu'];
const holds = (whole: string, part: unknown) => whole.toLowerCase().includes(String(part).toLowerCase());

/** Whether an entry fits what the form of the advanced search holds, by the names of its fields. */
function fits({ world }: Call, entry: Entry, criteria: ReadonlyMap<string, unknown>): boolean {
  const author = world.accounts.byId(entry.authorId)!;
  const known = new Set(['fn', 'ln']);
  const matches = fieldsOf(entry.database).every(({ id, type }) => {
    const name = `f_${id}`;
    const content = entry.contents.get(id)?.content ?? '';
    const suffixes = type === 'date' ? ['_d', '_m', '_y', '_z'] : CHOICES.includes(type) ? ['', '_allreq'] : [''];
    suffixes.forEach((suffix) => known.add(name + suffix));
    if (type === 'date') {
      // Only a set _z makes the date a condition; day, month and year sent without it are ignored.
      if (!criteria.get(`${name}_z`)) return true;
      // The content is in seconds. Reading it in UTC fits contentOf, which stores noon UTC:
      // 1709640000 yields 5,3,2024.
      const date = new Date(Number(content) * 1000);
      const wanted = ['_d', '_m', '_y'].map((suffix) => Number(criteria.get(name + suffix)));
      // An empty content must be ruled out by itself, since Number('') is 0 and would pass for 1
      // January 1970.
      return !!content && wanted.join() === [date.getUTCDate(), date.getUTCMonth() + 1, date.getUTCFullYear()].join();
    }
    const wanted = criteria.get(name);
    if (wanted === undefined || wanted === '') return true;
    if (!CHOICES.includes(type)) return holds(content, wanted);
    // For the content red##blue and the wanted choices red and green, the entry fits while _allreq
    // is off and fails once it is on.
    const own = content.split('##');
    const choices = wanted as string[];
    return criteria.get(`${name}_allreq`)
      ? choices.every((choice) => own.includes(choice))
      : choices.some((choice) => own.includes(choice));
  });
  const unknown = [...criteria.keys()].find((name) => !known.has(name));
  if (unknown) throw new SiteError('invalidparameter', `Nothing can be searched by ${unknown}`);
  return (
    matches && holds(author.firstname, criteria.get('fn') ?? '') && holds(author.lastname, criteria.get('ln') ?? '')
  );
}

define(
  'mod_data_search_entries',
  {
    ...listArguments,
    search: optional(text, ''),
    advsearch: optional(list(record({ name: text, value: text })), []),
  },
  ({ search, advsearch, ...wanted }, call) => {
    // Kept apart from what is found, because maxcount tells the number before the search and
    // totalcount the number after it.
    const all = visibleEntries(call, wanted);
    const criteria = new Map(advsearch.map(({ name, value }) => [name, parse(value)]));
    const found = all.filter((entry) => {
      // As soon as the advanced form sends a criterion, the plain search text is ignored.
      if (criteria.size) return fits(call, entry, criteria);
      const texts = [...entry.contents.values()].map(({ content }) => content);
      // The line breaks keep a search term from matching across the end of one value and the start
      // of the next. The author's full name is searched too; content1 isn't.
      return holds([...texts, fullName(call.world.accounts.byId(entry.authorId)!)].join('\n'), search);
    });
    return { ...pageOf(call, found, wanted), maxcount: all.length };
  },
);

define('mod_data_get_entry', { entryid: int, returncontents: optional(bool, false) }, (wanted, call) => {
  const entry = openEntry(call, wanted.entryid);
  return {
    entry: entryRecord(call, entry, wanted.returncontents),
    ratinginfo: ratingInfo(call, entry.database, 'entry', [entry]),
    entryviewcontents: '',
    warnings: [],
  };
});

// Writing

const SUBFIELDS: Readonly<Record<string, readonly string[]>> = {
  date: ['day', 'month', 'year'],
  latlong: ['0', '1'],
  url: ['0'],
  file: ['file'],
  picture: ['file', 'alttext'],
  textarea: ['', 'content1', 'itemid'],
};

/**
 * One row per part of a field. A latlong comes as two rows with the same fieldid and the subfields
 * 0 and 1, a plain text as one row with an empty subfield.
 */
type Given = readonly { readonly fieldid: number; readonly subfield: string; readonly value: string }[];

/** What was sent for each field, by its parts. */
function readValues(fields: readonly Field[], given: Given): Map<number, Map<string, unknown>> {
  const values = new Map<number, Map<string, unknown>>();
  for (const { fieldid, subfield, value } of given) {
    const field = fields.find(({ id }) => id === fieldid);
    if (!field) throw missingRecord('data record in database table data_fields.');
    if (!(SUBFIELDS[field.type] ?? ['']).includes(subfield)) {
      throw new SiteError('invalidparameter', `A ${field.type} has no part "${subfield}"`);
    }
    values.set(fieldid, (values.get(fieldid) ?? new Map()).set(subfield, parse(value)));
  }
  return values;
}

const choicesOf = ({ param1 = '' }: Field) => param1.split('\n').map((choice) => choice.trim());

/** What is kept of a value; a text says why it isn't taken. */
function contentOf(field: Field, value: ReadonlyMap<string, unknown>): Content | string | undefined {
  const main = value.get('') ?? '';
  switch (field.type) {
    case 'date': {
      const [day, month, year] = ['day', 'month', 'year'].map((part) => Number(value.get(part) || 0));
      // Months count from 0 in Date.UTC, hence the minus one. Noon keeps the calendar day the same
      // for readers some hours off UTC: 5 March 2024 becomes 1709640000. Without a year there is
      // no value.
      return year ? { content: String(Date.UTC(year, month - 1, day, 12) / 1000) } : undefined;
    }
    case 'latlong': {
      const [latitude, longitude] = ['0', '1'].map((part) => String(value.get(part) ?? ''));
      // These are texts, so a coordinate of 0 is "0" and counts as given. Both empty means no
      // value; just one is refused.
      if (!latitude && !longitude) return undefined;
      if (!latitude || !longitude) return 'Both latitude and longitude are required.';
      return { content: latitude, content1: longitude };
    }
    case 'url': {
      const address = String(value.get('0') ?? '').trim();
      return address ? { content: address } : undefined;
    }
    case 'number':
      if (main !== '' && Number.isNaN(Number(main))) return 'A number is expected.';
      return main === '' ? undefined : { content: String(Number(main)) };
    case 'menu':
    case 'radiobutton':
      if (main !== '' && !choicesOf(field).includes(String(main))) return 'There is no such choice.';
      return main === '' ? undefined : { content: String(main) };
    case 'checkbox':
    case 'multimenu': {
      if (main !== '' && !Array.isArray(main)) return 'A list is expected.';
      const chosen = [main].flat().filter(Boolean).map(String);
      if (chosen.some((choice) => !choicesOf(field).includes(choice))) return 'There is no such choice.';
      return chosen.length ? { content: chosen.join('##') } : undefined;
    }
    default:
      return String(main).trim() ? { content: String(main) } : undefined;
  }
}

interface Draft {
  readonly field: Field;
  readonly id: number;
}

/** Checks a whole form. What has files of its own is told apart: they are taken over when everything is in order. */
function checkForm(call: Call, database: Activity, given: Given, former?: Entry) {
  const fields = fieldsOf(database);
  const values = readValues(fields, given);
  const contents = new Map<number, Content>();
  const drafts: Draft[] = [];
  const notifications: { fieldname: string; notification: string }[] = [];
  for (const field of fields) {
    const value = values.get(field.id) ?? new Map<string, unknown>();
    // Only textarea, file and picture can carry a draft. For other types readValues has already
    // refused such parts, so this is 0.
    const draft = Number(value.get(field.type === 'textarea' ? 'itemid' : 'file') || 0);
    let content: Content | string | undefined;
    if (['file', 'picture'].includes(field.type)) {
      const area = { contextId: context.person(call.person.id), component: 'user', area: 'draft', itemId: draft };
      // Without a new draft the name stored before stays, so an update needn't send the file
      // again. A draft area without files gives no name, and the field then has no value.
      const name = draft ? call.world.files.list(area)[0]?.name : former?.contents.get(field.id)?.content;
      content = name && { content: name, content1: String(value.get('alttext') ?? '') };
    } else {
      content = contentOf(field, value);
    }
    if (draft) drafts.push({ field, id: draft });
    // Three outcomes: a text is a reason for refusal, an object is a value, and anything else
    // counts as missing, which matters for required fields only.
    if (typeof content === 'string' && content) {
      notifications.push({ fieldname: field.name, notification: content });
    } else if (content) {
      contents.set(field.id, content as Content);
    } else if (field.required) {
      notifications.push({ fieldname: field.name, notification: 'You must supply a value here.' });
    }
  }
  // True only when no field has a complaint of its own, so a missing required field doesn't bring
  // the general message as well.
  const isEmpty = !contents.size && !notifications.length;
  return {
    contents,
    drafts,
    refusal: {
      generalnotifications: isEmpty ? ['You did not fill out any fields!'] : [],
      fieldnotifications: notifications,
    },
    isRefused: isEmpty || notifications.length > 0,
  };
}

function adoptFiles({ world, person }: Call, entry: Entry, drafts: readonly Draft[]): void {
  for (const { field, id } of drafts) {
    const place = placeOf(entry, field);
    const files = world.files.adoptDraft(person, id, place);
    // A picture gets a second file beside each adopted one, thumb_cat.png next to cat.png, made
    // from the same record with only the name changed.
    if (field.type !== 'picture') continue;
    for (const file of files) world.files.add(place, { ...file, name: `thumb_${file.name}` }, file.changed);
  }
}

const data = list(record({ fieldid: int, subfield: optional(text, ''), value: text }));

define('mod_data_add_entry', { databaseid: int, groupid: optional(int, 0), data }, (given, call) => {
  const { world, person } = call;
  const database = open(call, given.databaseid);
  const isTeacher = teaches(call, database);
  const closed = !isTeacher && closure(call, database);
  if (closed) throw closed;
  const own = groupsOf(call, database);
  // A group that was asked for goes first. Otherwise a student gets their first group where
  // groupMode is on, or -1 when they have none, which counts as a group below and so leads to the
  // refusal. Teachers, and everyone without a groupMode, write for everybody with 0.
  const groupId = given.groupid || (database.groupMode && !isTeacher ? (own[0]?.id ?? -1) : 0);
  if (groupId && !isTeacher && !own.some(({ id }) => id === groupId)) {
    throw new SiteError('noaccess', 'You do not have permission to access this page');
  }
  const { contents, drafts, refusal, isRefused } = checkForm(call, database, given.data);
  // A refused form is a normal answer with the messages in it, not an error, and it uses up no
  // entry number.
  if (isRefused) return { newentryid: 0, ...refusal, warnings: [] };

  const state = databases(world);
  const time = world.now();
  const entry: Entry = {
    id: ++state.lastEntry,
    database,
    authorId: person.id,
    groupId,
    created: time,
    modified: time,
    tags: [],
    contents,
    approved: isTeacher || !settingsOf(database).approval,
  };
  adoptFiles(call, entry, drafts);
  state.entries.push(entry);
  noteChange(world, database, 'entries');
  world.progress.fulfil(person, database, 'submitted');
  return { newentryid: entry.id, ...refusal, warnings: [] };
});

/** An entry that the caller may change. */
function managedEntry(call: Call, id: number): Entry {
  const entry = openEntry(call, id);
  if (!mayManage(call, entry)) {
    // While the activity is closed, that reason is given first; otherwise the entry simply isn't
    // the caller's.
    throw closure(call, entry.database) ?? new SiteError('noaccess', 'You do not have permission to access this page');
  }
  return entry;
}

define('mod_data_update_entry', { entryid: int, data }, (given, call) => {
  const entry = managedEntry(call, given.entryid);
  const { contents, drafts, refusal, isRefused } = checkForm(call, entry.database, given.data, entry);
  if (isRefused) return { updated: false, ...refusal, warnings: [] };
  // The entry keeps its map for life, so it is emptied and refilled. Apart from files and
  // pictures, a field left out of the form loses its value, so callers have to send the whole
  // form.
  entry.contents.clear();
  contents.forEach((content, id) => entry.contents.set(id, content));
  adoptFiles(call, entry, drafts);
  // Grows by at least 1 even when two updates fall into the same second: with modified and the
  // clock both at 1000 it becomes 1001.
  entry.modified = Math.max(call.world.now(), entry.modified + 1);
  // A student's change sends an approved entry back to waiting; otherwise new content could slip
  // in under the old approval.
  if (settingsOf(entry.database).approval && !teaches(call, entry.database)) entry.approved = false;
  noteChange(call.world, entry.database, 'entries');
  return { updated: true, ...refusal, warnings: [] };
});

define('mod_data_delete_entry', { entryid: int }, ({ entryid }, call) => {
  const entry = managedEntry(call, entryid);
  const { entries } = databases(call.world);
  entries.splice(entries.indexOf(entry), 1);
  noteChange(call.world, entry.database, 'entries');
  return { status: true, warnings: [] };
});

define('mod_data_approve_entry', { entryid: int, approve: optional(bool, true) }, ({ entryid, approve }, call) => {
  const entry = openEntry(call, entryid);
  if (!teaches(call, entry.database)) throw missingCapability('data:approve');
  entry.approved = approve;
  noteChange(call.world, entry.database, 'entries');
  return { status: true, warnings: [] };
});

defineView('mod_data_view_database', 'data', 'databaseid');

// The list runs over all databases, so mayOpen has to check the activity for each entry; maySee
// judges just the entry.
defineTagArea('mod_data', 'data_records', (call, tag) =>
  databases(call.world)
    .entries.filter(
      (entry) =>
        entry.tags.includes(tag) && call.world.school.mayOpen(call.person, entry.database) && maySee(call, entry),
    )
    .map((entry) => ({
      heading: show(call, entry.database.name),
      url: `${call.root}/mod/data/view.php?d=${entry.database.instance}&amp;rid=${entry.id}`,
      detail: entry.database.name,
      picture: pictureUrl(call, call.world.accounts.byId(entry.authorId) as Person),
    })),
);
