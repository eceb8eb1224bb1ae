import { Injectable } from '@angular/core';
import { CoreActivityAnswers } from '@/core/courses/services/activity-answers';
import { CoreActivityRecords } from '@/core/courses/services/activity-records';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreSites, CoreTextUtils, CoreUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModGlossaryBrowseMode, orderOf } from './browse-modes';
import type {
  AddonModGlossaryCategory,
  AddonModGlossaryEntry,
  AddonModGlossaryEntryDetails,
  AddonModGlossaryEntryOptions,
  AddonModGlossaryRecord,
} from './glossary-records';
import { moduleNotFound } from '@/core/courses/services/module-not-found';

/** What a list of entries answers: a way to browse, or a text to search. */
export type AddonModGlossaryQuestion = { mode: AddonModGlossaryBrowseMode['key'] } | { search: string };

export interface AddonModGlossaryEntriesPage {
  entries: AddonModGlossaryEntry[];
  /** Of the whole list. */
  pageCount: number;
}

/** An entry as the site takes it. */
export interface AddonModGlossaryEntryToAdd {
  glossaryId: number;
  /** Plain text. */
  concept: string;
  definition: string;
  /** Only those that the glossary offers. */
  options: Partial<AddonModGlossaryEntryOptions>;
  /** The draft area with its files. */
  attachmentsId?: number;
}

/** What it takes to read the entries of a glossary. */
export type AddonModGlossaryPlace = Pick<AddonModGlossaryRecord, 'id' | 'coursemodule'>;

interface EntriesReply {
  /** On all pages. */
  count: number;
  entries: AddonModGlossaryEntry[];
}

const PAGE_SIZE = 50;
/** So many pages are read at a time. */
const AT_ONCE = 20;

/** Glossaries on the site. What waits on the device: `glossary-offline.ts`. */
@Injectable({ providedIn: 'root' })
export class AddonModGlossaryProvider {
  static readonly COMPONENT = 'mod_glossary';
  /** What waits on the device has changed. Carries the number of the module, `cmId`. */
  static readonly UNSENT_CHANGED = 'addon_mod_glossary_unsent_changed';

  private readonly glossaries = new CoreActivityRecords<AddonModGlossaryRecord>(
    'mod_glossary_get_glossaries_by_courses',
    'glossaries',
  );
  private readonly answers = new CoreActivityAnswers(AddonModGlossaryProvider.COMPONENT);

  getGlossary(courseId: number, cmId: number, options?: CoreReadOptions): Promise<AddonModGlossaryRecord> {
    return this.glossaries.get(courseId, cmId, options);
  }

  /** The glossaries of a course, or of all courses of the user. */
  getGlossaries(courseId?: number, options?: CoreReadOptions): Promise<AddonModGlossaryRecord[]> {
    return this.glossaries.getAll(courseId, options);
  }

  /**
   * One page of a list, in the order in which it is shown; pages count from 0. Of a glossary that was downloaded, the
   * device makes all lists itself when the site can't be reached.
   */
  async getEntries(
    glossary: AddonModGlossaryPlace,
    question: AddonModGlossaryQuestion,
    page = 0,
    options: CoreReadOptions = {},
  ): Promise<AddonModGlossaryEntriesPage> {
    try {
      return await this.readPage(glossary, question, page, options);
    } catch (error) {
      const mustAsk = isWebServiceError(error) || options.readingStrategy === ReadingStrategy.OnlyNetwork;
      const made = mustAsk ? undefined : await this.makeList(glossary, question, options.siteId);
      if (!made) {
        throw error;
      }
      const start = page * PAGE_SIZE;
      return { entries: made.slice(start, start + PAGE_SIZE), pageCount: pagesFor(made.length) };
    }
  }

  /** All entries of a glossary, by letter or by category. */
  async getAllEntries(
    glossary: AddonModGlossaryPlace,
    mode: 'letter' | 'cat',
    options: CoreReadOptions = {},
  ): Promise<AddonModGlossaryEntry[]> {
    const { entries, pageCount } = await this.getEntries(glossary, { mode }, 0, options);
    const all = [...entries];
    for (let next = 1; next < pageCount; next += AT_ONCE) {
      const some = Array.from({ length: Math.min(AT_ONCE, pageCount - next) }, (_, index) => next + index);
      const pages = await Promise.all(some.map((page) => this.getEntries(glossary, { mode }, page, options)));
      all.push(...pages.flatMap((page) => page.entries));
    }
    return all;
  }

  /** One entry, with how it is rated, and its glossary. Addresses name only the entry. */
  async getEntry(
    entryId: number,
    { courseId, cmId = 0 }: { courseId?: number; cmId?: number },
    options: CoreReadOptions = {},
  ): Promise<AddonModGlossaryEntryDetails> {
    const read = this.answers.read<Omit<AddonModGlossaryEntryDetails, 'glossary'>>(
      'mod_glossary_get_entry_by_id',
      { id: entryId },
      { cmId, ...options },
    );
    const found = await read.catch(async (error: unknown) => {
      // The lists hold it too, all but its ratings.
      const entry = isWebServiceError(error) ? undefined : await this.findListed(entryId, { courseId, cmId }, options);
      if (!entry) {
        throw error;
      }
      return { entry };
    });
    const isIts = ({ id }: AddonModGlossaryRecord): boolean => id === found.entry.glossaryid;
    const glossary =
      (await ignoreErrors(this.getGlossaries(courseId, options)))?.find(isIts) ??
      // The text that led here may stand in another course.
      (await this.getGlossaries(undefined, options)).find(isIts);
    if (!glossary) {
      throw moduleNotFound();
    }
    return { ...found, glossary };
  }

