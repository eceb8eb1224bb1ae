/*
 * Answers the glossary calls of a demo site from entries held in memory for each world. Planned
 * words become entries when a glossary is first read, and later additions are pushed into that
 * same array, so they show up in the reads that follow. A list call opens the glossary by its
 * instance number, narrows the entries to what the caller may see, sorts and filters them, and
 * cuts out one page of records. A call for a single entry goes the other way, from the entry's id
 * back to its glossary. Sorted lists are cached and rely on the number of entries to notice
 * additions.
 */
import { areaOf, defineByCourses, noteChange, viewed } from '../activities.ts';
import { missingRecord, SiteError } from '../errors.ts';
import { fileRecord } from '../files.ts';
import { ratingInfo } from '../ratings.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { bool, int, oneOf, optional, options, text } from '../schema.ts';
import type { Activity } from '../school/courses.ts';
import { fullName } from '../school/people.ts';
import { context } from '../school/school.ts';
import { tagRecords } from '../school/tags.ts';
import type { TagName } from '../school/tags.ts';
import { boatWords, CATEGORIES, manyWords } from '../school/words.ts';
import type { WordPlan } from '../school/words.ts';
import { show } from '../texts.ts';
import { memory } from '../world.ts';
import type { World } from '../world.ts';
import { defineTagArea } from './tags.ts';
import { pictureUrl } from './webservice.ts';

interface Entry {
  /** The module's number times 10,000 plus a count: it tells the glossary. */
  readonly id: number;
  readonly glossary: Activity;
  readonly concept: string;
  readonly definition: string;
  readonly authorId: number;
  readonly created: number;
  readonly modified: number;
  readonly approved: boolean;
  /**
   * Places in CATEGORIES, counted from 0, not the category ids that clients send and receive.
   */
  readonly categories: readonly number[];
  /**
   * Empty for planned words; only entries added by a call can bring some. The search looks through
   * them.
   */
  readonly aliases: readonly string[];
  readonly tags: readonly TagName[];
}

/**
 * Leaves room for 9,999 entries in a glossary. One more would get an id that openEntry reads as
 * belonging to the next module number.
 */
const IDS_EACH = 10_000;
const ALL_MODES = ['letter', 'cat', 'date', 'author'];

/** By the module's number. Large ones are only written down when somebody opens them. */
const glossaries = memory(() => new Map<number, Entry[]>());

function plannedWords({ settings }: Activity): readonly WordPlan[] {
  return settings.words === 'boat' ? boatWords : manyWords(Number(settings.words ?? 0));
}

/**
 * Hands out the stored array itself, not a copy. Adding an entry relies on that, and whoever sorts
 * must work on a copy, or the order would change for everybody.
 */
function entriesOf(world: World, glossary: Activity): Entry[] {
  const all = glossaries(world);
  let entries = all.get(glossary.id);
  if (!entries) {
    const plans = plannedWords(glossary);
    const idOf = (place: number) => glossary.id * IDS_EACH + place + 1;
    entries = plans.map((plan, place) => {
      // A plan gives its age in days before the world's birth, here turned into seconds. With an
      // age of 10, the entry is created 864,000 seconds before the birth and modified 432,000
      // seconds before it.
      const created = Math.floor(world.birth - plan.ago * 86400);
      // The id depends only on the place in the plan, so it is known before the entry exists. That
      // lets a definition point to a word further down the list, and files be stored under the
      // entry's id.
      const id = idOf(place);
      // Runs only when the list is first built, so each planned file is added once per world.
      for (const file of plan.files ?? []) {
        world.files.add(areaOf(glossary, file.area ?? 'attachment', id), file, created);
      }
      return {
        id,
        glossary,
        concept: plan.concept,
        // Words name each other.
        definition: plan.definition.replace(/\{([A-Z]\w*)\}/g, (_, word: string) =>
          String(idOf(plans.findIndex(({ concept }) => concept === word))),
        ),
        authorId: plan.author,
        created,
        // The older ones were looked through again lately.
        modified: Math.floor(created + (plan.ago * 86400) / 2),
        approved: !plan.pending,
        categories: plan.categories,
        aliases: [],
        tags: plan.tags ?? [],
      };
    });
    all.set(glossary.id, entries);
  }
  return entries;
}

