/*
 * Checks which text, direction and date language the client uses as languages and site texts come
 * and go. A fake loader serves the small table of languages below, and the tests read the result
 * through the translation service, the document and the stored configuration. Texts can come from
 * a language's own file, its parent, English, site plugins or a site's custom strings, and much of
 * what is tested is which of them wins. The choice of language is stored, so a test that needs the
 * device's preference deletes it first.
 */
import { TranslateLoader, TranslationObject } from '@ngx-translate/core';
import dayjs from 'dayjs';
import { delay, of, throwError } from 'rxjs';
import { CoreConfig, CoreLang } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { restartClient, setUpClient } from '@testing/client';

/**
 * The gaps matter: 'es-mx' lacks 'bye' and must get it from 'es', 'ar' has no 'greet' at all, and
 * 'only.here' exists in 'es' alone. English isn't in the table, so an English text can't come from
 * this loader.
 */
const files: Record<string, TranslationObject> = {
  ar: {
    'core.thisdirection': 'rtl',
    'core.parentlanguage': '',
    remove: 'حذف {{$a}}؟',
    visit: '<a href="{{$a}}">زيارة</a>',
  },
  de: { 'core.thisdirection': 'ltr', 'core.parentlanguage': '', greet: 'Hallo', bye: 'Tschüss' },
  es: { 'core.thisdirection': 'ltr', 'core.parentlanguage': '', greet: 'Hola', bye: 'Adiós', 'only.here': 'Aquí' },
  'es-mx': { 'core.parentlanguage': 'es', greet: 'Qué onda' },
};

