import { DOCUMENT, Injectable, inject } from '@angular/core';
import { InterpolatableTranslationObject, TranslateLoader, TranslateService } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';
import { CoreConfig } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreLogger } from '@/singletons/logger';
import { Platform } from '@/singletons/platform';
import { CoreAppProvider } from './app';
import { setDateLocale } from './lang/date-locale';
import { CoreLangOverrides, CoreLangStrings, addString } from './lang/overriding-strings';
import { parseCustomStrings, toAppPlaceholders } from './lang/site-strings';

/** The app setting with the language last made current. */
const CURRENT_LANGUAGE = 'current_language';

/** Languages that devices call by another name than we do. */
const DEVICE_NAMES = new Map([
  ['nb', 'no'],
  ['nn', 'no'],
  ['sr', 'sr-cr'],
  ['sr-latn', 'sr-lt'],
  ['zh', 'zh-cn'],
  ['zh-hant', 'zh-tw'],
  ['zh-hk', 'zh-tw'],
  ['zh-mo', 'zh-tw'],
]);

/** Languages, and the texts of a site that win over the language's own. */
@Injectable({ providedIn: 'root' })
export class CoreLangProvider {
  protected readonly fallbackLanguage = 'en';
  protected readonly defaultLanguage = CoreConstants.CONFIG.default_lang || 'en';
  protected currentLanguage?: string;

  protected readonly customStrings: CoreLangStrings = new Map();
  protected customStringsRaw?: string;
  protected readonly sitePluginsStrings: CoreLangStrings = new Map();

  private isChosen = false;
  private readonly translate = inject(TranslateService);
  private readonly loader = inject(TranslateLoader);
  private readonly root = inject(DOCUMENT).documentElement;
  private readonly overrides = new CoreLangOverrides(this.translate, [this.sitePluginsStrings, this.customStrings]);
  private readonly logger = CoreLogger.getInstance('CoreLangProvider');

  /** Completes when there are texts to show, be it in the default language. Never fails. */
  readonly firstTexts: Promise<void>;

  constructor() {
    this.translate.onTranslationRefresh.subscribe(() => this.updateDocument());
    this.translate.setFallbackLang(this.fallbackLanguage);
    this.firstTexts = firstValueFrom(this.translate.use(this.defaultLanguage)).then(
      () => undefined,
      (error: unknown) => this.logger.error('Could not load the default language', error),
    );

    this.initLanguage().catch((error: unknown) => this.logger.error('Could not set the language', error));
  }

  /** The code of the current language. */
  async getCurrentLanguage(): Promise<string> {
    if (!this.currentLanguage) {
      const language = await this.detectLanguage();
      this.currentLanguage ??= language;
    }
    return this.currentLanguage;
  }

  /** Makes a language current, also for the next start. */
  async changeCurrentLanguage(language: string): Promise<void> {
    this.isChosen = true;
    await Promise.all([this.speak(language), CoreConfig.instance.set(CURRENT_LANGUAGE, language)]);
  }

  getDefaultLanguage(): string {
    return this.defaultLanguage;
  }

  getFallbackLanguage(): string {
    return this.fallbackLanguage;
  }

  /** All texts of a language, whether it is current or not. */
  async getTranslationTable(lang: string): Promise<InterpolatableTranslationObject> {
    if (!this.overrides.has(lang)) {
      const table = await firstValueFrom(this.loader.getTranslation(lang));
      this.translate.setTranslation(lang, table);
    }
    return this.translate.getTranslations(lang);
  }

  /** Replaces the texts that the site's administrators defined: a line "key|text|language" for each. */
  loadCustomStrings(strings?: string): void {
    if ((strings ?? '') === (this.customStringsRaw ?? '')) {
      return;
    }
    this.clearCustomStrings();
    if (!strings) {
      return;
    }

    for (const { language, key, value } of parseCustomStrings(strings)) {
      addString(this.customStrings, language, key, value);
    }
    this.customStringsRaw = strings;
    this.customStrings.forEach((_, language) => this.overrides.apply(language));
  }

