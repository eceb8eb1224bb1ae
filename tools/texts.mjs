// The texts of the app in its languages. Alone it compares them all with the English ones, as `npm run check` does: it
// names the lines that are wrong, and which languages lack texts. `npm run texts -- de` lists what German lacks, ready to
// be translated, and how it calls the things that the app talks about.
import { existsSync, readFileSync, readdirSync } from 'node:fs';

const folder = new URL('../src/assets/lang/', import.meta.url);
const read = (language) => JSON.parse(readFileSync(new URL(`${language}.json`, folder), 'utf8'));
const languages = readdirSync(folder).map((file) => file.replace('.json', ''));
const english = read('en');

/** Written by tools/locale-texts.mjs, for each language in its own way. */
const isMade = (key) => /^assets\.countries\.|^core\.(strftime|parentlanguage$|thisdirection$|decsep$|ago$)/.test(key);

/** What must be the same in every language: values, markup and links. */
function marksOf(text) {
  return (text.match(/\{\{.*?\}\}|<\/?[a-z][^>]*>|%[sd]/g) ?? []).sort().join(' ');
}

/** Three words in a row are no name. */
const isLeftInEnglish = (text, original) => text === original && /[a-z]+ [a-z]+ [a-z]+/.test(original);

function findFaults(language) {
  return Object.entries(read(language)).flatMap(([key, text]) => {
    const original = english[key];
    const faults = [
      original === undefined && 'is no text of the app',
      typeof text !== 'string' && 'is no text',
      text === '' && original !== '' && !isMade(key) && 'is empty',
      !isMade(key) &&
        marksOf(String(text)) !== marksOf(original ?? '') &&
        `needs ${marksOf(original ?? '') || 'no marks'}`,
      language !== 'en-us' && !isMade(key) && isLeftInEnglish(text, original) && 'is still in English',
    ].filter(Boolean);
    return faults.map((fault) => `${language}.json: ${key} ${fault}`);
  });
}

/** A variant of another language holds only what differs. */
function findMissing(language) {
  const texts = read(language);
  return texts['core.parentlanguage'] ? [] : Object.keys(english).filter((key) => !(key in texts) && !isMade(key));
}

const [wanted] = process.argv.slice(2);
if (wanted) {
  const words = new URL(`../docs/words/${wanted}.json`, import.meta.url);
  if (existsSync(words)) {
    console.log(readFileSync(words, 'utf8'));
  }
  const missing = findMissing(wanted).map((key) => [key, english[key]]);
  console.log(JSON.stringify(Object.fromEntries(missing), undefined, 2));
} else {
  const faults = languages.filter((language) => language !== 'en').flatMap(findFaults);
  const lacking = languages.flatMap((language) => {
    const { length } = findMissing(language);
    return length ? [`${language} ${length}`] : [];
  });
  if (lacking.length) {
    console.log(`English stands in for texts that are missing: ${lacking.join(', ')}`);
  }
  faults.forEach((fault) => console.log(fault));
  process.exitCode = faults.length ? 1 : 0;
}