function openGlossary({ world, person }: Call, instance: number): Activity {
  return world.school.openInstance(person, 'glossary', instance);
}

function teaches({ world, person }: Call, glossary: Activity): boolean {
  return world.school.teaches(person, world.school.course(glossary.courseId));
}

/** What waits for approval is between its author and the teachers. */
function visibleEntries(call: Call, glossary: Activity): Entry[] {
  // Teachers get the stored array itself, others a filtered copy. The entries inside are the same
  // objects either way, which openEntry needs for its identity check.
  const all = entriesOf(call.world, glossary);
  return teaches(call, glossary)
    ? all
    : all.filter(({ approved, authorId }) => approved || authorId === call.person.id);
}

/**
 * Module 12 has the ids 121, 122 and so on. Ten categories fit before the ids would run into those
 * of module 13.
 */
const categoryId = (glossary: Activity, place: number) => glossary.id * 10 + place + 1;

function categoriesOf(glossary: Activity) {
  // Goes by the planned words, not by the present entries: a glossary that starts empty has no
  // categories even after somebody has written in it.
  const isUsed = plannedWords(glossary).length > 0;
  return isUsed ? CATEGORIES.map((name, place) => ({ id: categoryId(glossary, place), name })) : [];
}

/**
 * Removes tags only. Escaped characters stay escaped, so comparisons and searches see them in that
 * form.
 */
const plain = (html: string) => html.replace(/<[^>]*>/g, '');

function entryRecord(call: Call, entry: Entry) {
  const { id, glossary, concept, definition, authorId, created, modified, approved, tags } = entry;
  // The author must exist in the accounts: the result is used without a check.
  const author = call.world.accounts.byId(authorId)!;
  // The list decides two fields below: with no files, the flag is false and the attachments field
  // is left out altogether, because spreading 0 adds nothing.
  const attachments = call.world.files.list(areaOf(glossary, 'attachment', id));
  return {
    id,
    glossaryid: glossary.instance,
    userid: authorId,
    userfullname: fullName(author),
    userpictureurl: pictureUrl(call, author),
    concept: show(call, concept),
    definition: show(call, definition, areaOf(glossary, 'entry', id)),
    definitionformat: 1,
    definitiontrust: false,
    attachment: attachments.length > 0,
    ...(attachments.length && { attachments: attachments.map((file) => fileRecord(call.root, file)) }),
    timecreated: created,
    timemodified: modified,
    teacherentry: call.world.school.teaches(author, call.world.school.course(glossary.courseId)),
    sourceglossaryid: 0,
    usedynalink: false,
    casesensitive: false,
    fullmatch: false,
    approved,
    tags: tagRecords(tags, context.activity(glossary.id)),
  };
}

// Reading

defineByCourses('mod_glossary_get_glossaries_by_courses', 'glossary', 'glossaries', (call, glossary) => {
  // Links and comments count as on unless the setting is exactly false, so a glossary without
  // these settings reports 1 for both.
  const { settings } = glossary;
  return {
    browsemodes: settings.modes ?? ALL_MODES,
    canaddentry: mayAdd(call, glossary),
    usedynalink: Number(settings.links !== false),
    allowcomments: Number(settings.comments !== false),
    displayformat: settings.format ?? 'dictionary',
    assessed: settings.assessed ?? 0,
    scale: settings.ratingScale ?? 0,
  };
});

const range = { from: optional(int, 0), limit: optional(int, 20) };

/**
 * The count is taken before the page is cut, so that a client knows when to stop. With 45 entries,
 * from 40 and limit 20, it gets the last 5 and a count of 45.
 */
function listed(call: Call, entries: readonly Entry[], { from, limit }: { from: number; limit: number }) {
  return {
    count: entries.length,
    entries: entries.slice(from, from + limit).map((entry) => entryRecord(call, entry)),
    ratinginfo: [],
    warnings: [],
  };
}

/**
 * Base sensitivity ignores case and accents, so "É", "e" and "E" compare as equal.
 */
const words = new Intl.Collator('en', { sensitivity: 'base' });
/**
 * The id settles ties, so that equal concepts keep one order and no entry slips between two pages.
 */
const byConcept = (a: Entry, b: Entry) => words.compare(plain(a.concept), plain(b.concept)) || a.id - b.id;

