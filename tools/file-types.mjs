// Makes the two tables of file types that the client reads, from the lists in file-types.txt.
import { readFileSync, writeFileSync } from 'node:fs';

const assets = new URL('../src/assets/', import.meta.url);

/** The lists of each section, in their order: [name, extensions][]. */
function readSections() {
  const sections = {};
  let rows;
  for (const line of readFileSync(new URL('file-types.txt', import.meta.url), 'utf8').split('\n')) {
    const heading = /^\[(.+)\]$/.exec(line)?.[1];
    if (heading) {
      rows = sections[heading] = [];
    } else if (line && !line.startsWith('#')) {
      // "a/b: x y" becomes ['a/b', ['x', 'y']]. A line without a colon and a space stops the
      // script here, and so does an entry above the first heading, as there are no rows to add it
      // to.
      const [, name, extensions] = /^(.+): (.+)$/.exec(line);
      rows.push([name, extensions.split(' ')]);
    }
  }
  return sections;
}

const sections = readSections();

const records = {};
for (const section of ['mime types', 'own types']) {
  for (const [type, extensions] of sections[section]) {
    for (const extension of extensions) {
      // This starts a new record, so an extension in both sections keeps the type from "own
      // types", which is read last.
      records[extension] = { type };
    }
  }
}
for (const [section, field] of [
  ['icons', 'icon'],
  ['words', 'string'],
]) {
  for (const [value, extensions] of sections[section]) {
    for (const extension of extensions) {
      // Expects the record from the loop above: an extension that has an icon or a word but no
      // type stops the script.
      records[extension][field] = value;
    }
  }
}
for (const [group, extensions] of sections['groups']) {
  for (const extension of extensions) {
    // Unlike icon and word, groups add up, in the order of the file.
    (records[extension].groups ??= []).push(group);
  }
}
// Only the first list of this section counts, and its name is not used.
for (const extension of sections['default icon'][0][1]) {
  records[extension].defaulticon = true;
}

const sorted = Object.fromEntries(Object.entries(records).sort(([a], [b]) => (a < b ? -1 : 1)));

function write(name, table) {
  writeFileSync(new URL(name, assets), `${JSON.stringify(table)}\n`);
  console.log(`${name}: ${Object.keys(table).length} entries`);
}

write('exttomime.json', sorted);
write('mimetoext.json', Object.fromEntries(sections['mime types']));
