import { CoreTextUtils, CoreTimeUtils } from '@/singletons/companions';
import { escapeHTML } from '@/singletons/escape';
import { CoreFileUploader, CoreFileUploaderFile } from '@/services/file-uploader';
import { isFileEntry } from '@/services/utils/utils/files';
import { closeElements } from './closed-html';
import type { AddonModDataContent, AddonModDataCriterion, AddonModDataField } from '../services/data-records';

/** The values of a field's controls, by the ends of their names: "" for the main one. */
export type AddonModDataControls = Readonly<Record<string, unknown>>;

/** What a type of fields means, apart from how it looks. */
export interface AddonModDataFieldRules {
  /** The controls of an entry's form, with what the entry holds. */
  getControls(content: AddonModDataContent | undefined): AddonModDataControls;
  /** What the entry holds then; its files stay as they are in `former`. */
  getContent(controls: AddonModDataControls, former: AddonModDataContent): AddonModDataContent;
  /** The parts that the site takes, except for those that bring files. */
  getValues(content: AddonModDataContent): Record<string, unknown>;
  /** The part that takes the number of the files' draft area. */
  filesPart?: string;
  /**
   * What stands in an entry for it, as HTML that can't reach further: most values are nothing but words. Nothing where
   * that takes a component.
   */
  getHtml?(content: AddonModDataContent, field: AddonModDataField): string | undefined;
  /** The key of what is wrong with it. */
  findProblem?(content: AddonModDataContent): string | undefined;
  /** Whether there is nothing in it. */
  isEmpty(content: AddonModDataContent): boolean;
  /** The controls of the advanced search, with the conditions that it has now. */
  getSearchControls(read: (end: string) => unknown): AddonModDataControls;
  /** The conditions that those controls mean, by the ends of their names. */
  getCriteria(controls: AddonModDataControls): Record<string, unknown>;
}

const text = (value: unknown): string => (typeof value === 'string' || typeof value === 'number' ? String(value) : '');
const list = (value: unknown): string[] => (Array.isArray(value) ? value.map(text).filter(Boolean) : []);

const plain: AddonModDataFieldRules = {
  getControls: (content) => ({ '': content?.content ?? '' }),
  getContent: (controls, former) => ({ ...former, content: text(controls['']) }),
  getValues: ({ content }) => ({ '': content ?? '' }),
  getHtml: ({ content }) => escapeHTML(content ?? ''),
  isEmpty: ({ content }) => !content?.trim(),
  getSearchControls: (read) => ({ '': text(read('')) }),
  getCriteria: (controls) => (text(controls['']).trim() ? { '': text(controls['']) } : {}),
};

/** Between the choices that an entry holds. */
const SEPARATOR = '##';
const choicesIn = (content: AddonModDataContent | undefined): string[] =>
  (content?.content ?? '').split(SEPARATOR).filter(Boolean);

const severalChoices: AddonModDataFieldRules = {
  ...plain,
  getControls: (content) => ({ '': choicesIn(content) }),
  getContent: (controls, former) => ({ ...former, content: list(controls['']).join(SEPARATOR) }),
  getValues: (content) => ({ '': choicesIn(content) }),
  // A teacher can give choices markup.
  getHtml: (content) => (/[<&]/.test(content.content ?? '') ? undefined : choicesIn(content).join('<br>')),
  getSearchControls: (read) => ({ '': list(read('')), _allreq: !!read('_allreq') }),
  getCriteria: (controls) =>
    list(controls['']).length
      ? { '': list(controls['']), ...(controls['_allreq'] ? { _allreq: true } : undefined) }
      : {},
};

/** As fields for days hold it: "2027-01-31". */
function toDay(date: Date): string {
  const part = (value: number, length = 2): string => String(value).padStart(length, '0');
  return `${part(date.getFullYear(), 4)}-${part(date.getMonth() + 1)}-${part(date.getDate())}`;
}

const NOON = 43200;

/**
 * Sites keep a day as its noon in UTC, or as its midnight: read by the device's clock, the one is the next day in New
 * Zealand, the other the day before in America.
 */
function readDate(content: string): Date {
  const seconds = Number(content);
  const date = new Date(seconds * 1000);
  return seconds % NOON === 0 ? new Date(date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate(), 12) : date;
}

function partsOf(day: unknown): [year: number, month: number, day: number] | undefined {
  const [, ...parts] = /^(\d{4})-(\d\d)-(\d\d)/.exec(text(day)) ?? [];
  return parts.length ? (parts.map(Number) as [number, number, number]) : undefined;
}