  async getAllCategories(
    glossaryId: number,
    options: CoreReadOptions & { cmId: number },
  ): Promise<AddonModGlossaryCategory[]> {
    const all: AddonModGlossaryCategory[] = [];
    for (let more = true; more;) {
      const { count, categories } = await this.answers.read<{ count: number; categories: AddonModGlossaryCategory[] }>(
        'mod_glossary_get_categories',
        { id: glossaryId, from: all.length, limit: PAGE_SIZE },
        options,
      );
      all.push(...categories);
      more = categories.length > 0 && all.length < count;
    }
    return all;
  }

  /** Gives the id of the new entry. Fails with the site's reason when it refuses. */
  async addEntry(entry: AddonModGlossaryEntryToAdd, siteId?: string): Promise<number> {
    const { categories, aliases, ...linking } = entry.options;
    const site = await CoreSites.instance.getSite(siteId);
    const options = {
      ...linking,
      categories: categories?.join(','),
      aliases: aliases
        ?.split(/[\n,]/)
        .map((alias) => alias.trim())
        .filter(Boolean)
        .join(','),
      attachmentsid: entry.attachmentsId,
    };
    const { entryid } = await site.write<{ entryid: number }>('mod_glossary_add_entry', {
      glossaryid: entry.glossaryId,
      concept: entry.concept,
      definition: entry.definition,
      definitionformat: 1,
      options: CoreUtils.instance.objectToArrayOfObjects(options, 'name', 'value'),
    });
    return entryid;
  }

  private async readPage(
    glossary: AddonModGlossaryPlace,
    question: AddonModGlossaryQuestion,
    page: number,
    options: CoreReadOptions,
  ): Promise<AddonModGlossaryEntriesPage> {
    if (!('mode' in question) || question.mode !== 'cat') {
      const { count, entries } = await this.readEntries(glossary, question, page, options);
      return { entries, pageCount: pagesFor(count) };
    }
    // By category the site lists only what has one. Below these follow the others.
    const [first, others] = await Promise.all([
      this.readEntries(glossary, question, 0, options),
      this.readEntries(glossary, 'uncategorised', 0, options),
    ]);
    const lastPage = Math.max(0, pagesFor(first.count) - 1);
    const entries = page > lastPage ? [] : (await this.readEntries(glossary, question, page, options)).entries;
    if (page >= lastPage) {
      entries.push(...(await this.readEntries(glossary, 'uncategorised', page - lastPage, options)).entries);
    }
    return { entries, pageCount: lastPage + Math.max(1, pagesFor(others.count)) };
  }

  private readEntries(
    { id, coursemodule: cmId }: AddonModGlossaryPlace,
    question: AddonModGlossaryQuestion | 'uncategorised',
    page: number,
    options: CoreReadOptions,
  ): Promise<EntriesReply> {
    const [by, args] = functionFor(question);
    return this.answers.read<EntriesReply>(
      `mod_glossary_get_entries_by_${by}`,
      { id, ...args, from: page * PAGE_SIZE, limit: PAGE_SIZE },
      { cmId, ...options },
    );
  }

  /** A list that was never read, made of the one by letter: only when the device has all of that. */
  private async makeList(
    glossary: AddonModGlossaryPlace,
    question: AddonModGlossaryQuestion,
    siteId?: string,
  ): Promise<AddonModGlossaryEntry[] | undefined> {
    const compare = 'mode' in question ? orderOf(question.mode).compare : undefined;
    if ('mode' in question && !compare) {
      return undefined;
    }
    const options = { readingStrategy: ReadingStrategy.OnlyCache, siteId };
    const all = await ignoreErrors(this.getAllEntries(glossary, 'letter', options));
    return 'search' in question ? all?.filter((entry) => contains(entry, question.search)) : all?.toSorted(compare);
  }

  private async findListed(
    entryId: number,
    { courseId, cmId }: { courseId?: number; cmId: number },
    { siteId }: CoreReadOptions,
  ): Promise<AddonModGlossaryEntry | undefined> {
    const options = { readingStrategy: ReadingStrategy.OnlyCache, siteId };
    const glossaries = (await ignoreErrors(this.getGlossaries(courseId, options))) ?? [];
    for (const glossary of glossaries) {
      const all =
        !cmId || cmId === glossary.coursemodule
          ? await ignoreErrors(this.getAllEntries(glossary, 'letter', options))
          : undefined;
      const entry = all?.find(({ id }) => id === entryId);
      if (entry) {
        return entry;
      }
    }
    return undefined;
  }
}

export class AddonModGlossary extends makeSingleton(AddonModGlossaryProvider) {}

/** The end of the name of the site's function, and what it is asked. */
function functionFor(
  question: AddonModGlossaryQuestion | 'uncategorised',
): readonly [by: string, args: Readonly<Record<string, string | number>>] {
  if (question === 'uncategorised') {
    return ['category', { categoryid: -1 }];
  }
  return 'search' in question ? ['search', { query: question.search }] : orderOf(question.mode).read;
}

function pagesFor(count: number): number {
  return Math.ceil(count / PAGE_SIZE);
}

function contains({ concept, definition }: AddonModGlossaryEntry, text: string): boolean {
  const { cleanTags } = CoreTextUtils.instance;
  return [concept, definition].some((html) => cleanTags(html, true).toLowerCase().includes(text.toLowerCase()));
}
