/** A translated noun as it stands within a sentence: of our languages only German keeps its capital there. */
export function nounInSentence(noun: string): string {
  const { lang } = document.documentElement;
  return /^de\b/.test(lang) ? noun : noun.toLocaleLowerCase(lang || undefined);
}
