// A text for one language, such as <span lang="en" class="multilang">Hello</span>. It never spans lines.
const languageElement = /<(?:lang|span)[^>]*[\s"']lang="([a-zA-Z0-9_-]+)"[^>]*>(.*?)<\/(?:lang|span)>/g;

const isMarked = /^<(?:lang|[^>]*\bmultilang\b)/;

/**
 * The elements that say the same in several languages: marked as such, or side by side. Any other only tells the language
 * of its words, "the French call it <span lang="fr">marée</span>", and stays.
 */
function findTranslations(text: string): RegExpExecArray[] {
  const elements = Array.from(text.matchAll(languageElement));
  const areSideBySide = (first?: RegExpExecArray, second?: RegExpExecArray): boolean =>
    !!first && !!second && first[1] !== second[1] && !text.slice(first.index + first[0].length, second.index).trim();
  return elements.filter(
    (element, index) =>
      isMarked.test(element[0]) ||
      areSideBySide(elements[index - 1], element) ||
      areSideBySide(element, elements[index + 1]),
  );
}

/**
 * Keeps what is written for the given language and removes the other languages. When nothing is written for it, the
 * language that comes first is kept.
 */
export function keepLanguage(text: string, language: string): string {
  if (!text.includes('lang="')) {
    return text;
  }
  const translations = findTranslations(text);
  const chosen = translations.some(([, code]) => code === language) ? language : translations[0]?.[1];
  let kept = '';
  let end = 0;
  for (const { 0: element, 1: code, 2: content, index } of translations) {
    kept += text.slice(end, index) + (code === chosen ? content : '');
    end = index + element.length;
  }
  return kept + text.slice(end);
}