describe('languages', () => {
  setUpClient({
    provide: TranslateLoader,
    useValue: {
      // 'es-mx' arrives 50 ms late, so that another language can overtake it. A language without
      // an entry fails to load.
      getTranslation: (lang: string) =>
        files[lang] ? of(files[lang]).pipe(delay(lang === 'es-mx' ? 50 : 0)) : throwError(() => new Error(lang)),
    },
  });

  // Under automation the client speaks English, so that journeys find its texts.
  beforeEach(() => void vi.spyOn(navigator, 'webdriver', 'get').mockReturnValue(false));
  afterEach(() => void vi.restoreAllMocks());

  // Gives back the key itself when no text is found, which is how the tests recognise a missing
  // one.
  const text = (key: string): string => Translate.instance.instant(key) as string;

  it('falls back from a variant to its parent, and then to English', async () => {
    await CoreLang.instance.changeCurrentLanguage('es-mx');
    expect([text('greet'), text('bye'), text('core.loading')]).toEqual(['Qué onda', 'Adiós', 'Loading']);

    await CoreLang.instance.changeCurrentLanguage('ar');
    expect([text('greet'), text('core.loading')]).toEqual(['greet', 'Loading']);
  });

  it('keeps the end of an English sentence at its end in a right-to-left language', async () => {
    await CoreLang.instance.changeCurrentLanguage('ar');
    const line = document.createElement('span');
    line.textContent = text('core.areyousure');
    // Only an element in the document is laid out, and the positions measured below need a layout.
    document.body.append(line);

    // Where each character stands: the question mark right of the first letter.
    const left = (index: number): number => {
      const range = document.createRange();
      range.setStart(line.firstChild!, index);
      range.setEnd(line.firstChild!, index + 1);
      return range.getBoundingClientRect().left;
    };
    expect(left(line.textContent.indexOf('?'))).toBeGreaterThan(left(line.textContent.indexOf('A')));
    line.remove();
  });

  // U+2068 and U+2069 enclose a value whose direction differs from its sentence; U+2066 opens a
  // left-to-right stretch around an English text shown in Arabic. A value that fits its sentence,
  // or a bare number, gets no marks, and neither does an address inside an attribute, where they
  // would become part of the link. In the last case both kinds nest: an Arabic value in an English
  // text on an Arabic page.
  it.each([
    ['de', 'core.pictureof', 'Ada', 'Picture of Ada'],
    ['de', 'core.pictureof', 'נועה 3', 'Picture of \u2068נועה 3\u2069'],
    ['ar', 'remove', '3. Tides', 'حذف \u20683. Tides\u2069؟'],
    ['ar', 'remove', 'المد 3', 'حذف المد 3؟'],
    ['ar', 'remove', 12, 'حذف 12؟'],
    ['ar', 'visit', 'https://school.example', '<a href="https://school.example">زيارة</a>'],
    ['ar', 'core.numwords', 7, '\u2066Words: 7\u2069'],
    ['ar', 'core.ago', '3 أيام', '\u2066\u20683 أيام\u2069 ago\u2069'],
  ])('keeps the order of words where two directions meet (%s, %s, %s)', async (language, key, $a, expected) => {
    await CoreLang.instance.changeCurrentLanguage(language);
    expect(Translate.instance.instant(key, { $a })).toBe(expected);
  });

  it('speaks the language that was chosen last, whichever arrives first', async () => {
    const slow = CoreLang.instance.changeCurrentLanguage('es-mx');
    await CoreLang.instance.changeCurrentLanguage('de');
    // Waits until the slow language has arrived too, as only then could it overwrite German.
    // 'only.here' would give away texts left over from its parent 'es'.
    await slow;
    expect([text('greet'), text('only.here')]).toEqual(['Hallo', 'only.here']);
  });

  it('turns the document around, and writes dates, in the chosen language', async () => {
    await CoreLang.instance.changeCurrentLanguage('ar');
    expect([document.documentElement.lang, document.documentElement.dir]).toEqual(['ar', 'rtl']);
    await CoreLang.instance.changeCurrentLanguage('de');
    expect([document.documentElement.lang, document.documentElement.dir]).toEqual(['de', 'ltr']);
    // Polled, so that the date texts may arrive after the change itself has completed.
    await expect.poll(() => dayjs('2026-05-04').format('dddd')).toBe('Montag');
  });

  it('remembers the choice, also when its texts could not be loaded', async () => {
    await expect(CoreLang.instance.changeCurrentLanguage('xx')).rejects.toThrow();
    // The choice is stored although the change was rejected.
    expect(await CoreConfig.instance.get('current_language')).toBe('xx');
    await CoreLang.instance.changeCurrentLanguage('de');
    await restartClient();
    expect(await CoreLang.instance.getCurrentLanguage()).toBe('de');
  });

  // The full tag, its script or just its first part can decide: 'zh-Hant-HK' becomes 'zh-tw',
  // 'pt-PT' becomes 'pt'. An unknown language gives English. 'constructor' is a name that every
  // plain object inherits, so a careless lookup would take it for a known language.
  it.each([
    ['pt-PT', 'pt'],
    ['en-GB', 'en'],
    ['zh-TW', 'zh-tw'],
    ['zh-Hans-CN', 'zh-cn'],
    ['zh-Hant-HK', 'zh-tw'],
    ['nb-NO', 'no'],
    ['uz', 'en'],
    ['constructor', 'en'],
  ])('offers a device that prefers %s the language %s', async (preferred, expected) => {
    vi.spyOn(navigator, 'language', 'get').mockReturnValue(preferred);
    // A stored choice would win over the device's preference.
    await CoreConfig.instance.delete('current_language');
    expect(await CoreLang.instance.getCurrentLanguage()).toBe(expected);
  });

  it('shows the texts of a site while it is current, and its own afterwards', async () => {
    await CoreLang.instance.changeCurrentLanguage('de');
    CoreLang.instance.addSitePluginsStrings('de', { greet: 'Plugin {$a->name}', 'plugin.own': 'x' });
    // Each line holds key, text and language, and may end in either kind of line break. The later
    // 'greet' replaces the earlier one, 'zk.own' is found as 'core.own', and the line with two
    // fields is skipped, so 'bye' keeps the text of its file.
    CoreLang.instance.loadCustomStrings('greet|Moin|de\r\nzk.own|Neu|de\ngreet|Servus|de\nbye|only two fields');
    expect([text('greet'), text('core.own'), text('bye')]).toEqual(['Servus', 'Neu', 'Tschüss']);

    CoreLang.instance.clearCustomStrings();
    // The plugin's text was only covered by the custom one and shows again. Its `{$a->name}` is
    // filled from the `name` of the object passed as `$a`.
    expect(Translate.instance.instant('greet', { $a: { name: 'Ada' } })).toBe('Plugin Ada');
    expect(text('core.own')).toBe('core.own');
    CoreLang.instance.clearSitePluginsStrings();
    expect([text('greet'), text('plugin.own')]).toEqual(['Hallo', 'plugin.own']);
  });

  it('keeps the texts of a site for languages that are loaded later, whatever they are called', async () => {
    CoreLang.instance.loadCustomStrings('greet|Hola clase|es\nbye|Nos vemos|es_mx\nkeys|x|constructor\n__proto__|x|es');
    await CoreLang.instance.changeCurrentLanguage('es-mx');
    // A variant's own text beats a custom one of its parent, so 'greet' stays 'Qué onda'. The
    // custom 'bye' was given for 'es_mx', which counts as 'es-mx', and beats the 'Adiós' inherited
    // from 'es'.
    expect([text('greet'), text('bye')]).toEqual(['Qué onda', 'Nos vemos']);
    expect(Object.keys({ a: 1 })).toEqual(['a']);

    await CoreLang.instance.changeCurrentLanguage('es');
    // In 'es' itself the custom 'greet' covers the file's 'Hola', while the 'bye' meant for the
    // variant has no effect.
    expect([text('greet'), text('bye')]).toEqual(['Hola clase', 'Adiós']);
    CoreLang.instance.clearCustomStrings();
    expect(text('greet')).toBe('Hola');
  });
});
