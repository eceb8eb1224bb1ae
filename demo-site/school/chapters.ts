import { page } from './samples.ts';
import type { SchoolFile } from './courses.ts';
import type { TagName } from './tags.ts';

/** A chapter of a book. */
export interface Chapter {
  /** Unique in the whole school. */
  readonly id: number;
  /** HTML */
  readonly title: string;
  /** 1: part of the last chapter with 0. */
  readonly level: 0 | 1;
  readonly hidden?: true;
  /** HTML; its files are named relative to the chapter. */
  readonly content: string;
  readonly files?: readonly SchoolFile[];
  readonly tags?: readonly TagName[];
}

export function chapterFiles(chapters: readonly Chapter[]): SchoolFile[] {
  return chapters.flatMap(({ id, title, content, files = [] }) =>
    [page('index.html', title, content), ...files].map((file) => ({ ...file, area: 'chapter', itemId: id })),
  );
}
