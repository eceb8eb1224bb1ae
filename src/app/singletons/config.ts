/** One of the fixed sites that a build can offer. */
export interface CoreConfigSite {
  url: string;
  name: string;
  alias?: string;
  imageurl?: string;
  countrycode?: string;
  city?: string;
}

export interface CoreDemoSite {
  url: string;
  username: string;
  password: string;
}

/** The configuration of a build: branding, languages, services, sign-in options. */
export interface CoreAppConfig {
  app_id: string;
  appname: string;
  desktopappname: string;
  versioncode: number;
  versionname: string;
  /** Life of a cached answer in ms, by how often its data changes. */
  cache_update_frequency_usually: number;
  cache_update_frequency_often: number;
  cache_update_frequency_sometimes: number;
  cache_update_frequency_rarely: number;
  default_lang: string;
  languages: Record<string, string>;
  wsservice: string;
  wsextservice: string;
  /** Accounts that the site screen fills in by their name. */
  demo_sites: Record<string, CoreDemoSite>;
  font_sizes: number[];
  customurlscheme: string;
  /** The only site of this build, or the list to choose from; empty for any site. */
  siteurl: string | CoreConfigSite[];
  sitename: string;
  multisitesdisplay: '' | 'url' | 'sitefinder' | 'list' | 'listnourl' | 'buttons';
  sitefindersettings: Partial<
    Record<
      'displaysitename' | 'displayimage' | 'displayalias' | 'displaycity' | 'displaycountry' | 'displayurl',
      boolean
    >
  >;
  onlyallowlistedsites: boolean;
  /** The text "false" still asks. */
  skipssoconfirmation: boolean | string;
  forcedefaultlanguage: boolean;
  privacypolicy: string;
  /** Where the lists of licences are, one folder for each version. */
  licensesurl: string;
  /** The host whose repositories have their files at known addresses. */
  codehost: string;
  notificoncolor: string;
  statusbarbg: string | false;
  statusbarlighttext: boolean;
  statusbarbgios: string;
  statusbarlighttextios: boolean;
  statusbarbgandroid: string;
  statusbarlighttextandroid: boolean;
  statusbarbgremotetheme: string;
  statusbarlighttextremotetheme: boolean;
  enableanalytics: boolean;
  enableonboarding: boolean;
  forceColorScheme: string;
  forceLoginLogo: boolean;
  ioswebviewscheme: string;
  /**
   * A second address of this same build, such as "https://packages.example.org/": packages and web pages of courses run
   * there, apart from the app. Without it they don't open in the app. On localhost there is one by itself.
   */
  contentorigin: string;
  appstores: Partial<Record<'android' | 'ios' | 'windows' | 'mac' | 'linux', string>>;
  displayqronsitescreen?: boolean;
  displayqroncredentialscreen?: boolean;
  forceOpenLinksIn?: 'browser' | 'app';
}

/** The address of the demo site; only development builds have one. */
declare const DEMO_SITE_URL: string | undefined;
const demoSite = typeof DEMO_SITE_URL === 'undefined' ? '' : DEMO_SITE_URL;

export const CONFIG: CoreAppConfig = {
  app_id: 'org.example.tavlinmobile',
  appname: 'Tavlin Mobile',
  desktopappname: 'Tavlin Desktop',
  versioncode: 3930,
  versionname: '3.9.3-dev',
  cache_update_frequency_usually: 420000,
  cache_update_frequency_often: 1200000,
  cache_update_frequency_sometimes: 3600000,
  cache_update_frequency_rarely: 43200000,
  default_lang: 'en',
  languages: {
    ar: 'عربي',
    bg: 'Български',
    ca: 'Català',
    cs: 'Čeština',
    da: 'Dansk',
    de: 'Deutsch',
    'de-du': 'Deutsch - Du',
    el: 'Ελληνικά',
    en: 'English',
    'en-us': 'English - United States',
    es: 'Español',
    'es-mx': 'Español - México',
    eu: 'Euskara',
    fa: 'فارسی',
    fi: 'Suomi',
    fr: 'Français',
    he: 'עברית',
    hi: 'हिंदी',
    hr: 'Hrvatski',
    hu: 'magyar',
    id: 'Indonesian',
    it: 'Italiano',
    ja: '日本語',
    km: 'ខ្មែរ',
    kn: 'ಕನ್ನಡ',
    ko: '한국어',
    lt: 'Lietuvių',
    lv: 'Latviešu',
    mn: 'Монгол',
    mr: 'मराठी',
    nl: 'Nederlands',
    no: 'Norsk - bokmål',
    pl: 'Polski',
    pt: 'Português - Portugal',
    'pt-br': 'Português - Brasil',
    ro: 'Română',
    ru: 'Русский',
    sl: 'Slovenščina',
    'sr-cr': 'Српски',
    'sr-lt': 'Srpski',
    sv: 'Svenska',
    tg: 'Тоҷикӣ',
    tr: 'Türkçe',
    uk: 'Українська',
    vi: 'Vietnamese',
    'zh-cn': '简体中文',
    'zh-tw': '正體中文',
  },
  wsservice: 'tavlin_mobile_app',
  wsextservice: 'local_mobile',
  // A published password would be everybody's: production builds have no demo accounts.
  demo_sites: demoSite
    ? {
        student: { url: demoSite, username: 'student', password: 'school' },
        teacher: { url: demoSite, username: 'teacher', password: 'school' },
      }
    : {},
  font_sizes: [62.5, 75.89, 93.75],
  customurlscheme: 'tavlinmobile',
  siteurl: '',
  sitename: '',
  multisitesdisplay: '',
  sitefindersettings: {},
  onlyallowlistedsites: false,
  skipssoconfirmation: false,
  forcedefaultlanguage: false,
  privacypolicy: 'https://tavlin.example.org/privacy',
  licensesurl: 'assets/licenses',
  codehost: 'github.com',
  notificoncolor: '#b8500b',
  statusbarbg: false,
  statusbarlighttext: false,
  statusbarbgios: '#b8500b',
  statusbarlighttextios: true,
  statusbarbgandroid: '#a2460a',
  statusbarlighttextandroid: true,
  statusbarbgremotetheme: '#000000',
  statusbarlighttextremotetheme: true,
  enableanalytics: false,
  enableonboarding: true,
  forceColorScheme: '',
  forceLoginLogo: false,
  ioswebviewscheme: 'ziruvazoriz',
  contentorigin: '',
  appstores: {
    android: 'org.example.tavlinmobile',
    ios: 'id1000000000',
    windows: '9N0000000000',
    mac: 'id1000000001',
    linux: 'https://tavlin.example.org/download/linux',
  },
};
