import { areaOf, defineByCourses, defineView, noteChange } from '../activities.ts';
import { defineCommand } from '../commands-of-areas.ts';
import { missingRecord, SiteError } from '../errors.ts';
import { escapeHtml } from '../escape.ts';
import { fileRecord } from '../files.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { bool, int, oneOf, optional, record, text } from '../schema.ts';
import type { WikiPagePlan } from '../school/activities/wiki.ts';
import type { Activity } from '../school/courses.ts';
import type { Person } from '../school/people.ts';
import { context } from '../school/school.ts';
import { tagRecords } from '../school/tags.ts';
import type { TagName } from '../school/tags.ts';
import { show } from '../texts.ts';
import { memory } from '../world.ts';
import type { World } from '../world.ts';

/** To whom a part of a wiki belongs; 0 and 0 where there is only one. */
interface Owner {
  readonly groupId: number;
  readonly userId: number;
}

interface Page extends Owner {
  readonly id: number;
  readonly wiki: Activity;
  readonly title: string;
  content: string;
  /** Rises with each change. */
  version: number;
  readonly tags: readonly TagName[];
  /** Who writes in it now, in which section, and until when, in seconds. */
  locks: readonly Lock[];
}

interface Lock {
  readonly by: number;
  /** Missing for the whole page. */
  readonly section?: string;
  readonly until: number;
}

const LOCK_SECONDS = 30;
const pages = memory((world) => ({ all: [] as Page[], planned: plan(world) }));

function plan(world: World): readonly Omit<Page, 'id'>[] {
  return world.school.allOf('wiki').flatMap((wiki) => {
    const { groups } = world.school.course(wiki.courseId);
    return ((wiki.settings.pages ?? []) as WikiPagePlan[]).map(({ title, text: content, by, group, tags = [] }) => ({
      wiki,
      title,
      content,
      tags,
      version: 1,
      locks: [],
      groupId: group === undefined ? 0 : groups[group].id,
      userId: isIndividual(wiki) ? by : 0,
    }));
  });
}

function pagesOf(world: World): Page[] {
  const made = pages(world);
  if (!made.all.length) made.all.push(...made.planned.map((page, index) => ({ ...page, id: 700 + index })));
  return made.all;
}

const isIndividual = ({ settings }: Activity) => settings.mode === 'individual';
const open = ({ world, person }: Call, instance: number) => world.school.openInstance(person, 'wiki', instance);
const teaches = ({ world, person }: Call, wiki: Activity) =>
  world.school.teaches(person, world.school.course(wiki.courseId));

/** The parts of a wiki that somebody may read. */
function ownersFor(call: Call, wiki: Activity): Owner[] {
  const { world, person } = call;
  const { groups, members } = world.school.course(wiki.courseId);
  if (isIndividual(wiki)) {
    const students = [...members].filter(([, { role }]) => role === 'student').map(([id]) => id);
    return (teaches(call, wiki) ? [person.id, ...students] : [person.id]).flatMap((userId) => {
      // With groups, people have a part in each of theirs.
      const own = wiki.groupMode ? groups.filter((group) => group.members.has(userId)) : [];
      return own.length ? own.map(({ id }) => ({ groupId: id, userId })) : [{ groupId: 0, userId }];
    });
  }
  if (!wiki.groupMode) return [{ groupId: 0, userId: 0 }];
  const seesAll = teaches(call, wiki) || wiki.groupMode === 2;
  return groups
    .filter((group) => seesAll || group.members.has(person.id))
    .map(({ id }) => ({ groupId: id, userId: 0 }));
}

function mayEdit(call: Call, wiki: Activity, { groupId, userId }: Owner): boolean {
  if (teaches(call, wiki)) return true;
  const { groups } = call.world.school.course(wiki.courseId);
  const isMember = !groupId || !!groups.find(({ id }) => id === groupId)?.members.has(call.person.id);
  return !wiki.settings.closed && isMember && (!userId || userId === call.person.id);
}

const isIn = (wiki: Activity, owner: Owner) => (page: Page) =>
  page.wiki === wiki && page.groupId === owner.groupId && page.userId === owner.userId;

/** A part gets its number with its first page. */
function numberOf(world: World, wiki: Activity, owner: Owner): number {
  return pagesOf(world).some(isIn(wiki, owner)) ? (wiki.id * 1000 + owner.groupId) * 100 + owner.userId : -1;
}

function findPage(call: Call, id: number): Page {
  const page = pagesOf(call.world).find((one) => one.id === id);
  if (!page) throw missingRecord('wiki_pages');
  open(call, page.wiki.instance);
  if (!ownersFor(call, page.wiki).some((owner) => isIn(page.wiki, owner)(page))) {
    throw new SiteError('cannotviewpage', 'You are not allowed to view this page');
  }
  return page;
}

