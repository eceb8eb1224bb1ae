import { escapeHTML } from '@/singletons/escape';
import { Translate } from '@/singletons/platform';
import { htmlOf, readName, wordsOf } from '../fields/rules';
import type { AddonModDataEntry, AddonModDataField, AddonModDataMode, AddonModDataRecord } from './data-records';

/** What a teacher has named in a template. */
export interface AddonModDataMarker {
  readonly field?: AddonModDataField;
  readonly action?: string;
}

/** A marker, for one entry where the template is about entries; or what others don't see yet of an entry. */
export interface AddonModDataPlace extends AddonModDataMarker {
  readonly entry?: AddonModDataEntry;
  readonly isState?: true;
}

/** HTML with a mark for each place. It still has to be cleaned; then components take the places. */
export interface AddonModDataDrawing {
  readonly html: string;
  readonly places: readonly AddonModDataPlace[];
}

/** Text, and markers. No element fits into a tag: only words can stand there. */
type Template = readonly (string | (AddonModDataMarker & { isInTag?: boolean }))[];

// Characters without a meaning: nobody types them, and no parser changes them.
const [OPEN, CLOSE] = ['\uE0F0', '\uE0F1'];
const MARKS = new RegExp(`[${OPEN}${CLOSE}]`, 'g');

/** Finds the marks in a text, with the number of the place. */
export const PLACES = new RegExp(`${OPEN}(\\d+)${CLOSE}`);

/** The list of entries, as the teacher has laid it out. */
export function drawList(
  { listtemplate, listtemplateheader = '', listtemplatefooter = '' }: AddonModDataRecord,
  fields: readonly AddonModDataField[],
  entries: readonly AddonModDataEntry[],
): AddonModDataDrawing {
  if (!listtemplate?.trim()) {
    return draw(entries.map((entry) => [layOut(fields, 'list'), entry]));
  }
  const template = readTemplate(listtemplate, fields);
  // The rows of a table stand between its beginning and its end.
  return draw([
    [readTemplate(listtemplateheader, [])],
    ...entries.map((entry) => [template, entry] as const),
    [readTemplate(listtemplatefooter, [])],
  ]);
}

const TEMPLATES = { show: 'singletemplate', edit: 'addtemplate', search: 'asearchtemplate' } as const;

/** One entry, the form of one, or that of the advanced search. */
export function drawOne(
  database: AddonModDataRecord,
  fields: readonly AddonModDataField[],
  mode: Exclude<AddonModDataMode, 'list'>,
  entry?: AddonModDataEntry,
): AddonModDataDrawing {
  const own = database[TEMPLATES[mode]];
  const template = own?.trim() ? readTemplate(own, fields) : layOut(fields, mode);
  const isThere = (field: AddonModDataField): boolean =>
    template.some((part) => typeof part !== 'string' && part.field === field && !part.isInTag);
  // Without a place for what every entry must have, none could be saved.
  const missing = mode === 'edit' ? fields.filter((field) => field.required && !isThere(field)) : [];
  const rest = missing.length ? layOut(missing, mode) : [];
  return draw([[[...template, ...rest], entry]], mode !== 'show');
}

function draw(templates: readonly (readonly [Template, AddonModDataEntry?])[], isForm = false): AddonModDataDrawing {
  const places: AddonModDataPlace[] = [];
  const html: string[] = [];
  const add = (place: AddonModDataPlace): void => {
    html.push(`${OPEN}${places.length}${CLOSE}`);
    places.push(place);
  };
  for (const [template, entry] of templates) {
    let hasState = isForm || !entry || (entry.approved && !entry.hasOffline);
    for (const part of template) {
      if (typeof part === 'string') {
        html.push(part);
        continue;
      }
      const { field, action, isInTag } = part;
      const content = field && entry?.contents[field.id];
      if (isInTag) {
        html.push(escapeHTML(field && content ? wordsOf(field, content) : '').replace(MARKS, ' '));
        continue;
      }
      if (!hasState) {
        // Above all that is shown of the entry.
        add({ entry, isState: true });
        hasState = true;
      }
      const value = field && !isForm ? htmlOf(field, content) : undefined;
      if (value === undefined) {
        add({ field, action, entry });
      } else {
        html.push(value.replace(MARKS, ' '));
      }
    }
  }
  return { html: html.join(''), places };
}

function readTemplate(source: string, fields: readonly AddonModDataField[]): Template {
  const html = source.replace(MARKS, ' ');
  const byName = new Map(fields.map((field) => [readName(escapeHTML(field.name)), field]));
  const parts: Template[number][] = [];
  let end = 0;
  let isInTag = false;
  // Names can have brackets too: "[[Length [cm]]]".
  const markers = /\[\[((?:(?!\[\[|\]\]).)+\]?)\]\]|##(\w+)##/gs;
  for (let found; (found = markers.exec(html));) {
    const [marker, name, action] = found;
    const names = name?.endsWith(']') ? [name, name.slice(0, -1)] : [name ?? ''];
    const known = names.find((one) => byName.has(readName(one)));
    const field = known === undefined ? undefined : byName.get(readName(known));
    if (field || action) {
      const text = html.slice(end, found.index);
      isInTag = /<[a-z][^<>]*$/i.test(text) || (isInTag && !text.includes('>'));
      parts.push(text, { field, action, isInTag });
      end = found.index + marker.length - (known === undefined ? 0 : name.length - known.length);
      markers.lastIndex = end;
    } else {
      // What names no field is text, as it is for the site.
      markers.lastIndex = found.index + 1;
    }
  }
  return [...parts, html.slice(end)];
}

/** For databases without templates: what the site has, one below the other. */
function layOut(fields: readonly AddonModDataField[], mode: AddonModDataMode): Template {
  const rows = fields.flatMap((field) => [`<dt>${escapeHTML(field.name)}</dt><dd>`, { field }, '</dd>']);
  const list = ['<dl>', ...rows, '</dl>'];
  const actions = (...names: string[]) => names.map((action) => ({ action }));
  switch (mode) {
    case 'edit':
      return list;
    case 'search': {
      const author = ['firstname', 'lastname'].flatMap((action) => [
        `<dt>${escapeHTML(Translate.instance.instant(`core.user.${action}`))}</dt><dd>`,
        { action },
        '</dd>',
      ]);
      return ['<dl>', ...rows, ...author, '</dl>'];
    }
    default:
      return [
        '<section class="addon-data-entry"><header>',
        ...actions('userpicture'),
        '<div>',
        ...actions('user'),
        '<br><small>',
        ...actions('timeadded'),
        '</small></div></header>',
        ...list,
        ...actions('tags'),
        '<footer>',
        ...actions('comments', 'approve', 'disapprove', 'edit', 'delete', ...(mode === 'list' ? ['more'] : [])),
        '</footer></section>',
      ];
  }
}
