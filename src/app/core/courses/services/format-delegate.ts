import { Injectable } from '@angular/core';
import type { Type } from '@angular/core';
import { CoreDelegate, CoreDelegateHandler } from '@/classes/delegate';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { ignoreErrors, timeoutPromise } from '@/services/utils/utils/promises';
import { makeSingleton } from '@/singletons/singleton';
import type { CoreCourseRecord } from './records';

/** What a course format puts in place of the client's own parts of a course's contents. */
export interface CoreCourseFormatParts {
  /** All contents. */
  courseFormatComponent?: Type<unknown>;
  sectionSelectorComponent?: Type<unknown>;
  courseSummaryComponent?: Type<unknown>;
  singleSectionComponent?: Type<unknown>;
  allSectionsComponent?: Type<unknown>;
  displaySectionSelector: boolean;
  displayBlocks: boolean;
}

/** Serves one course format. */
export interface CoreCourseFormatHandler extends CoreDelegateHandler {
  /** The site's name for the format. */
  format: string;
  /** Only what differs from other formats. */
  getParts(course: CoreCourseRecord): Partial<CoreCourseFormatParts> | Promise<Partial<CoreCourseFormatParts>>;
  /** Reads what its parts need without a network. Gives the files that come with it. */
  download?(course: CoreCourseRecord, options: Required<CoreReadOptions>): Promise<CoreWSFileRecord[]>;
}

/**
 * How long a site may take to tell what its plugins add, in milliseconds. Then a course shows without that, and follows
 * once it is known: one plugin that is stuck must not hide it.
 */
export const PATIENCE_WITH_PLUGINS = 4000;

/** Those that every site has. Nothing about them is worth waiting for. */
const PLAIN_FORMATS: readonly (string | undefined)[] = ['topics', 'weeks'];

/** The course formats that look different from a plain list of sections. */
@Injectable({ providedIn: 'root' })
export class CoreCourseFormatDelegate extends CoreDelegate<CoreCourseFormatHandler> {
  protected override readonly featurePrefix = 'CoreCourseFormatDelegate_';
  protected override readonly handlerNameProperty = 'format';

  constructor() {
    super('CoreCourseFormatDelegate', true);
  }

  async getFormatParts(course: CoreCourseRecord): Promise<CoreCourseFormatParts> {
    const handler = PLAIN_FORMATS.includes(course.format)
      ? undefined
      : await ignoreErrors(timeoutPromise(this.findHandler(course.format ?? ''), PATIENCE_WITH_PLUGINS));
    return { displaySectionSelector: true, displayBlocks: true, ...(await handler?.getParts(course)) };
  }

  async download(course: CoreCourseRecord, options: Required<CoreReadOptions>): Promise<CoreWSFileRecord[]> {
    const handler = await this.findHandler(course.format ?? '');
    return (await handler?.download?.(course, options)) ?? [];
  }
}

export class CoreCourseFormats extends makeSingleton(CoreCourseFormatDelegate) {}
