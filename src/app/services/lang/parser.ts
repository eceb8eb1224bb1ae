import { DOCUMENT, Injectable, inject } from '@angular/core';
import { InterpolationContext, TranslateDefaultParser } from '@ngx-translate/core';

const SENTENCE = /\p{L}.*[.!?:…]$/su;

/**
 * Where a right-to-left language has no text yet, the English one stands in. Its full stop would move to its beginning,
 * so a sentence is marked as one piece that is read from left to right. Names stay plain: they may end up in data.
 */
@Injectable()
export class CoreLangParser extends TranslateDefaultParser {
  private readonly root = inject(DOCUMENT).documentElement;

  protected override interpolateString(
    text: string,
    params?: Record<string, unknown>,
    context?: InterpolationContext,
  ): string {
    const result = super.interpolateString(text, params, context);
    return this.root.dir === 'rtl' && context?.lang === 'en' && SENTENCE.test(result)
      ? `\u2066${result}\u2069`
      : result;
  }
}
