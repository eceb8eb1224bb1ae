import { Injectable } from '@angular/core';
import { CoreTextUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { typesetFormulas } from './filter/formulas';
import { highlightMatches } from './filter/highlight';

export interface CoreFilterFormatTextOptions {
  /** Only the words, without markup. */
  clean?: boolean;
  /** With `clean`: blanks in place of line breaks. */
  singleLine?: boolean;
  /** Marked wherever it stands in the text. */
  highlight?: string;
  courseId?: number;
  /** The site sent the text without its own filters. */
  wsNotFiltered?: boolean;
}

/** What a site text becomes for the reader: the right language, the searched words marked, formulas typeset. */
@Injectable({ providedIn: 'root' })
export class CoreFilterProvider {
  /** The HTML to show. It still has to be cleaned. */
  async formatText(text: string, { clean, singleLine, highlight }: CoreFilterFormatTextOptions): Promise<string> {
    // Without markup the words can be marked at once; with it, only the finished elements tell words from markup.
    return CoreTextUtils.instance.formatText(text, clean, singleLine, 0, clean ? highlight : undefined);
  }

  /** What can only be done to the elements of the cleaned text. `filter` says whether the site's text filters apply. */
  async treatElements(container: Element, options: CoreFilterFormatTextOptions, filter: boolean): Promise<void> {
    if (options.highlight && !options.clean) {
      highlightMatches(container, options.highlight);
    }
    if (filter && !options.clean) {
      await typesetFormulas(container);
    }
  }
}

export class CoreFilter extends makeSingleton(CoreFilterProvider) {}
