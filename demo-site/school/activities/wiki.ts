/*
 * Plans wikis that differ in who writes: everybody, each group, each person, or teachers alone.
 * Each plan names its `firstPage` and brings pages that point to one another by title in double
 * brackets. The log book is kept apart as a constant, together with the picture it shows.
 */
import type { ActivityPlan, SchoolFile } from '../courses.ts';
import { picture } from '../samples.ts';
import type { TagName } from '../tags.ts';

/** A page as it is when the world begins. "[[Title]]" leads to a page, or to the place where it can be written. */
export interface WikiPagePlan {
  /**
   * Serves as the key of the page: `firstPage` and the links must repeat it letter for letter,
   * accents included.
   */
  readonly title: string;
  /**
   * HTML, with links in double brackets.
   */
  readonly text: string;
  readonly by: number;
  /** The place of its group among those of the course; for a wiki of groups. */
  readonly group?: number;
  readonly tags?: readonly TagName[];
}

/**
 * Covers both kinds of link: [[Watches]] and [[Élan]] lead to pages of this list, while [[Things
 * we lost]] has none and leads to the place where it can be written.
 */
const LOG_BOOK: WikiPagePlan[] = [
  {
    title: 'Log book',
    by: 4,
    text:
      '<p>Everything that the next watch should know. Start with [[Watches]], then read [[Tides at the pier]].</p>' +
      '<p><img src="@@PLUGINFILE@@/pier.png" alt="The pier at low tide"></p>' +
      '<h3>Still missing</h3><p>Who writes [[Things we lost]]? And somebody should mend [[Élan]].</p>',
    tags: ['boats', 'weather'],
  },
  {
    title: 'Watches',
    by: 7,
    text:
      '<h3>By day</h3><p>Four hours each. Wake the next one with <em>tea</em>, never with water.</p>' +
      '<h3>By night</h3><p>Two people, two hours. Back to the [[Log book]].</p>',
  },
  {
    title: 'Tides at the pier',
    by: 6,
    text: '<p>潮の満ち引き: add forty minutes to the table in the harbour office.</p>',
    tags: ['rock pools'],
  },
  { title: 'Élan', by: 8, text: '<p>The small boat. Her left oar is the right one.</p>' },
  { title: 'engine', by: 9, text: '<p>Ask Daniel first.</p>' },
];

/**
 * The spread comes first, so `area` and `itemId` win over whatever `picture` sets. The file name
 * has to match the pier.png in the text of the log book.
 */
const files: SchoolFile[] = [{ ...picture('pier.png', 81), area: 'attachments', itemId: 0 }];

/**
 * In the wiki of groups, `group: 0` is the first group of the course, so the second starts without
 * a page. `LOG_BOOK` and `files` are shared between calls, whereas the other plans are made anew
 * each time.
 */
export const wikis = (): ActivityPlan[] => [
  {
    type: 'wiki',
    name: 'Our log book',
    intro: '<p>Everybody writes, everybody mends.</p>',
    files,
    settings: { firstPage: 'Log book', pages: LOG_BOOK },
  },
  {
    type: 'wiki',
    name: 'What each boat has learnt',
    intro: '<p>Each boat has a wiki of its own, and may read that of the other.</p>',
    groupMode: 2,
    settings: {
      firstPage: 'Our boat',
      pages: [
        { title: 'Our boat', by: 7, group: 0, text: '<p>Blue, and faster than the red one.</p>' },
      ] satisfies WikiPagePlan[],
    },
  },
  {
    type: 'wiki',
    name: 'My own sea',
    intro: '<p>A notebook with links, for you and your teachers alone.</p>',
    settings: {
      mode: 'individual',
      firstPage: 'My sea',
      pages: [{ title: 'My sea', by: 6, text: '<p>静かな朝。 [[Gulls]]</p>' }] satisfies WikiPagePlan[],
    },
  },
  {
    type: 'wiki',
    name: 'Rules of the house',
    intro: '<p>Only teachers write here.</p>',
    settings: {
      firstPage: 'Rules',
      closed: true,
      pages: [{ title: 'Rules', by: 4, text: '<p>Shoes stay outside.</p>' }] satisfies WikiPagePlan[],
    },
  },
];