/** Sorted lists of large glossaries, by what they were sorted for: a client reads them page by page. */
const sortedLists = memory(() => new Map<string, Entry[]>());

function sorted(call: Call, glossary: Activity, name: string, compare: (a: Entry, b: Entry) => number): Entry[] {
  const entries = visibleEntries(call, glossary);
  // The person is part of the key because people see different entries, and the count because an
  // added entry must lead to a new list. The name has to tell apart every comparison used, as the
  // function itself is not in the key.
  const key = `${glossary.id} ${call.person.id} ${name} ${entries.length}`;
  const lists = sortedLists(call.world);
  // Sorting makes a copy, which leaves the stored entries in their order. The cached list is
  // shared by later calls, so callers may filter or slice it but not change it.
  const list = lists.get(key) ?? entries.toSorted(compare);
  lists.set(key, list);
  return list;
}

define('mod_glossary_get_entries_by_letter', { id: int, letter: text, ...range }, ({ id, letter, ...part }, call) => {
  const all = sorted(call, openGlossary(call, id), 'concept', byConcept);
  // Spreading the string takes a whole code point, not half of a surrogate pair. The empty string
  // stands in when nothing is left of a concept without its tags.
  const begins = ({ concept }: Entry) => words.compare([...plain(concept)][0] ?? '', letter) === 0;
  return listed(call, letter === 'ALL' ? all : all.filter(begins), part);
});

define(
  'mod_glossary_get_entries_by_category',
  { id: int, categoryid: int, ...range },
  ({ id, categoryid, from, limit }, call) => {
    const glossary = openGlossary(call, id);
    const all = sorted(call, glossary, 'concept', byConcept);
    // The id -1 asks for entries without a category, 0 for those of every category, and another
    // number for that category alone. Records found with -1 carry no category fields.
    if (categoryid === -1)
      return listed(
        call,
        all.filter(({ categories }) => !categories.length),
        { from, limit },
      );
    // An entry stands in each of its categories.
    const found = categoriesOf(glossary)
      .map((category, place) => ({ ...category, place }))
      .toSorted((a, b) => words.compare(a.name, b.name))
      .filter((category) => !categoryid || category.id === categoryid)
      .flatMap(({ id: own, name, place }) =>
        all.filter(({ categories }) => categories.includes(place)).map((entry) => ({ entry, own, name })),
      );
    // Counts appearances, not entries: with 0, an entry in two categories is counted and listed
    // twice. The place was noted before the categories were sorted by name, since entries refer to
    // the unsorted places.
    return {
      count: found.length,
      entries: found.slice(from, from + limit).map(({ entry, own, name }) => ({
        ...entryRecord(call, entry),
        categoryid: own,
        categoryname: name,
      })),
      ratinginfo: [],
      warnings: [],
    };
  },
);

const direction = oneOf('ASC', 'DESC');

define(
  'mod_glossary_get_entries_by_date',
  {
    id: int,
    order: optional(oneOf('CREATION', 'UPDATE'), 'UPDATE'),
    sort: optional(direction, 'DESC'),
    ...range,
  },
  ({ id, order, sort, ...part }, call) => {
    const field = order === 'UPDATE' ? 'modified' : 'created';
    const sign = sort === 'ASC' ? 1 : -1;
    // The id lies inside the sign, so descending is the exact reverse of ascending, ties included.
    const compare = (a: Entry, b: Entry) => sign * (a[field] - b[field] || a.id - b.id);
    return listed(call, sorted(call, openGlossary(call, id), `${order} ${sort}`, compare), part);
  },
);

define(
  'mod_glossary_get_entries_by_author',
  {
    id: int,
    letter: text,
    field: optional(oneOf('FIRSTNAME', 'LASTNAME'), 'LASTNAME'),
    sort: optional(direction, 'ASC'),
    ...range,
  },
  ({ id, letter, field, sort, ...part }, call) => {
    // The chosen field comes first in the name, so it decides both the order and the letter under
    // which an author is found.
    const nameOf = ({ authorId }: Entry) => {
      const { firstname, lastname } = call.world.accounts.byId(authorId)!;
      return field === 'FIRSTNAME' ? `${firstname} ${lastname}` : `${lastname} ${firstname}`;
    };
    const sign = sort === 'ASC' ? 1 : -1;
    // The sign applies to the names only. Entries by one author run from A to Z by concept in both
    // directions.
    const compare = (a: Entry, b: Entry) => sign * words.compare(nameOf(a), nameOf(b)) || byConcept(a, b);
    const all = sorted(call, openGlossary(call, id), `${field} ${sort}`, compare);
    const begins = (entry: Entry) => words.compare([...nameOf(entry)][0], letter) === 0;
    return listed(call, letter === 'ALL' ? all : all.filter(begins), part);
  },
);

