export interface CustomString {
  language: string;
  key: string;
  value: string;
}

/** Sites may still use the names of earlier versions. Each rule works on the result of the one before. */
const renamedKeys: [prefix: string, replacement: string][] = [
  ['zk.core', 'core'],
  ['zk.', 'core.'],
  ['zka.', 'addon.'],
  ['core.sidemenu', 'core.mainmenu'],
  ['addon.grades', 'core.grades'],
  ['addon.participants', 'core.user'],
];

/** Reads lines of the form "key|text|language"; others are left out. */
export function parseCustomStrings(strings: string): CustomString[] {
  return strings
    .split(/\r\n|\r|\n/)
    .map((line) => line.split('|'))
    .filter((fields) => fields.length >= 3)
    .map(([key, value, language]) => ({
      language: language.replace(/_/g, '-'),
      key: renamedKeys.reduce(
        (name, [prefix, replacement]) => (name.startsWith(prefix) ? replacement + name.slice(prefix.length) : name),
        key,
      ),
      value,
    }));
}

/** Turns the site's "{$a->name}" into the client's "{{$a.name}}". */
export function toAppPlaceholders(text: string): string {
  return text
    .replace(/\$a->/g, '$a.')
    .replace(/{([^ {}]+)}/g, '{{$1}}')
    .replace(/{{{([^ {}]+)}}}/g, '{{$1}}');
}
