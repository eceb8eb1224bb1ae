import { Injectable } from '@angular/core';
import { CoreActivityRecord, CoreActivityRecords } from '@/core/courses/services/activity-records';
import { CoreCourse } from '@/core/courses/services/course';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreMimetypeUtils, CoreSites, CoreUrlUtils } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { makeSingleton } from '@/singletons/singleton';

export interface AddonModUrlRecord extends CoreActivityRecord {
  externalurl: string;
  /** One of `CoreConstants.RESOURCELIB_DISPLAY_...`. */
  display?: number;
  displayoptions?: string;
}

/** How the target of an address is shown. */
export type AddonModUrlView = 'frame' | 'image' | 'video' | 'audio' | 'link';

/** Addresses on the web, in courses. */
@Injectable({ providedIn: 'root' })
export class AddonModUrlProvider {
  private readonly urls = new CoreActivityRecords<AddonModUrlRecord>('mod_url_get_urls_by_courses', 'urls');

  getUrl(courseId: number, cmId: number, options?: CoreReadOptions): Promise<AddonModUrlRecord> {
    return this.urls.get(courseId, cmId, options);
  }

  /** The address with what the site adds to it, such as the name of the user. */
  async getAddress(
    { externalurl, course, coursemodule }: AddonModUrlRecord,
    options?: CoreReadOptions,
  ): Promise<string> {
    const { contents } = await CoreCourse.instance.getModule(coursemodule, course, {
      component: 'mod_url',
      ...options,
    });
    return contents?.find(({ type }) => type === 'url')?.fileurl || externalurl;
  }

  /** As the teacher wants it, as far as the client can. */
  getView({ display }: Pick<AddonModUrlRecord, 'display'>, address: string): AddonModUrlView {
    const target = CoreUrlUtils.instance.isHttpURL(address) ? URL.parse(address) : undefined;
    // In a frame of its own origin, a page could reach into the app. One of the site would ask the user to sign in again.
    if (!target || target.origin === location.origin || CoreSites.instance.getCurrentSite()?.containsUrl(address)) {
      return 'link';
    }
    const extension = extensionOf(target) ?? '';
    const kind = CoreMimetypeUtils.instance.canBeEmbedded(extension)
      ? CoreMimetypeUtils.instance.getExtensionType(extension)
      : undefined;
    const isMedia = kind === 'image' || kind === 'video' || kind === 'audio';
    // Browsers show no unprotected page inside a protected one.
    const frame = target.protocol === 'http:' && location.protocol === 'https:' ? 'link' : 'frame';
    switch (display) {
      case CoreConstants.RESOURCELIB_DISPLAY_FRAME:
        return frame;
      case CoreConstants.RESOURCELIB_DISPLAY_EMBED:
        return isMedia ? kind : frame;
      case CoreConstants.RESOURCELIB_DISPLAY_AUTO:
        return isMedia ? kind : 'link';
      default:
        return 'link';
    }
  }

  /** Of what the address leads to, as far as it tells. */
  getMimetype(address: string): string {
    return CoreMimetypeUtils.instance.getMimeType(extensionOf(URL.parse(address))) ?? '';
  }
}

export class AddonModUrl extends makeSingleton(AddonModUrlProvider) {}

/** A page may show a picture that its parameters name: that makes it no picture. */
function extensionOf(target: URL | null): string | undefined {
  return target ? CoreMimetypeUtils.instance.guessExtensionFromUrl(target.pathname) : undefined;
}