define(
  'mod_glossary_get_entries_by_search',
  {
    id: int,
    query: text,
    fullsearch: optional(bool, true),
    order: optional(oneOf('CONCEPT', 'CREATION', 'UPDATE'), 'CONCEPT'),
    sort: optional(direction, 'ASC'),
    ...range,
  },
  ({ id, query, fullsearch, order, sort, ...part }, call) => {
    // Matching is by lower-case substring, so unlike in the letter lists accents count. An empty
    // query finds everything visible.
    const wanted = query.toLowerCase();
    const found = visibleEntries(call, openGlossary(call, id)).filter(({ concept, definition, aliases }) =>
      [concept, ...aliases, ...(fullsearch ? [definition] : [])].some((one) =>
        plain(one).toLowerCase().includes(wanted),
      ),
    );
    const sign = sort === 'ASC' ? 1 : -1;
    // Sorting in place is allowed here because the filter above made a new array. The result is
    // not cached, as it differs with each query.
    found.sort((a, b) => {
      if (order === 'CONCEPT') return sign * byConcept(a, b);
      // Equal times give zero, and as the sort is stable those entries keep their stored order in
      // both directions.
      return sign * (order === 'CREATION' ? a.created - b.created : a.modified - b.modified);
    });
    return listed(call, found, part);
  },
);

function openEntry(call: Call, id: number): Entry {
  // Undoes the numbering: 120,003 divided by 10,000 and rounded down gives module 12. Only that
  // glossary's entries are then built and searched.
  const cmId = Math.floor(id / IDS_EACH);
  const glossary = call.world.school.allOf('glossary').find((one) => one.id === cmId);
  const entry = glossary && entriesOf(call.world, glossary).find((one) => one.id === id);
  if (!entry) throw missingRecord('data record in database table glossary_entries.');
  call.world.school.open(call.person, entry.glossary.id);
  // An entry awaiting approval does exist, so other people get a different error from the one for
  // an unknown id.
  if (!visibleEntries(call, entry.glossary).includes(entry)) {
    throw new SiteError('invalidentry', 'Incorrect entry');
  }
  return entry;
}

define('mod_glossary_get_entry_by_id', { id: int }, ({ id }, call) => {
  const entry = openEntry(call, id);
  return {
    entry: entryRecord(call, entry),
    ratinginfo: ratingInfo(call, entry.glossary, 'entry', [entry]),
    permissions: { candelete: false, canupdate: false },
    warnings: [],
  };
});

define('mod_glossary_get_categories', { id: int, ...range }, ({ id, from, limit }, call) => {
  const glossary = openGlossary(call, id);
  const all = categoriesOf(glossary);
  return {
    count: all.length,
    categories: all.slice(from, from + limit).map((category) => ({
      ...category,
      glossaryid: glossary.instance,
      usedynalink: false,
    })),
    warnings: [],
  };
});

// Writing

function mayAdd(call: Call, glossary: Activity): boolean {
  // Teachers may write even in a closed glossary. The list of glossaries reports this same answer,
  // so what a client is told agrees with what adding an entry allows.
  return teaches(call, glossary) || !glossary.settings.closed;
}

const OPTIONS = ['attachmentsid', 'categories', 'aliases', 'usedynalink', 'casesensitive', 'fullmatch'];

function readOptions(given: readonly { readonly name: string; readonly value: string }[]): Map<string, string> {
  // Everything is checked before anything is read: unknown names are refused, and all options but
  // the two lists must consist of digits. If a name is given twice, the later value counts.
  for (const { name, value } of given) {
    const isList = name === 'categories' || name === 'aliases';
    if (!OPTIONS.includes(name) || (!isList && !/^\d+$/.test(value))) {
      throw new SiteError('errorinvalidparam', `The parameter ${name} is invalid.`);
    }
  }
  return new Map(given.map(({ name, value }) => [name, value]));
}