const date: AddonModDataFieldRules = {
  ...plain,
  getControls: (content) => ({ '': content?.content ? toDay(readDate(content.content)) : '' }),
  getContent: (controls, former) => {
    if (controls[''] === date.getControls(former)['']) {
      return former;
    }
    const [year, month, day] = partsOf(controls['']) ?? [];
    // Noon: who reads it a few time zones away reads the same day.
    const time = year === undefined ? '' : String(new Date(year, month! - 1, day, 12).getTime() / 1000);
    return { ...former, content: time };
  },
  getValues: (content) => {
    const [year, month, day] = partsOf(date.getControls(content)['']) ?? ['', '', ''];
    return { day, month, year };
  },
  getHtml: ({ content }) =>
    content ? escapeHTML(CoreTimeUtils.instance.userDate(readDate(content).getTime(), 'core.strftimedate')) : '',
  getSearchControls: (read) => {
    const [year, month, day] = ['_y', '_m', '_d'].map((end) => Number(read(end)));
    return { '': toDay(year ? new Date(year, month - 1, day) : new Date()), _z: !!read('_z') };
  },
  getCriteria: (controls) => {
    const parts = controls['_z'] ? partsOf(controls['']) : undefined;
    return parts ? { _d: parts[2], _m: parts[1], _y: parts[0], _z: 1 } : {};
  },
};

/** Half of the world writes numbers with a comma. */
const coordinate = (value: unknown): string => text(value).trim().replace(',', '.');

const latlong: AddonModDataFieldRules = {
  ...plain,
  getControls: (content) => ({ _0: content?.content ?? '', _1: content?.content1 ?? '' }),
  getContent: (controls, former) => ({
    ...former,
    content: coordinate(controls['_0']),
    content1: coordinate(controls['_1']),
  }),
  getValues: ({ content, content1 }) => ({ 0: content ?? '', 1: content1 ?? '' }),
  getHtml: ({ content, content1 }) => {
    if (!content && !content1) {
      return ''; // 0°N 0°E is a place too.
    }
    const [north, east] = [Number(content) || 0, Number(content1) || 0];
    const place = `${Math.abs(north)}°${north < 0 ? 'S' : 'N'} ${Math.abs(east)}°${east < 0 ? 'W' : 'E'}`;
    return `<a href="${escapeHTML(CoreTextUtils.instance.getMapLink(`${north},${east}`))}">${place}</a>`;
  },
  findProblem: ({ content, content1 }) => {
    if (!content !== !content1) {
      return 'addon.mod_data.latlongboth';
    }
    return [content, content1].some((part) => Number.isNaN(Number(part ?? '')))
      ? 'core.login.invalidnumber'
      : undefined;
  },
  isEmpty: ({ content, content1 }) => !content?.trim() && !content1?.trim(),
};

const url: AddonModDataFieldRules = {
  ...plain,
  getValues: ({ content }) => ({ 0: content ?? '' }),
  getHtml: ({ content, content1 }, { param1, param2 }) => {
    if (!content) {
      return '';
    }
    const name = escapeHTML(param2 || content1 || content);
    // People also write addresses as they say them.
    const address = /^[a-z][a-z0-9+.-]*:/i.test(content) ? content : `http://${content}`;
    return param1 === '1' ? `<a href="${escapeHTML(address)}">${name}</a>` : name;
  },
};

const textarea: AddonModDataFieldRules = {
  ...plain,
  // The editor shows the pictures in a text by their addresses; the site keeps a placeholder for them.
  getControls: (content) => ({
    '': CoreTextUtils.instance.replacePluginfileUrls(content?.content ?? '', siteFilesOf(content)),
  }),
  getContent: (controls, former) => ({
    ...former,
    content: CoreTextUtils.instance.restorePluginfileUrls(text(controls['']), siteFilesOf(former)),
  }),
  // 1 is HTML. Without a draft area, the files in the text stay.
  getValues: ({ content }) => ({ '': content ?? '', content1: 1, itemid: 0 }),
  getHtml: (content) => {
    const html = CoreTextUtils.instance.replacePluginfileUrls(content.content ?? '', siteFilesOf(content));
    return html && `<div class="addon-data-text">${closeElements(html)}</div>`;
  },
  isEmpty: ({ content }) => CoreTextUtils.instance.htmlIsBlank(content ?? ''),
};

const file: AddonModDataFieldRules = {
  ...plain,
  getControls: () => ({}),
  getContent: (_controls, former) => ({ ...former, content: nameOf(former.files?.[0]) }),
  getValues: () => ({}),
  getHtml: undefined,
  filesPart: 'file',
  isEmpty: ({ files }) => !files?.length,
};

const picture: AddonModDataFieldRules = {
  ...file,
  getControls: (content) => ({ _alttext: content?.content1 ?? '' }),
  getContent: (controls, former) => ({
    ...former,
    content: nameOf(pictureOf(former)),
    content1: text(controls['_alttext']),
  }),
  getValues: ({ content1 }) => ({ alttext: content1 ?? '' }),
};

/** By the type. Those of plugins of the site are treated as a text. */
export const RULES: Readonly<Record<string, AddonModDataFieldRules>> = {
  checkbox: severalChoices,
  date,
  file,
  latlong,
  menu: plain,
  multimenu: severalChoices,
  number: plain,
  picture,
  radiobutton: plain,
  text: plain,
  textarea,
  url,
};

export function rulesOf({ type }: Pick<AddonModDataField, 'type'>): AddonModDataFieldRules {
  return RULES[type] ?? plain;
}

/** What stands in an entry for a field, unless it takes a component to show it. */
export function htmlOf(field: AddonModDataField, content: AddonModDataContent | undefined): string | undefined {
  const { getHtml, isEmpty } = RULES[field.type] ?? {};
  return !content || (!getHtml && isEmpty?.(content)) ? '' : getHtml?.(content, field);
}