  clearCustomStrings(): void {
    this.customStringsRaw = '';
    this.clearStrings(this.customStrings);
  }

  getAllCustomStrings(): CoreLangStrings {
    return this.customStrings;
  }

  /** Adds texts that a plugin of the site brings. Custom texts of the site win over them. */
  addSitePluginsStrings(lang: string, strings: Record<string, string>, prefix = ''): void {
    const language = lang.replace(/_/g, '-');
    for (const [name, text] of Object.entries(strings)) {
      const key = prefix + name;
      if (!this.customStrings.get(language)?.has(key)) {
        addString(this.sitePluginsStrings, language, key, toAppPlaceholders(text));
      }
    }
    this.overrides.apply(language);
  }

  clearSitePluginsStrings(): void {
    this.clearStrings(this.sitePluginsStrings);
  }

  getAllSitePluginsStrings(): CoreLangStrings {
    return this.sitePluginsStrings;
  }

  /** The text with its first letter in upper case. */
  capitalize(value: string): string {
    return value.charAt(0).toUpperCase() + value.slice(1);
  }

  protected async initLanguage(): Promise<void> {
    await Platform.instance.ready();
    const stored = await CoreConfig.instance.get<string>(CURRENT_LANGUAGE, '');
    const language = CoreAppProvider.isAutomated() ? 'en' : stored || this.detectDeviceLanguage();
    // The user may have chosen one meanwhile.
    if (!this.isChosen) {
      // Most starts make the stored one current. To write it down once more would hold up all that is asked next.
      await (language === stored ? this.speak(language) : this.changeCurrentLanguage(language));
    }
  }

  protected async speak(language: string): Promise<void> {
    this.currentLanguage = language;
    // Before the texts: it is with them that screens write their dates anew.
    await setDateLocale(language).catch((error: unknown) => this.logger.error('Could not load the date locale', error));
    if (this.currentLanguage === language) {
      await this.useLanguage(language);
    }
  }

  protected async detectLanguage(): Promise<string> {
    try {
      return await CoreConfig.instance.get<string>(CURRENT_LANGUAGE);
    } catch {
      // Never chosen on this device.
      return this.detectDeviceLanguage();
    }
  }

  private detectDeviceLanguage(): string {
    const { default_lang, forcedefaultlanguage, languages } = CoreConstants.CONFIG;
    if (default_lang && forcedefaultlanguage) {
      return default_lang;
    }

    const parts = navigator.language.toLowerCase().split('-');
    const offered = [parts, parts.slice(0, 2), parts.slice(0, 1)]
      .map((name) => name.join('-'))
      .map((name) => DEVICE_NAMES.get(name) ?? name)
      .find((name) => Object.hasOwn(languages, name));
    return offered ?? this.defaultLanguage;
  }

  private async useLanguage(language: string): Promise<void> {
    await firstValueFrom(this.translate.use(language));
    if (this.currentLanguage !== language) {
      return; // Another one was chosen while the texts of this one were loading.
    }

    // "es-mx" holds only what differs from "es".
    const parent: unknown = this.translate.instant('core.parentlanguage', undefined, language);
    const hasParent = typeof parent === 'string' && parent && parent !== 'core.parentlanguage' && parent !== language;
    const fallbacks = [...(hasParent ? [parent] : []), this.fallbackLanguage];
    try {
      await firstValueFrom(this.translate.setFallbackLangs(fallbacks));
    } catch (error) {
      this.logger.error(`Could not load the parent language of '${language}'`, error);
      this.translate.setFallbackLang(this.fallbackLanguage);
    }
  }

  private clearStrings(strings: CoreLangStrings): void {
    const languages = [...strings.keys()];
    strings.clear();
    languages.forEach((language) => this.overrides.apply(language));
  }

  private updateDocument(): void {
    this.root.lang = this.translate.getCurrentLang() ?? this.defaultLanguage;
    this.root.dir = String(this.translate.instant('core.thisdirection')).includes('rtl') ? 'rtl' : 'ltr';
  }
}
