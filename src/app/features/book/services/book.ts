import { Injectable } from '@angular/core';
import { translatedError } from '@/classes/translated-error';
import { CoreActivityRecord, CoreActivityRecords } from '@/core/courses/services/activity-records';
import { readContentFile } from '@/core/courses/services/content-files';
import { CoreCourse } from '@/core/courses/services/course';
import type { CoreCourseModuleContent } from '@/core/courses/services/records';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreDomUtils, CoreTextUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';

export interface AddonModBookRecord extends CoreActivityRecord {
  /** Marks in the table of contents: 0 none, 1 numbers, 2 bullets, 3 only indentation. */
  numbering: number;
  /** The bars between chapters: 0 none, 1 with arrows, 2 with titles. */
  navstyle?: number;
}

export interface AddonModBookChapter {
  id: number;
  /** HTML. */
  title: string;
  /** 1 for a subchapter. */
  level: number;
  /** "2.1"; hidden chapters are not counted. */
  number: string;
  hidden: boolean;
}

/** What a chapter consists of. */
export interface AddonModBookChapterContents {
  /** Its text. */
  index?: CoreCourseModuleContent;
  /** The addresses of the files that it names, by their names. */
  files: Record<string, string>;
  tags: NonNullable<CoreCourseModuleContent['tags']>;
}

/** As sites write the table of contents. */
interface TocEntry {
  title?: string;
  href?: string;
  level?: number | string;
  hidden?: number | string | boolean;
  subitems?: TocEntry[];
}

/** Books of courses. */
@Injectable({ providedIn: 'root' })
export class AddonModBookProvider {
  private readonly books = new CoreActivityRecords<AddonModBookRecord>('mod_book_get_books_by_courses', 'books');

  getBook(courseId: number, cmId: number, options?: CoreReadOptions): Promise<AddonModBookRecord> {
    return this.books.get(courseId, cmId, options);
  }

  /** What the chapters and the table of contents are made of. */
  async getContents(courseId: number, cmId: number, options?: CoreReadOptions): Promise<CoreCourseModuleContent[]> {
    return (await CoreCourse.instance.getModule(cmId, courseId, { component: 'mod_book', ...options })).contents ?? [];
  }

  /** In reading order. */
  getChapters(contents: readonly CoreCourseModuleContent[]): AddonModBookChapter[] {
    const structure = contents.find(({ type, filename }) => type === 'content' && filename === 'structure');
    const toc = CoreTextUtils.instance.parseJSON<TocEntry[]>(structure?.content ?? '', []);
    return Array.isArray(toc) ? listChapters(toc, '') : [];
  }

  /** What each chapter consists of, by its id. */
  getContentsMap(contents: readonly CoreCourseModuleContent[]): Map<number, AddonModBookChapterContents> {
    const map = new Map<number, AddonModBookChapterContents>();
    for (const file of contents) {
      const [, id, folder] = /^\/(\d+)\/(.*)$/.exec(file.filepath ?? '') ?? [];
      if (file.type !== 'file' || !id) {
        continue;
      }
      let chapter = map.get(Number(id));
      if (!chapter) {
        chapter = { files: {}, tags: [] };
        map.set(Number(id), chapter);
      }
      if (file.filename === 'index.html' && !folder) {
        chapter.index = file;
        chapter.tags = file.tags ?? [];
      } else if (file.fileurl) {
        chapter.files[folder + file.filename] = file.fileurl;
      }
    }
    return map;
  }

  /** The HTML of a chapter. */
  async getChapterContent(chapter: AddonModBookChapterContents | undefined, cmId: number): Promise<string> {
    if (!chapter?.index) {
      throw translatedError('addon.mod_book.errorchapter');
    }
    const html = await readContentFile(chapter.index, 'mod_book', cmId);
    // A chapter names its files as if it lay beside them.
    return CoreDomUtils.instance.restoreSourcesInHtml(html, chapter.files);
  }
}

export class AddonModBook extends makeSingleton(AddonModBookProvider) {}

function listChapters(entries: readonly TocEntry[], prefix: string): AddonModBookChapter[] {
  let count = 0;
  return entries.flatMap((entry) => {
    const hidden = Number(entry.hidden) === 1;
    const number = hidden ? '' : `${prefix}${++count}`;
    const chapter: AddonModBookChapter = {
      id: parseInt(entry.href ?? '', 10),
      title: entry.title ?? '',
      level: Number(entry.level) || 0,
      number,
      hidden,
    };
    return [...(chapter.id ? [chapter] : []), ...listChapters(entry.subitems ?? [], number && `${number}.`)];
  });
}
