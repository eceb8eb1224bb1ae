/*
 * Decides what a question makes of a submitted form. `mark` reads the fields that belong to the
 * page's kind and gives EMPTY when nothing was answered, otherwise a verdict with the answer that
 * decides what follows. `isRight` judges a single answer, and the report in html.ts uses it too.
 * Nothing is stored here: retake.ts records the verdict and follows the answer's jump.
 */
import type { Answer, Book, Page } from './book.ts';

/** What a form sent: names and values. */
export type Sent = ReadonlyMap<string, string>;

/** What a question makes of what somebody sent. */
export interface Verdict {
  /** Nothing was answered. */
  readonly empty?: true;
  readonly right: boolean;
  /** The answer that decides what follows; without one the question comes again. */
  readonly answer?: Answer;
  /** HTML. */
  readonly response: string;
  /** What is kept of it, for the report. */
  readonly written: string;
}

/**
 * retake.ts looks at `empty` first and then records no try, so an unanswered question costs
 * nothing.
 */
const EMPTY: Verdict = { empty: true, right: false, response: '', written: '' };

/** Whether an answer counts as right. */
export function isRight(book: Book, page: Page, { jump, score = 0 }: Answer): boolean {
  if (book.plan.scores) return score > 0;
  // Without scores the direction decides: staying is wrong, going forward is right. From place 3,
  // a named page at place 5 is right and one at place 1 is wrong.
  if (jump === 'this') return false;
  return ['next', 'draw', 'end'].includes(jump) || book.named(jump).place > page.place;
}

function ids(sent: Sent, field: string): Map<number, string> {
  const found = new Map<number, string>();
  for (const [name, value] of sent) {
    const [, id] = new RegExp(`^${field}\\[(\\d+)\\]$`).exec(name) ?? [];
    if (id) found.set(Number(id), value);
  }
  return found;
}

function fits(page: Page, pattern: string, written: string): boolean {
  // The group holds alternatives together: without it, cat|dog would tie only cat to the start and
  // only dog to the end.
  if (page.kind === 'pattern') return new RegExp(`^(?:${pattern})$`, 'iu').test(written);
  if (page.kind === 'number') {
    // "5:7" accepts 5 to 7 with both ends, and a plain "5" only 5. Text that is no number becomes
    // NaN, which fails both comparisons.
    const [from, to = from] = pattern.split(':').map(Number);
    const value = Number(written.replace(',', '.'));
    return value >= from && value <= to;
  }
  const parts = pattern.split('*').map((part) => part.replace(/[\\^$.+?()[\]{}|]/g, '\\$&'));
  return new RegExp(`^${parts.join('.*')}$`, 'isu').test(written);
}

export function mark(book: Book, page: Page, sent: Sent): Verdict {
  const verdict = (answer: Answer | undefined, written: string): Verdict => ({
    right: !!answer && isRight(book, page, answer),
    answer,
    response: answer?.response ?? '',
    written,
  });
  switch (page.kind) {
    case 'short':
    case 'pattern':
    case 'number': {
      const written = (sent.get('answer') ?? '').trim();
      if (!written) return EMPTY;
      // The first fitting answer wins, so a catch-all "*" has to stand last. If none fits, the
      // verdict is wrong but not empty, and the try counts.
      return verdict(
        page.answers.find(({ answer }) => fits(page, answer, written)),
        written,
      );
    }
    case 'truefalse':
    case 'choice': {
      const answer = page.answers.find(({ id }) => String(id) === sent.get('answerid'));
      return answer ? verdict(answer, String(answer.id)) : EMPTY;
    }
    case 'choices': {
      const ticked = [...ids(sent, 'answer')].filter(([, value]) => value === '1').map(([id]) => id);
      if (!ticked.length) return EMPTY;
      const right = page.answers.filter((answer) => isRight(book, page, answer));
      const isAll = right.length === ticked.length && right.every(({ id }) => ticked.includes(id));
      const wrong = page.answers.filter((answer) => !right.includes(answer));
      // If not all is right, the first ticked wrong answer decides, in page order; if right ones
      // are merely missing, the first wrong answer does.
      const decisive = isAll ? right[0] : (wrong.find(({ id }) => ticked.includes(id)) ?? wrong[0]);
      return { ...verdict(decisive, ticked.join()), right: isAll };
    }
    case 'matching': {
      const [allRight, notAll, ...pairs] = page.answers;
      const chosen = ids(sent, 'response');
      if (pairs.some(({ id }) => !chosen.get(id))) return EMPTY;
      const isAll = pairs.every(({ id, response }) => chosen.get(id) === response);
      const decisive = isAll ? allRight : notAll;
      const written = pairs.map(({ id }) => chosen.get(id)).join('\n');
      // The two outcomes keep their message in `answer`, since `response` holds the matching word
      // of a pair.
      return { right: isAll, answer: decisive, response: decisive.answer, written };
    }
    case 'essay': {
      const written = sent.get('answer[text]') ?? '';
      // Tags and &nbsp; don't count as content, but images, video and audio do.
      const isEmpty = !written.replace(/<(?!img|video|audio)[^>]*>|&nbsp;/g, '').trim();
      return isEmpty ? EMPTY : { right: false, answer: page.answers[0], response: '', written };
    }
    default:
      return EMPTY;
  }
}