/** The part that the arguments of a function name: by default the caller's own. */
function findOwner(call: Call, wiki: Activity, groupId: number, userId: number): Owner {
  const owners = ownersFor(call, wiki);
  const { groups } = call.world.school.course(wiki.courseId);
  const own = groups.find(({ members }) => members.has(call.person.id))?.id ?? owners[0]?.groupId ?? 0;
  const wanted = {
    groupId: wiki.groupMode ? (groupId < 0 ? own : groupId) : 0,
    userId: isIndividual(wiki) ? userId || call.person.id : 0,
  };
  const found = owners.find((owner) => owner.groupId === wanted.groupId && owner.userId === wanted.userId);
  if (!found) throw new SiteError('cannotviewpage', 'You are not allowed to view this part of the wiki');
  return found;
}

/** As people read it: with its links, its contents and a way to edit each section. */
function render(call: Call, page: Page): string {
  const { root, world } = call;
  const { id, wiki } = page;
  const siblings = pagesOf(world).filter(isIn(wiki, page));
  const linked = page.content.replace(/\[\[([^\]]+)\]\]/g, (_, title: string) => {
    const target = siblings.find((one) => one.title === title);
    const query = new URLSearchParams({ action: 'new', swid: String(numberOf(world, wiki, page)), title });
    return target
      ? `<a href="${root}/mod/wiki/view.php?pageid=${target.id}">${escapeHtml(title)}</a>`
      : `<a class="wiki_newentry" href="${root}/mod/wiki/create.php?${escapeHtml(String(query))}">${escapeHtml(title)}</a>`;
  });
  const titles = [...linked.matchAll(/<h3>(.*?)<\/h3>/g)].map(([, title]) => title);
  const text = linked.replace(/<h3>(.*?)<\/h3>/g, (_, title: string) => {
    const address = `${root}/mod/wiki/edit.php?pageid=${id}&amp;section=${encodeURIComponent(title)}`;
    return `<h3><a name="toc-${titles.indexOf(title) + 1}"></a>${title} <a class="wiki_edit_section" href="${address}">[edit]</a></h3>`;
  });
  const rows = titles.map(
    (title, index) =>
      `<p class="wiki-toc-section-1 wiki-toc-section">${index + 1}. <a href="#toc-${index + 1}">${title}</a></p>`,
  );
  const contents =
    titles.length > 1
      ? `<div class="wiki-toc"><p class="wiki-toc-title">Table of contents</p>${rows.join('')}</div>`
      : '';
  return show(call, contents + text, areaOf(wiki, 'attachments', 0));
}

/** What stands between a heading and the next one. */
function sectionOf({ content }: Page, section: string): string {
  const part = content.split(/(?=<h3>)/).find((one) => one.startsWith(`<h3>${section}</h3>`));
  if (part === undefined) throw new SiteError('invalidsection', 'This section does not exist');
  return part;
}

/** Others can write in other sections meanwhile. */
function takeLock({ world, person }: Call, page: Page, section?: string): void {
  const now = world.now();
  const others = page.locks.filter(({ by, until }) => by !== person.id && until > now);
  if (others.some((lock) => !section || !lock.section || lock.section === section)) {
    throw new SiteError(
      'pageislocked',
      'Somebody else is editing this page at the moment. Try again in a few minutes.',
    );
  }
  page.locks = [...others, { by: person.id, section, until: now + LOCK_SECONDS }];
}

function addPage(call: Call, wiki: Activity, owner: Owner, title: string, content: string): number {
  const { world, person } = call;
  const all = pagesOf(world);
  if (all.some((page) => isIn(wiki, owner)(page) && page.title === title)) {
    throw new SiteError('pageexists', 'This page already exists.');
  }
  const id = Math.max(...all.map((page) => page.id)) + 1;
  all.push({ ...owner, id, wiki, title, content, version: 1, locks: [], tags: [] });
  noteChange(world, wiki, 'pages');
  world.progress.fulfil(person, wiki, 'submitted');
  return id;
}

// Reading

defineByCourses('mod_wiki_get_wikis_by_courses', 'wiki', 'wikis', (call, wiki) => ({
  firstpagetitle: wiki.settings.firstPage,
  wikimode: wiki.settings.mode ?? 'collaborative',
  defaultformat: 'html',
  forceformat: 1,
  cancreatepages: ownersFor(call, wiki).some((owner) => mayEdit(call, wiki, owner)),
}));

define('mod_wiki_get_subwikis', { wikiid: int }, ({ wikiid }, call) => {
  const wiki = open(call, wikiid);
  return {
    subwikis: ownersFor(call, wiki).map((owner) => ({
      id: numberOf(call.world, wiki, owner),
      wikiid,
      groupid: owner.groupId,
      userid: owner.userId,
      canedit: mayEdit(call, wiki, owner),
    })),
    warnings: [],
  };
});

const part = { wikiid: int, groupid: optional(int, -1), userid: optional(int, 0) };
const pageOptions = record({
  sortby: optional(text, 'title'),
  sortdirection: optional(text, 'ASC'),
  includecontent: optional(bool, true),
});

