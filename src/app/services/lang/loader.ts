import { HttpClient } from '@angular/common/http';
import { Provider, inject } from '@angular/core';
import {
  TranslateLoader,
  TranslationObject,
  provideTranslateParser,
  provideTranslateService,
} from '@ngx-translate/core';
import { CoreLangParser } from './parser';

/** Gets the table of a language from its file. */
export function createTranslateLoader(http: HttpClient): TranslateLoader {
  return { getTranslation: (language) => http.get<TranslationObject>(`./assets/lang/${language}.json`) };
}

/** The translation service. Which language it speaks is up to CoreLangProvider. */
export const TRANSLATIONS: Provider[] = provideTranslateService({
  loader: { provide: TranslateLoader, useFactory: () => createTranslateLoader(inject(HttpClient)) },
  parser: provideTranslateParser(CoreLangParser),
});
