/*
 * Gets the record of a page with its text, whichever way the site offers it. The record comes from
 * the web service; when it has no text, the text is read from the module's `index.html`, and the
 * relative names in it are replaced with the addresses of the files. Callers get a string in both
 * cases.
 */
import { Injectable } from '@angular/core';
import { CoreActivityRecord, CoreActivityRecords } from '@/core/courses/services/activity-records';
import { readContentFile } from '@/core/courses/services/content-files';
import { pathOfContent } from '@/core/courses/services/content-pages';
import { CoreCourse } from '@/core/courses/services/course';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreDomUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';

export interface AddonModPageRecord extends CoreActivityRecord {
  /** HTML. */
  content: string;
  /** When it was last changed, in seconds. */
  timemodified?: number;
  /** What the teacher chose to show with it. */
  displayoptions?: string;
}

const COMPONENT = 'mod_page';

/** Pages of courses. */
@Injectable({ providedIn: 'root' })
export class AddonModPageProvider {
  private readonly pages = new CoreActivityRecords<AddonModPageRecord>('mod_page_get_pages_by_courses', 'pages');

  async getPage(courseId: number, cmId: number, options?: CoreReadOptions): Promise<AddonModPageRecord> {
    const page = await this.pages.get(courseId, cmId, options);
    // Only a missing text leads to the file. An empty one is kept, since `??` doesn't replace an
    // empty string.
    return { ...page, content: page.content ?? (await this.readText(courseId, cmId, options)) };
  }

  /** Older sites have it only as a file, which names others as if they lay beside it. */
  private async readText(courseId: number, cmId: number, options?: CoreReadOptions): Promise<string> {
    const { contents = [] } = await CoreCourse.instance.getModule(cmId, courseId, { component: COMPONENT, ...options });
    const index = contents.find(({ filename }) => filename === 'index.html');
    // Pairs each file's path as the text names it with its real address, which is what the
    // replacement below looks up.
    const addresses = contents.map((file) => [pathOfContent(file), file.fileurl ?? ''] as const);
    // Without an index file the page is empty rather than an error.
    const html = index ? await readContentFile(index, COMPONENT, cmId) : '';
    return CoreDomUtils.instance.restoreSourcesInHtml(html, Object.fromEntries(addresses));
  }
}

export class AddonModPage extends makeSingleton(AddonModPageProvider) {}