// Names of controls

/** Of the control that tells whether a text comes from a draft that doesn't know what others have written since. */
export const OUTDATED = '_outdated';

export function controlName({ id }: AddonModDataField, end = ''): string {
  return `f_${id}${end}`;
}

/** Those of one field out of a whole form. */
function controlsOf(
  field: AddonModDataField,
  ends: readonly string[],
  form: Readonly<Record<string, unknown>>,
): AddonModDataControls {
  return Object.fromEntries(
    ends.filter((end) => controlName(field, end) in form).map((end) => [end, form[controlName(field, end)]]),
  );
}

/** What an entry holds for a field when its form is as it is now. Fields that the form doesn't have keep their value. */
export function readContent(
  field: AddonModDataField,
  former: AddonModDataContent,
  form: Readonly<Record<string, unknown>>,
): AddonModDataContent {
  const rules = rulesOf(field);
  const first = rules.getControls(former);
  return rules.getContent({ ...first, ...controlsOf(field, Object.keys(first), form) }, former);
}

/** Tells whether two values of a field are the same for the site. */
export function isSameContent(
  field: Pick<AddonModDataField, 'id' | 'type'>,
  one: AddonModDataContent | undefined,
  other: AddonModDataContent | undefined,
): boolean {
  const mark = (content: AddonModDataContent = { fieldid: field.id, content: null }): string =>
    JSON.stringify(rulesOf(field).getValues(content));
  return mark(one) === mark(other) && (!rulesOf(field).filesPart || hasSameFiles(one, other));
}

/** Not by their names: those of pictures from a phone are often the same. */
export function hasSameFiles(one: AddonModDataContent | undefined, other: AddonModDataContent | undefined): boolean {
  return !CoreFileUploader.instance.areFileListDifferent(filesOf(one), filesOf(other));
}

/** Tells what the site has for a field from all that it had there before. */
export function markContent({ content, content1, files = [] }: AddonModDataContent): string {
  const names = files.map((one) =>
    isFileEntry(one) ? one.name : [one.filename, one.filesize, one.timemodified].join(),
  );
  return JSON.stringify([content ?? '', content1 ?? '', ...names.sort()]);
}

/** What stands for a field in an attribute of a template, as plain text. An address has to stay one. */
export function wordsOf(field: AddonModDataField, content: AddonModDataContent): string {
  switch (field.type) {
    case 'checkbox':
    case 'multimenu':
      return choicesIn(content).join(', ');
    case 'date':
    case 'latlong':
    case 'textarea':
      return CoreTextUtils.instance.cleanTags(htmlOf(field, content) ?? '', true);
    default:
      return content.content ?? '';
  }
}

/** The conditions that the form of the advanced search holds. */
export function readCriteria(
  fields: readonly AddonModDataField[],
  form: Readonly<Record<string, unknown>>,
): AddonModDataCriterion[] {
  return fields.flatMap((field) => {
    const rules = rulesOf(field);
    const ends = Object.keys(rules.getSearchControls(() => undefined));
    const criteria = rules.getCriteria(controlsOf(field, ends, form));
    return Object.entries(criteria).map(([end, value]) => ({ name: controlName(field, end), value }));
  });
}

// Files

function nameOf(one: CoreFileUploaderFile | undefined): string {
  return (one && (isFileEntry(one) ? one.name : one.filename)) ?? '';
}

const THUMB = 'thumb_';

/** What the user has attached. The small copies that a site makes of pictures aren't. */
export function filesOf(content: AddonModDataContent | undefined): CoreFileUploaderFile[] {
  const { files = [] } = content ?? {};
  const names = new Set(files.map(nameOf));
  return files.filter((one) => !nameOf(one).startsWith(THUMB) || !names.has(nameOf(one).slice(THUMB.length)));
}

export function pictureOf(content: AddonModDataContent | undefined): CoreFileUploaderFile | undefined {
  const files = content ? filesOf(content) : [];
  return files.find((one) => nameOf(one) === content?.content) ?? files[0];
}

/** The small copy of the picture, where the site has one. */
export function thumbOf(content: AddonModDataContent | undefined): CoreFileUploaderFile | undefined {
  const name = THUMB + nameOf(pictureOf(content));
  return content?.files?.find((one) => nameOf(one) === name) ?? pictureOf(content);
}

function siteFilesOf(content: AddonModDataContent | undefined) {
  return content?.files?.flatMap((one) => (isFileEntry(one) ? [] : one));
}

// Parameters

/** The choices of a field, one a line. */
export function choicesOf({ param1 }: AddonModDataField): string[] {
  return (param1 ?? '')
    .split('\n')
    .map((choice) => choice.trim())
    .filter(Boolean);
}

/** Names as they stand in templates: markup between two words of it may have come from the editor. */
export function readName(html: string): string {
  return CoreTextUtils.instance
    .decodeHTMLEntities(html.replace(/<[^>]*>/g, ''))
    .replace(/\s+/g, ' ')
    .trim();
}
