import { DOCUMENT, Injectable, inject } from '@angular/core';
import { InterpolationContext, TranslateDefaultParser } from '@ngx-translate/core';

const SENTENCE = /\p{L}.*[.!?:…]$/su;
const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/;
const LEFT_TO_RIGHT = /[^\P{L}\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/u;
const INSIDE_TAG = /<[^>]*$/;

/**
 * Keeps the words of a text in their order where it mixes two directions. Names and other values that are read the
 * other way are marked as a piece of their own; all others stay plain.
 *
 * Where a right-to-left language has no text yet, the English one stands in. Its full stop would move to its beginning,
 * and so would a number that it begins with: sentences, and texts with values, are marked as one piece that is read from
 * left to right. Names stay plain: they may end up in data.
 */
@Injectable()
export class CoreLangParser extends TranslateDefaultParser {
  private readonly root = inject(DOCUMENT).documentElement;

  protected override interpolateString(
    text: string,
    params?: Record<string, unknown>,
    context?: InterpolationContext,
  ): string {
    const isRtl = this.root.dir === 'rtl';
    const standsIn = isRtl && context?.lang === 'en';
    const otherWay = isRtl && !standsIn ? LEFT_TO_RIGHT : RIGHT_TO_LEFT;
    const result = params
      ? text.replace(this.templateMatcher, (placeholder: string, key: string, index: number) => {
          const value = this.getInterpolationReplacement(params, key, context) ?? placeholder;
          // In an address the marks would be a part of it.
          return otherWay.test(value) && !INSIDE_TAG.test(text.slice(0, index)) ? `\u2068${value}\u2069` : value;
        })
      : text;
    return standsIn && (result !== text || SENTENCE.test(result)) ? `\u2066${result}\u2069` : result;
  }
}
