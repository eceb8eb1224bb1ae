import { Injectable, inject } from '@angular/core';
import { DomSanitizer, SafeUrl } from '@angular/platform-browser';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { CoreApp, CoreLang } from '@/singletons/companions';
import { decodeHTML, escapeHTML, escapeKeepingReferences } from '@/singletons/escape';
import { addEndingSlash, concatenatePaths, removeEndingSlash } from '@/singletons/paths';
import { CoreOverlays } from '@/singletons/overlays';
import { Translate } from '@/singletons/platform';
import { treatDisabledFeatures } from './text/disabled-features';
import { addTextToError, getErrorMessageFromError } from './text/errors';
import {
  buildMessage,
  escapeForRegex,
  formatAsPlain,
  formatHtmlLines,
  highlightText,
  plainToHtml,
  removeSpecialCharactersForFiles,
  shortenText,
  ucFirst,
} from './text/format';
import {
  cleanTags,
  convertToElement,
  countWords,
  decodeHTMLEntities,
  hasHTMLTags,
  htmlIsBlank,
  replaceNewLines,
} from './text/html';
import { parseJSON } from './text/json';
import { keepLanguage } from './text/multilang';
import { roundToDecimals, scaleBytes, twoDigits } from './text/numbers';
import { substrReplace, unserialize } from './text/php';
import { getTextPluginfileUrl, replacePluginfileUrls, restorePluginfileUrls } from './text/plugin-files';
import { hasUnicode, hasUnicodeData, stripUnicode } from './text/unicode';
import { safeDecodeURI, safeDecodeURIComponent } from './text/uri';
import { EXTERNAL_SERVICES } from './url/settings';

/** What goes with a text that is shown on a page of its own. */
export interface CoreTextUtilsViewTextOptions {
  /** What the embedded files belong to. */
  component?: string;
  componentId?: string | number;
  /** Shown below the text. */
  files?: CoreWSFileRecord[];
  /** Whether the site's text filters apply, and in which context. */
  filter?: boolean;
  contextLevel?: string;
  instanceId?: number;
  courseId?: number;
  /** Offers to copy the text. */
  displayCopyButton?: boolean;
}

/** Text, HTML and JSON. Each operation is described where it is defined. */
@Injectable({ providedIn: 'root' })
export class CoreTextUtilsProvider {
  readonly convertToElement = convertToElement;
  readonly decodeHTMLEntities = decodeHTMLEntities;
  readonly htmlIsBlank = htmlIsBlank;
  readonly hasHTMLTags = hasHTMLTags;
  readonly cleanTags = cleanTags;
  readonly replaceNewLines = replaceNewLines;
  readonly countWords = countWords;

  readonly escapeHTML = escapeHTML;
  readonly decodeHTML = decodeHTML;
  readonly s = escapeKeepingReferences;
  readonly escapeForRegex = escapeForRegex;
  readonly decodeURI = safeDecodeURI;
  readonly decodeURIComponent = safeDecodeURIComponent;

  readonly formatHtmlLines = formatHtmlLines;
  readonly plainToHtml = plainToHtml;
  readonly buildMessage = buildMessage;
  readonly shortenText = shortenText;
  readonly highlightText = highlightText;
  readonly ucFirst = ucFirst;
  readonly removeSpecialCharactersForFiles = removeSpecialCharactersForFiles;

  readonly roundToDecimals = roundToDecimals;
  readonly twoDigits = twoDigits;

  readonly concatenatePaths = concatenatePaths;
  readonly addEndingSlash = addEndingSlash;
  readonly removeEndingSlash = removeEndingSlash;

  readonly parseJSON = parseJSON;
  readonly getErrorMessageFromError = getErrorMessageFromError;
  readonly addTextToError = addTextToError;

  readonly hasUnicode = hasUnicode;
  readonly hasUnicodeData = hasUnicodeData;
  readonly stripUnicode = stripUnicode;

  readonly getTextPluginfileUrl = getTextPluginfileUrl;
  readonly replacePluginfileUrls = replacePluginfileUrls;
  readonly restorePluginfileUrls = restorePluginfileUrls;
  readonly treatDisabledFeatures = treatDisabledFeatures;
  readonly unserialize = unserialize;
  readonly substrReplace = substrReplace;

  private readonly sanitizer = inject(DomSanitizer);

  /** A size as people read it: "1.5 KB". */
  bytesToSize(bytes: number | undefined | null, precision?: number): string {
    if (typeof bytes !== 'number' || !(bytes >= 0)) {
      return Translate.instance.instant('core.notapplicable');
    }
    const { size, unit } = scaleBytes(bytes, precision);
    return Translate.instance.instant('core.humanreadablesize', { size, unit: Translate.instance.instant(unit) });
  }

  /** The messages of several texts or failures, one below the other. Empty ones are left out. */
  buildSeveralParagraphsMessage(paragraphs: readonly unknown[]): string {
    return paragraphs
      .map((paragraph) => getErrorMessageFromError(paragraph))
      .filter((message) => !!message)
      .reduce<string>((p1, p2) => (p1 ? Translate.instance.instant('core.twoparagraphs', { p1, p2 }) : (p2 ?? '')), '');
  }

  /** Keeps the parts of a site text that are written in the user's language. */
  async treatMultilangTags(text: unknown): Promise<string> {
    if (typeof text !== 'string' || !text) {
      return '';
    }
    return keepLanguage(text, await CoreLang.instance.getCurrentLanguage());
  }

  /**
   * A site text in the user's language; with `clean` reduced to its words, which are then safe to show as HTML.
   */
  async formatText(
    text: string,
    clean?: boolean,
    singleLine?: boolean,
    shortenLength = 0,
    highlight?: string,
  ): Promise<string> {
    const treated = await this.treatMultilangTags(text);
    if (clean) {
      return formatAsPlain(treated, { singleLine, shortenLength, highlight });
    }
    const shown = shortenLength > 0 ? shortenText(treated, shortenLength) : treated;
    return highlight ? highlightText(shown, highlight) : shown;
  }

  /** A link that shows a postal address on a map. */
  buildAddressURL(address: string): SafeUrl {
    // Everything but the encoded address is our own; without this mark the scheme "geo" would be taken out.
    return this.sanitizer.bypassSecurityTrustUrl(this.getMapLink(address));
  }

  /** The same for text of a site, which is cleaned. */
  getMapLink(address: string): string {
    const place = encodeURIComponent(address);
    return CoreApp.instance.isAndroid() ? `geo:0,0?q=${place}` : `${EXTERNAL_SERVICES.maps}?q=${place}`;
  }

  /** Shows a text on a page of its own. */
  async viewText(title: string, text: string, options: CoreTextUtilsViewTextOptions = {}): Promise<void> {
    await CoreOverlays.openModal('text', { title, content: text, ...options });
  }

  /** @deprecated Use viewText. */
  expandText(
    title: string,
    text: string,
    component?: string,
    componentId?: string | number,
    files?: CoreWSFileRecord[],
    filter?: boolean,
    contextLevel?: string,
    instanceId?: number,
    courseId?: number,
  ): Promise<void> {
    return this.viewText(title, text, {
      component,
      componentId,
      files,
      filter,
      contextLevel,
      instanceId,
      courseId,
    });
  }
}