/**
 * Turns the ids of clients into the places that entries store: in module 12, "122,121" becomes 1
 * and 0 if both are known. Empty pieces are dropped, so an empty string gives no categories, while
 * an unknown or non-numeric id is an error.
 */
function idsIn(given: string, known: readonly { readonly id: number }[]): number[] {
  const ids = given.split(',').filter(Boolean).map(Number);
  return ids.map((id) => {
    const place = known.findIndex((one) => one.id === id);
    if (place < 0) throw new SiteError('errorinvalidparam', 'The parameter categories is invalid.');
    return place;
  });
}

define(
  'mod_glossary_add_entry',
  { glossaryid: int, concept: text, definition: text, definitionformat: int, options: optional(options, []) },
  ({ glossaryid, concept, definition, options: given }, call) => {
    const { world, person } = call;
    const glossary = openGlossary(call, glossaryid);
    const chosen = readOptions(given);
    if (!mayAdd(call, glossary)) throw new SiteError('nopermissions', 'Sorry, you can’t write entries here');
    if (!concept.trim() || !plain(definition).trim()) {
      throw new SiteError('errorinvalidparam', 'An entry needs a concept and a definition.');
    }
    const entries = entriesOf(world, glossary);
    // It was typed as plain text.
    const name = concept.trim().replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
    // Looks at all entries, also those the caller can't see. The new name is compared escaped, as
    // concepts are stored. Ampersands are escaped before the angle brackets, or the ampersand of
    // an escaped bracket would be escaped again.
    if (!glossary.settings.duplicates && entries.some((one) => one.concept.toLowerCase() === name.toLowerCase())) {
      throw new SiteError('errconceptalreadyexists', 'This concept exists already. Each has only one entry here.');
    }
    // One above the highest id in use. In an empty glossary of module 12 the base 120,000 is the
    // highest, so the first entry gets 120,001, just as a planned one would.
    const id = Math.max(glossary.id * IDS_EACH, ...entries.map((one) => one.id)) + 1;
    const time = world.now();
    // The categories are resolved while the entry is being put together, so a wrong one throws
    // before the list has changed.
    entries.push({
      id,
      glossary,
      concept: name,
      definition,
      authorId: person.id,
      created: time,
      modified: time,
      approved: !glossary.settings.approval || teaches(call, glossary),
      categories: idsIn(chosen.get('categories') ?? '', categoriesOf(glossary)),
      aliases: (chosen.get('aliases') ?? '').split(',').filter(Boolean),
      tags: [],
    });
    const draft = Number(chosen.get('attachmentsid') ?? 0);
    // A draft number of 0, or none, means no attachments. The files go to the area of the new id,
    // where entryRecord looks for them.
    if (draft) world.files.adoptDraft(person, draft, areaOf(glossary, 'attachment', id));
    noteChange(world, glossary, 'entries');
    world.progress.fulfil(person, glossary, 'submitted');
    return { entryid: id, warnings: [] };
  },
);

define('mod_glossary_view_glossary', { id: int, mode: text }, ({ id, mode }, call) => {
  if (!['letter', 'cat', 'date', 'author'].includes(mode)) throw new SiteError('invalidparameter', 'Unknown mode');
  return viewed(call, openGlossary(call, id));
});

// Glossaries with other word lists are left out before their entries are asked for, so a tag
// search doesn't cause the large ones to be built.
defineTagArea('mod_glossary', 'glossary_entries', (call, tag) =>
  call.world.school
    .allOf('glossary')
    .filter((glossary) => glossary.settings.words === 'boat' && call.world.school.mayOpen(call.person, glossary))
    .flatMap((glossary) =>
      visibleEntries(call, glossary)
        .filter(({ tags }) => tags.includes(tag))
        .map((entry) => ({
          heading: show(call, entry.concept),
          url: `${call.root}/mod/glossary/showentry.php?eid=${entry.id}`,
          detail: glossary.name,
          picture: pictureUrl(call, call.world.accounts.byId(entry.authorId)!),
        })),
    ),
);
