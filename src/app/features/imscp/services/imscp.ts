/*
 * Gives the record of a package, its files and its table of contents. The table isn't asked for
 * separately: it comes among the module's contents, so `getItems` works on what `getContents`
 * gave. For a download, `prepareDownload` adds the files of the introduction.
 */
import { Injectable } from '@angular/core';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { CoreActivityRecord, CoreActivityRecords, introFilesOf } from '@/core/courses/services/activity-records';
import { CoreCourse } from '@/core/courses/services/course';
import type { CoreCourseModuleContent } from '@/core/courses/services/records';
import { CoreContentHost } from '@/services/content-host';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreTextUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';

/** An entry of the table of contents. */
export interface AddonModImscpItem {
  /** Its place inside the package. Headings have none. */
  href?: string;
  title: string;
  /** 0 at the top. */
  level: number;
}

/** As sites write the table of contents. */
interface TocEntry {
  title?: string;
  href?: string;
  subitems?: TocEntry[];
}

/** Packages of web pages. */
@Injectable({ providedIn: 'root' })
export class AddonModImscpProvider {
  static readonly COMPONENT = 'mod_imscp';

  private readonly packages = new CoreActivityRecords<CoreActivityRecord>('mod_imscp_get_imscps_by_courses', 'imscps');

  getPackage(courseId: number, cmId: number, options?: CoreReadOptions): Promise<CoreActivityRecord> {
    return this.packages.get(courseId, cmId, options);
  }

  async getContents(courseId: number, cmId: number, options?: CoreReadOptions): Promise<CoreCourseModuleContent[]> {
    const component = AddonModImscpProvider.COMPONENT;
    // Options come after the component and would win if they named one. A module without contents
    // gives an empty list.
    return (await CoreCourse.instance.getModule(cmId, courseId, { component, ...options })).contents ?? [];
  }

  /** The table of contents, in reading order. */
  getItems(contents: readonly CoreCourseModuleContent[]): AddonModImscpItem[] {
    // The table is an entry of its own among the files, recognised by both type and name.
    const structure = contents.find(({ type, filename }) => type === 'content' && filename === 'structure');
    const toc = CoreTextUtils.instance.parseJSON<TocEntry[]>(structure?.content ?? '', []);
    // Text can be valid JSON and still be no list, such as an object; the package then has no
    // entries.
    return Array.isArray(toc) ? listItems(toc, 0) : [];
  }

  /** Gives the files that the course doesn't list. */
  async prepareDownload(
    courseId: number,
    cmId: number,
    options: CoreReadOptions,
  ): Promise<readonly CoreWSFileRecord[]> {
    // Both run side by side, and a failure of either fails the preparation.
    const [record] = await Promise.all([this.getPackage(courseId, cmId, options), CoreContentHost.instance.install()]);
    return introFilesOf(record);
  }
}

export class AddonModImscp extends makeSingleton(AddonModImscpProvider) {}

/**
 * Puts each entry right before its subentries: A with B inside, followed by C, gives A at level 0,
 * B at 1 and C at 0. An empty `href` becomes undefined, so that such an entry counts as a heading.
 */
function listItems(entries: readonly TocEntry[], level: number): AddonModImscpItem[] {
  return entries.flatMap(({ title = '', href, subitems = [] }) => [
    { title, href: href || undefined, level },
    ...listItems(subitems, level + 1),
  ]);
}
