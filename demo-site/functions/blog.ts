/*
 * Holds the blog entries of the school and answers the call that lists them, with filters and
 * pages, and the search for entries by tag. The entries are made through memory for a world,
 * together with the files they show or attach. Both ways of reading start from that same list,
 * which runs from the highest id to the lowest. Drafts reach their author through the list call
 * and nobody through the tag search.
 */
import { fileRecord } from '../files.ts';
import type { FileArea, StoredFile } from '../files.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { int, list, oneOf, optional, record } from '../schema.ts';
import { fullName } from '../school/people.ts';
import { pdfFile, picture } from '../school/samples.ts';
import { context } from '../school/school.ts';
import { TAGS, tagRecords } from '../school/tags.ts';
import type { TagName } from '../school/tags.ts';
import { show } from '../texts.ts';
import { memory } from '../world.ts';
import { defineTagArea } from './tags.ts';
import { pictureUrl } from './webservice.ts';

interface Entry {
  readonly id: number;
  readonly userid: number;
  readonly courseid: number;
  readonly cmid: number;
  readonly subject: string;
  readonly summary: string;
  readonly created: number;
  readonly lastmodified: number;
  readonly publishstate: 'draft' | 'site' | 'public';
  readonly uniquehash: string;
  readonly tags: readonly TagName[];
  readonly files: readonly StoredFile[];
}

/**
 * Takes just the id and the author, so that files can be stored before the entry itself has been
 * made. The area is 'post' for pictures inside the text and 'attachment' for files hung on the
 * entry.
 */
function areaOf(entry: Pick<Entry, 'id' | 'userid'>, area: string): FileArea {
  return { contextId: context.person(entry.userid), component: 'blog', area, itemId: entry.id };
}

/** What people write for the whole school, the latest first. */
const entries = memory((world): Entry[] => {
  const entry = (id: number, userid: number, subject: string, summary: string, more: Partial<Entry> = {}): Entry => {
    // Entries lie three days apart and a higher id is later: entry 1 is 57 days older than the
    // world, entry 13 is 21 days older. New ids should stay below 20, or the entry would no longer
    // lie before the world's birth.
    const created = world.birth - (20 - id) * 3 * 86400;
    return {
      id,
      userid,
      courseid: 0,
      cmid: 0,
      subject,
      summary,
      created,
      lastmodified: created,
      publishstate: 'site',
      uniquehash: '',
      tags: [],
      files: [],
      ...more,
    };
  };
  // Four authors take turns: index % 4 gives the people 6 to 9, so weeks 1, 5 and 9 are all by
  // person 6.
  const weeks = Array.from({ length: 9 }, (_, index) =>
    entry(index + 1, 6 + (index % 4), `Week ${index + 1} in the boat house`, '<p>We painted, and it rained.</p>', {
      tags: ['boats'],
    }),
  );
  const [photo, notes] = [
    { id: 13, userid: 3 },
    { id: 12, userid: 4 },
  ];
  world.files.add(areaOf(photo, 'post'), picture('heron.png', 61));
  return [
    ...weeks,
    entry(10, 8, 'Mein erster Monat', '<p>Das Meer ist <strong>immer</strong> da.</p>', { tags: ['Nachhaltigkeit'] }),
    entry(11, 3, 'Not finished yet', '<p>Only I can see this.</p>', { publishstate: 'draft' }),
    entry(notes.id, notes.userid, 'Notes from the survey &amp; what comes next', '<p>Thank you all.</p>', {
      courseid: 2,
      cmid: 206,
      tags: ['rock pools', 'weather'],
      files: [world.files.add(areaOf(notes, 'attachment'), pdfFile('Notes.pdf', 'Notes', ['Limpets: 512']))],
    }),
    entry(
      photo.id,
      photo.userid,
      'Two herons',
      '<p><img src="@@PLUGINFILE@@/heron.png" alt="A heron in the reeds"></p><p>Worth getting up at five.</p>',
      {
        publishstate: 'public',
        uniquehash: 'https://student.example/two-herons',
        lastmodified: world.birth - 3600,
        tags: ['photography'],
      },
    ),
  ].reverse();
});

