import { escapeHtml } from '../escape.ts';
import type { QuestionPicture } from './plan.ts';

/** The answers to one question: by the part of a field's name that follows "q7:3_". */
export type Response = Readonly<Record<string, string>>;

/** One showing of a question. */
export interface Showing {
  readonly usage: number;
  readonly slot: number;
  readonly response: Response;
  /** It can't be answered now. */
  readonly closed: boolean;
  /** Whether right and wrong answers are marked, and commented. */
  readonly graded: boolean;
  name(field: string): string;
  /** The address of a picture. */
  address(picture: QuestionPicture): string;
  /** A new draft area with the files that the answer has. */
  draft(area: 'attachments' | 'answer'): number;
}

export const escaped = escapeHtml;

/** Writes attributes; those that are false or undefined are left out. */
export function tag(name: string, attributes: Readonly<Record<string, string | number | boolean | undefined>>): string {
  const written = Object.entries(attributes)
    .filter(([, value]) => value !== undefined && value !== false)
    .map(([key, value]) => (value === true ? ` ${key}` : ` ${key}="${escaped(String(value))}"`));
  return `<${name}${written.join('')}>`;
}

/** The class that marks an answer. */
export function markOf(showing: Showing, fraction: number | undefined): string {
  if (!showing.graded || fraction === undefined) return '';
  return fraction >= 1 ? 'correct' : fraction > 0 ? 'partiallycorrect' : 'incorrect';
}

export function question(text: string): string {
  return `<div class="qtext">${text}</div>`;
}

export function select(
  showing: Showing,
  field: string,
  options: readonly (readonly [value: string, label: string])[],
  more: Readonly<Record<string, string | undefined>> = {},
): string {
  const chosen = showing.response[field];
  const written = options.map(
    ([value, label]) => `${tag('option', { value, selected: value === chosen })}${label}</option>`,
  );
  const attributes = { name: showing.name(field), disabled: showing.closed, ...more };
  return `${tag('select', attributes)}${written.join('')}</select>`;
}
