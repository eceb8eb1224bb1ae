import { InterpolatableTranslationObject, TranslateService } from '@ngx-translate/core';

/** One text that wins over the language's own. */
export interface CoreLangStringEntry {
  value: string;
  /** The text that it hides; absent when there is none, or while the language isn't loaded. */
  original?: string;
  /** Whether it is in the language's table. */
  applied: boolean;
}

/** Overriding texts by language and key. Both come from outside: "constructor" is a name like any other. */
export type CoreLangStrings = Map<string, Map<string, CoreLangStringEntry>>;

/**
 * Lays overriding texts over the tables of the translation service. Each table is built anew from the language's file,
 * so nothing of a text stays once it is taken out, in whatever order texts and files came.
 */
export class CoreLangOverrides {
  private readonly files = new Map<string, InterpolatableTranslationObject>();
  private written?: InterpolatableTranslationObject;

  /** Later layers win over earlier ones. */
  constructor(
    private readonly translate: TranslateService,
    private readonly layers: readonly CoreLangStrings[],
  ) {
    translate.getLangs().forEach((language) => this.files.set(language, translate.getTranslations(language)));
    translate.onTranslationChange.subscribe(({ lang, translations }) => {
      if (translations !== this.written) {
        this.files.set(lang, translations);
        if (this.layers.some((layer) => layer.has(lang))) {
          this.apply(lang);
        }
      }
    });
  }

  has(language: string): boolean {
    return this.files.has(language);
  }

  /** To be called when the texts of a language have changed. Without a table they wait until it is loaded. */
  apply(language: string): void {
    const file = this.files.get(language);
    if (!file) {
      return;
    }

    const table = { ...file };
    for (const layer of this.layers) {
      for (const [key, entry] of layer.get(language) ?? []) {
        const original = Object.hasOwn(table, key) ? table[key] : undefined;
        entry.original = typeof original === 'string' ? original : undefined;
        entry.applied = true;
        // An assignment to "__proto__" would change the table itself.
        Object.defineProperty(table, key, { value: entry.value, enumerable: true, configurable: true, writable: true });
      }
    }

    this.written = table;
    this.translate.setCompiledTranslation(language, table);
  }
}

export function addString(strings: CoreLangStrings, language: string, key: string, value: string): void {
  let texts = strings.get(language);
  if (!texts) {
    texts = new Map();
    strings.set(language, texts);
  }
  texts.set(key, { value, applied: false });
}