function entryRecord(call: Call, entry: Entry) {
  // Takes out the fields that are sent in another form, so that own holds just what can go out as
  // it is. The subject and summary in it are overwritten below by their shown versions, which is
  // why own is spread first.
  const { files, tags, cmid, ...own } = entry;
  return {
    ...own,
    module: 'blog',
    moduleid: cmid,
    coursemoduleid: cmid,
    groupid: 0,
    subject: show(call, entry.subject),
    summary: show(call, entry.summary, areaOf(entry, 'post')),
    summaryformat: 1,
    summaryfiles: call.world.files.list(areaOf(entry, 'post')).map((file) => fileRecord(call.root, file)),
    attachment: files.length ? '1' : '0',
    attachmentfiles: files.map((file) => fileRecord(call.root, file)),
    tags: tagRecords(tags, context.person(entry.userid)),
  };
}

define(
  'core_blog_get_entries',
  {
    filters: optional(
      list(record({ name: oneOf('userid', 'courseid', 'cmid', 'entryid', 'groupid', 'tagid'), value: int })),
      [],
    ),
    page: optional(int, 0),
    perpage: optional(int, 10),
  },
  ({ filters, page, perpage }, call) => {
    const { school } = call.world;
    // When a filter name occurs twice, the later value wins. A tagid counts from 1, so it is
    // lowered by one to find its place in TAGS.
    const wanted = new Map(filters.map(({ name, value }) => [name, value]));
    // The results are dropped: these calls are made for the school's own handling of a person
    // entering a course or opening an activity, before any entry is read.
    if (wanted.has('courseid')) school.enter(call.person, wanted.get('courseid')!);
    if (wanted.has('cmid')) school.open(call.person, wanted.get('cmid')!);
    // Stays undefined for an unknown group. With a groupid filter that leaves no entries, instead
    // of switching the filter off.
    const group = school.courses.flatMap(({ groups }) => groups).find(({ id }) => id === wanted.get('groupid'));
    // A filter that wasn't given falls back to the entry's own value, which equals itself and lets
    // the entry through.
    const fits = (name: Parameters<typeof wanted.get>[0], value: number) => (wanted.get(name) ?? value) === value;
    const found = entries(call.world)
      .filter((entry) => entry.publishstate !== 'draft' || entry.userid === call.person.id)
      .filter((entry) => fits('userid', entry.userid) && fits('entryid', entry.id))
      .filter((entry) => fits('courseid', entry.courseid) && fits('cmid', entry.cmid))
      .filter((entry) => !wanted.has('groupid') || group?.members.has(entry.userid))
      .filter((entry) => !wanted.has('tagid') || entry.tags.includes(TAGS[wanted.get('tagid')! - 1]));
    // Pages count from 0, so page 1 with 10 per page starts at the eleventh entry. The total is
    // taken before cutting, which lets the reader know whether more pages follow.
    return {
      entries: found.slice(page * perpage, (page + 1) * perpage).map((entry) => entryRecord(call, entry)),
      totalentries: found.length,
      warnings: [],
    };
  },
);

defineTagArea('core', 'post', (call, tag) =>
  entries(call.world)
    .filter((entry) => entry.tags.includes(tag) && entry.publishstate !== 'draft')
    .map((entry) => {
      // Relies on the author of each entry being among the accounts; an entry for an unknown
      // person would break fullName here.
      const author = call.world.accounts.byId(entry.userid)!;
      return {
        heading: show(call, entry.subject),
        url: `${call.root}/blog/index.php?entryid=${entry.id}`,
        detail: fullName(author),
        picture: pictureUrl(call, author),
      };
    }),
);