define(
  'mod_wiki_get_subwiki_pages',
  { ...part, options: optional(pageOptions) },
  ({ wikiid, groupid, userid, options }, call) => {
    const wiki = open(call, wikiid);
    const owner = findOwner(call, wiki, groupid, userid);
    const found = pagesOf(call.world).filter(isIn(wiki, owner));
    return {
      pages: found.map((page) => ({
        id: page.id,
        subwikiid: numberOf(call.world, wiki, owner),
        title: show(call, escapeHtml(page.title)),
        firstpage: page.title === wiki.settings.firstPage,
        caneditpage: mayEdit(call, wiki, owner),
        ...((options?.includecontent ?? true) && { cachedcontent: render(call, page), contentformat: 1 }),
        tags: tagRecords(page.tags, context.activity(wiki.id)),
      })),
      warnings: [],
    };
  },
);

define('mod_wiki_get_subwiki_files', part, ({ wikiid, groupid, userid }, call) => {
  const wiki = open(call, wikiid);
  findOwner(call, wiki, groupid, userid);
  const files = call.world.files.list(areaOf(wiki, 'attachments', 0));
  return { files: files.map((file) => fileRecord(call.root, file)), warnings: [] };
});

define('mod_wiki_get_page_contents', { pageid: int }, ({ pageid }, call) => {
  const page = findPage(call, pageid);
  const { id, wiki, groupId, userId, title, version, tags } = page;
  return {
    page: {
      id,
      wikiid: wiki.instance,
      subwikiid: numberOf(call.world, wiki, page),
      groupid: groupId,
      userid: userId,
      title: show(call, escapeHtml(title)),
      cachedcontent: render(call, page),
      contentformat: 1,
      caneditpage: mayEdit(call, wiki, page),
      version,
      tags: tagRecords(tags, context.activity(wiki.id)),
    },
    warnings: [],
  };
});

// Writing

function checkEditable(call: Call, wiki: Activity, owner: Owner): void {
  if (!mayEdit(call, wiki, owner)) throw new SiteError('cannoteditpage', 'You can not edit this page.');
}

define(
  'mod_wiki_get_page_for_editing',
  { pageid: int, section: optional(text), lockonly: optional(bool, false) },
  ({ pageid, section, lockonly }, call) => {
    const page = findPage(call, pageid);
    checkEditable(call, page.wiki, page);
    takeLock(call, page, section);
    const content = section ? sectionOf(page, section) : page.content;
    return {
      pagesection: { ...(!lockonly && { content }), contentformat: 'html', version: page.version, warnings: [] },
    };
  },
);

define(
  'mod_wiki_new_page',
  {
    title: text,
    content: text,
    contentformat: optional(oneOf('html', 'creole', 'nwiki')),
    subwikiid: optional(int),
    wikiid: optional(int),
    userid: optional(int),
    groupid: optional(int),
  },
  ({ title, content, subwikiid, wikiid, userid = 0, groupid = -1 }, call) => {
    const { world } = call;
    const known = subwikiid && pagesOf(world).find((page) => numberOf(world, page.wiki, page) === subwikiid);
    if (!known && !wikiid) throw new SiteError('invalidparameter', 'Neither a subwiki nor a wiki is given');
    const wiki = open(call, known ? known.wiki.instance : wikiid!);
    const owner = known ? findOwner(call, wiki, known.groupId, known.userId) : findOwner(call, wiki, groupid, userid);
    checkEditable(call, wiki, owner);
    if (!title.trim()) throw new SiteError('titleshouldnotbeempty', 'The title should not be empty');
    return { pageid: addPage(call, wiki, owner, title.trim(), content), warnings: [] };
  },
);

define(
  'mod_wiki_edit_page',
  { pageid: int, content: text, section: optional(text) },
  ({ pageid, content, section }, call) => {
    const page = findPage(call, pageid);
    checkEditable(call, page.wiki, page);
    takeLock(call, page, section);
    page.content = section ? page.content.replace(sectionOf(page, section), () => content) : content;
    page.version++;
    page.locks = page.locks.filter(({ by }) => by !== call.person.id);
    noteChange(call.world, page.wiki, 'pages');
    call.world.progress.fulfil(call.person, page.wiki, 'submitted');
    return { pageid, warnings: [] };
  },
);

defineView('mod_wiki_view_wiki', 'wiki', 'wikiid');

/** Somebody else writes in a page, or has it open for it. */
defineCommand<{ username: string; page: string; content?: string; locked?: true }>(
  'wiki',
  ['username', 'page', 'content', 'locked'],
  (world, { username, page: title, content, locked }, named: (username: string) => Person) => {
    const page = pagesOf(world).find((one) => one.title === title);
    if (!page) throw new SiteError('unknowncommand', `There is no page "${title}"`);
    if (content !== undefined) {
      page.content = content;
      page.version++;
      noteChange(world, page.wiki, 'pages');
    }
    if (locked) page.locks = [{ by: named(username).id, until: world.now() + LOCK_SECONDS }];
  },
);
