/** An entry of the More page that the site's administrator added. */
export interface CoreMainMenuCustomItem {
  url: string;
  /** "app", "inappbrowser", "browser" or "embedded": where it opens. */
  type: string;
  label: string;
  icon: string;
}

/** A label with its icon, for one language. */
type Label = Pick<CoreMainMenuCustomItem, 'label' | 'icon'>;

/** A label of this language serves only those who use it. */
const ONLY = '_only';
/** The language of a label that serves everybody. */
const ANY = 'none';

/**
 * Reads the site's setting. Each line is one label: label|url|type|language|icon. Lines with the same address and type
 * are one item in several languages.
 */
export function parseCustomItems(setting: unknown, language: string, fallback: string): CoreMainMenuCustomItem[] {
  const items = new Map<string, { url: string; type: string; labels: Map<string, Label> }>();
  const lines = typeof setting === 'string' ? setting.split(/\r\n|\r|\n/) : [];

  for (const line of lines) {
    const [label, url, type, lang, icon] = line.split('|').map((field) => field.trim());
    if (!label || !url || !type) {
      continue;
    }
    const key = `${url}#${type}`;
    const item = items.get(key) ?? { url, type, labels: new Map<string, Label>() };
    items.set(key, item);
    item.labels.set((lang || ANY).toLowerCase(), {
      label,
      icon: icon || (type === 'embedded' ? 'fa-expand' : 'fa-link'),
    });
  }

  return Array.from(items.values()).flatMap(({ url, type, labels }) => {
    const wanted = [language, language + ONLY, ANY, fallback].find((lang) => labels.has(lang));
    const chosen = wanted ?? Array.from(labels.keys()).find((lang) => !lang.includes(ONLY));
    return chosen === undefined ? [] : [{ url, type, ...labels.get(chosen)! }];
  });
}
