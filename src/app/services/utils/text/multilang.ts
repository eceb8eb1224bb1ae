// A text for one language, such as <span lang="en" class="multilang">Hello</span>. It never spans lines.
const languageElement = (code: string): RegExp =>
  new RegExp(`<(?:lang|span)[^>]*[\\s"']lang="(${code})"[^>]*>(.*?)</(?:lang|span)>`, 'g');

const anyCode = '[a-zA-Z0-9_-]+';

/**
 * Keeps what is written for the given language and removes the other languages. When nothing is written for it, the
 * language that comes first is kept.
 */
export function keepLanguage(text: string, language: string): string {
  if (!text.includes('lang="')) {
    return text;
  }
  const chosen = languageElement(language).test(text) ? language : languageElement(anyCode).exec(text)?.[1];
  if (!chosen) {
    return text;
  }
  return text
    .replace(languageElement(chosen), (_element, _code, content: string) => content)
    .replace(languageElement(anyCode), '');
}
