import { Injectable } from '@angular/core';
import { translatedError } from '@/classes/translated-error';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { CoreActivityRecord, CoreActivityRecords, introFilesOf } from '@/core/courses/services/activity-records';
import { CoreCourse } from '@/core/courses/services/course';
import type { CoreCourseModuleContent, CoreCourseModuleRecord } from '@/core/courses/services/records';
import { CoreContentHost } from '@/services/content-host';
import { CoreFileHelper } from '@/services/file-helper';
import { CoreFilepool } from '@/services/filepool';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { withName } from '@/services/utils/mimetype/embed';
import { CoreMimetypeUtils, CoreSites } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { makeSingleton } from '@/singletons/singleton';

export interface AddonModResourceRecord extends CoreActivityRecord {
  /** One of `CoreConstants.RESOURCELIB_DISPLAY_...`. */
  display?: number;
  displayoptions?: string;
}

/**
 * Where a file is shown: in a frame, apart from the app since it can hold scripts, in the screen itself, or outside; or
 * only on the site, which doesn't give it to the app.
 */
export type AddonModResourceMode = 'iframe' | 'page' | 'embedded' | 'external' | 'onsite';

/** The file itself comes first. Others are what a web page consists of. */
export type AddonModResourceFiles = readonly [CoreCourseModuleContent, ...CoreCourseModuleContent[]];

const WEB_PAGES = ['text/html', 'application/xhtml+xml'];

/** What the teacher wants to open apart from the course. */
const OUTSIDE: readonly (number | undefined)[] = [
  CoreConstants.RESOURCELIB_DISPLAY_DOWNLOAD,
  CoreConstants.RESOURCELIB_DISPLAY_NEW,
  CoreConstants.RESOURCELIB_DISPLAY_POPUP,
];

/** By its name: many songs have a type that stands for several kinds of files, not all of which browsers play. */
function isEmbeddable({ filename = '' }: CoreCourseModuleContent): boolean {
  return CoreMimetypeUtils.instance.canBeEmbedded(CoreMimetypeUtils.instance.getFileExtension(filename));
}

/** Files of courses. */
@Injectable({ providedIn: 'root' })
export class AddonModResourceProvider {
  static readonly COMPONENT = 'mod_resource';

  private readonly resources = new CoreActivityRecords<AddonModResourceRecord>(
    'mod_resource_get_resources_by_courses',
    'resources',
  );

  getResource(courseId: number, cmId: number, options?: CoreReadOptions): Promise<AddonModResourceRecord> {
    return this.resources.get(courseId, cmId, options);
  }

  async getFiles(courseId: number, cmId: number, options?: CoreReadOptions): Promise<AddonModResourceFiles> {
    const { contents } = await CoreCourse.instance.getModule(cmId, courseId, {
      component: AddonModResourceProvider.COMPONENT,
      ...options,
    });
    const [file, ...others] = contents?.filter(({ type }) => type === 'file') ?? [];
    if (!file) {
      throw translatedError('addon.mod_resource.errornofile');
    }
    return [file, ...others];
  }

  getMode({ display }: Pick<AddonModResourceRecord, 'display'>, file: CoreCourseModuleContent): AddonModResourceMode {
    const type = this.typeOf(file);
    if (!CoreSites.instance.getCurrentSite()?.canDownloadFiles()) {
      return 'onsite';
    }
    if (OUTSIDE.includes(display)) {
      return 'external';
    }
    if (isEmbeddable(file) || CoreMimetypeUtils.instance.canBeEmbedded(CoreMimetypeUtils.instance.getExtension(type))) {
      return 'embedded';
    }
    if (WEB_PAGES.includes(type)) {
      return 'page';
    }
    return type === 'application/pdf' && navigator.pdfViewerEnabled ? 'iframe' : 'external';
  }

  /** A picture or a player for the file, as HTML. */
  async getEmbeddedHtml(file: CoreCourseModuleContent, cmId: number): Promise<string> {
    const source = await CoreFilepool.instance.getSrcByUrl(
      CoreSites.instance.getCurrentSiteId(),
      CoreFileHelper.instance.getFileUrl(file),
      AddonModResourceProvider.COMPONENT,
      cmId,
      CoreFileHelper.instance.getFileTimemodified(file),
    );
    const mimetype = isEmbeddable(file) ? undefined : file.mimetype;
    const html = CoreMimetypeUtils.instance.getEmbeddedHtml({ ...file, mimetype }, source);
    return withName(html, file.filename ?? '');
  }

  /** Gives the files that the course doesn't list. */
  async prepareDownload(
    courseId: number,
    { id, contents = [] }: CoreCourseModuleRecord,
    options: CoreReadOptions,
  ): Promise<readonly CoreWSFileRecord[]> {
    if (contents.some((file) => WEB_PAGES.includes(this.typeOf(file)))) {
      await CoreContentHost.instance.install();
    }
    return introFilesOf(await this.getResource(courseId, id, options));
  }

  /** The address of the copy on the device, which is fetched when it is missing or old. */
  async getStoredUrl(file: CoreCourseModuleContent, cmId: number): Promise<string> {
    const timemodified = CoreFileHelper.instance.getFileTimemodified(file);
    const url = await CoreFilepool.instance.downloadUrl(
      CoreSites.instance.getCurrentSiteId(),
      CoreFileHelper.instance.getFileUrl(file),
      false,
      AddonModResourceProvider.COMPONENT,
      cmId,
      timemodified,
    );
    // A new version lies in the same place, and a frame loads an address only once.
    return `${url}?${timemodified}`;
  }

  private typeOf({ mimetype, filename = '' }: CoreCourseModuleContent): string {
    const extension = CoreMimetypeUtils.instance.getFileExtension(filename);
    return mimetype || CoreMimetypeUtils.instance.getMimeType(extension) || '';
  }
}

export class AddonModResource extends makeSingleton(AddonModResourceProvider) {}
