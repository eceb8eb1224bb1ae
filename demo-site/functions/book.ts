/*
 * Delivers books: their chapters as downloadable contents, their settings by course, the record of
 * a view and the chapters that carry a tag. Apart from the settings, these all get their chapters
 * from chaptersFor, so the rule about hidden chapters is kept in one place. The contents consist
 * of a table of contents followed by the files of each chapter, and the two are tied together by
 * the chapter's id in their paths.
 */
import {
  activitiesFor,
  areaOf,
  authorship,
  contentEntry,
  defineByCourses,
  defineContents,
  viewed,
} from '../activities.ts';
import { missingRecord } from '../errors.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { int, optional } from '../schema.ts';
import type { Chapter } from '../school/chapters.ts';
import type { Activity } from '../school/courses.ts';
import { tagRecords } from '../school/tags.ts';
import { show } from '../texts.ts';
import { defineTagArea } from './tags.ts';

/** Hidden chapters are only for those who edit the book. */
function chaptersFor({ world, person }: Call, activity: Activity): Chapter[] {
  const all = (activity.settings.chapters ?? []) as readonly Chapter[];
  const edits = world.school.teaches(person, world.school.course(activity.courseId));
  return all.filter((chapter) => edits || !chapter.hidden);
}

/**
 * Turns the flat, ordered list into two levels. With levels 0, 1, 1, 0 the first chapter finds its
 * successor at index 3 and takes the chapters at 1 and 2 as subitems; the last finds none (-1) and
 * takes whatever follows it.
 */
function tableOfContents(call: Call, chapters: readonly Chapter[]): object[] {
  const entry = (chapter: Chapter, subitems: object[]) => ({
    title: show(call, chapter.title),
    href: `${chapter.id}/index.html`,
    level: chapter.level,
    hidden: chapter.hidden ? '1' : '0',
    subitems,
  });
  return chapters.flatMap((chapter, index) => {
    // A chapter with a level has its place among the subitems of the main chapter before it, so it
    // gets no entry of its own here.
    if (chapter.level) return [];
    const next = chapters.findIndex((one, place) => place > index && !one.level);
    const inside = chapters.slice(index + 1, next < 0 ? undefined : next);
    return [
      entry(
        chapter,
        inside.map((one) => entry(one, [])),
      ),
    ];
  });
}

defineContents('book', (call, activity) => {
  const chapters = chaptersFor(call, activity);
  if (!chapters.length) return [];
  // The table of contents travels as if it were a file, but without an address or size: its JSON
  // text is in content.
  const structure = {
    type: 'content',
    filename: 'structure',
    filepath: '/',
    filesize: 0,
    fileurl: null,
    content: JSON.stringify(tableOfContents(call, chapters)),
    ...authorship(activity),
    timemodified: activity.changed,
  };
  // The chapter's id goes in front of the path, which keeps the index.html files of different
  // chapters apart and matches the href in the table of contents. That file also carries the
  // chapter's title, as its content, and the tags.
  const files = chapters.flatMap((chapter) =>
    call.world.files.list(areaOf(activity, 'chapter', chapter.id)).map((file) => ({
      ...contentEntry(call.root, activity, file),
      filepath: `/${chapter.id}${file.path}`,
      ...(file.name === 'index.html' && {
        content: show(call, chapter.title),
        tags: tagRecords(chapter.tags ?? [], file.contextId),
      }),
    })),
  );
  return [structure, ...files];
});

defineByCourses('mod_book_get_books_by_courses', 'book', 'books', (_, { settings, changed }) => ({
  numbering: settings.numbering ?? 1,
  navstyle: settings.navstyle ?? 1,
  customtitles: 0,
  timecreated: changed,
  timemodified: changed,
}));

define('mod_book_view_book', { bookid: int, chapterid: optional(int, 0) }, ({ bookid, chapterid }, call) => {
  const activity = call.world.school.openInstance(call.person, 'book', bookid);
  const chapters = chaptersFor(call, activity);
  // A chapterid of 0 stands for the book as a whole and is not looked up. A hidden chapter counts
  // as missing for someone who doesn't edit the book, because the list has already been filtered.
  if (chapterid && !chapters.some((chapter) => chapter.id === chapterid)) {
    throw missingRecord('data record in database table book_chapters.');
  }
  return viewed(call, activity);
});

// Going through chaptersFor keeps hidden chapters from showing up by their tags to those who can't
// read them.
defineTagArea('mod_book', 'book_chapters', (call, tag) =>
  activitiesFor(call, 'book', []).activities.flatMap((activity) =>
    chaptersFor(call, activity)
      .filter((chapter) => chapter.tags?.includes(tag))
      .map((chapter) => ({
        heading: show(call, chapter.title),
        url: `${call.root}/mod/book/view.php?id=${activity.id}&chapterid=${chapter.id}`,
        detail: show(call, activity.name),
        icon: `${call.root}/theme/image.php/harbour/book/1/icon`,
      })),
  ),
);
