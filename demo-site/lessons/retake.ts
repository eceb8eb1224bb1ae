import type { Activity } from '../school/courses.ts';
import type { Person } from '../school/people.ts';
import { Book, END } from './book.ts';
import type { Answer, Page } from './book.ts';
import { mark } from './marking.ts';
import type { Sent, Verdict } from './marking.ts';

interface Try {
  readonly page: Page;
  readonly answer?: Answer;
  readonly right: boolean;
  readonly written: string;
}

export interface Grade {
  readonly questions: number;
  readonly earned: number;
  readonly total: number;
  /** Essays that wait for a teacher, and the points that they can bring. */
  readonly essays: number;
  readonly essayPoints: number;
  readonly percent: number;
}

/** What an answer led to. */
export interface Outcome {
  readonly next: number;
  readonly verdict: Verdict;
  /** After a wrong answer, how often the question can still be tried; absent without a limit. */
  readonly triesLeft?: number;
}

/** One way of one person through a lesson. */
export class Retake {
  readonly lesson: Activity;
  readonly person: Person;
  /** From 0 on. */
  readonly number: number;
  started: number;
  finished = 0;
  /** The page with which it goes on. */
  at: number;
  private readonly allTries: Try[] = [];
  private readonly allViewed: Page[] = [];

  constructor(lesson: Activity, person: Person, number: number, started: number) {
    this.lesson = lesson;
    this.person = person;
    this.number = number;
    this.started = started;
    this.at = this.book.pages[0]?.id ?? END;
  }

  get book(): Book {
    return Book.of(this.lesson);
  }

  /** A page that the teacher deletes takes its answers with it. */
  get tries(): readonly Try[] {
    return this.allTries.filter(({ page }) => this.book.pages.includes(page));
  }

  /** The pages without a question that were left by a button. */
  get viewed(): readonly Page[] {
    return this.allViewed.filter((page) => this.book.pages.includes(page));
  }

  /** The page that somebody sees who comes to this one. Students pass through clusters and the ends of branches. */
  arrive(page: Page | undefined): number {
    let here = page;
    for (let steps = 0; here && !here.isShown; steps++) {
      const to = steps > this.book.pages.length ? END : this.follow(here, here.answers[0]);
      here = this.book.find(to);
    }
    return here?.id ?? END;
  }

  /** Where an answer leads, as the teacher set it. */
  follow(page: Page, { jump }: Answer): number {
    if (jump === 'draw') return this.draw(page);
    if (jump === 'next') return this.book.after(page)?.id ?? END;
    return jump === 'this' ? page.id : this.book.code(jump);
  }

  /** Each retake begins a cluster with another question, and stays with that order. */
  private draw(page: Page): number {
    const { questions, end } = this.book.cluster(page)!;
    const first = (this.person.id + this.number) % questions.length;
    const inOrder = [...questions.slice(first), ...questions.slice(0, first)];
    return (inOrder.find((question) => !this.triesAt(question)) ?? end).id;
  }

  private triesAt(page: Page): number {
    return this.tries.filter((one) => one.page === page).length;
  }

  private hasSeen(page: Page): boolean {
    return this.viewed.includes(page) || this.triesAt(page) > 0;
  }

  /** Somebody chose a button of a page without a question. Gives the page that follows. */
  press(page: Page, jump: number): number {
    this.allViewed.push(page);
    const answer = page.answers.find((one) => this.book.code(one.jump) === jump) ?? page.answers[0];
    return this.lead(this.follow(page, answer));
  }

  answer(page: Page, sent: Sent): Outcome {
    const verdict = mark(this.book, page, sent);
    if (verdict.empty) return { next: page.id, verdict };
    const most = this.book.plan.tries ?? 0;
    const inOrder = this.arrive(this.book.after(page));
    if (most && this.triesAt(page) >= most) return { next: this.lead(inOrder), verdict, triesLeft: 0 };

    this.allTries.push({ page, answer: verdict.answer, right: verdict.right, written: verdict.written });
    const triesLeft = most && !verdict.right && page.kind !== 'essay' ? most - this.triesAt(page) : undefined;
    const to = verdict.answer ? this.follow(page, verdict.answer) : page.id;
    if (to === page.id && triesLeft === 0) return { next: this.lead(inOrder), verdict, triesLeft };
    const chooses = verdict.right && verdict.answer?.jump === 'next' && this.book.plan.afterRight;
    return { next: this.lead(chooses ? this.choose(page) : to), verdict, triesLeft };
  }

  /** After a right answer, in lessons that don't go in order: the nearest page that is still new. */
  private choose(page: Page): number {
    const { afterRight, mostPages = 0 } = this.book.plan;
    if (mostPages && new Set(this.tries.map((one) => one.page)).size >= mostPages) return END;
    const { pages } = this.book;
    const around = [...pages.slice(page.place + 1), ...pages.slice(0, page.place)].filter((one) => one.isShown);
    const isNew = (one: Page) => (afterRight === 1 ? !this.hasSeen(one) : one.isQuestion && !this.triesAt(one));
    return around.find(isNew)?.id ?? END;
  }

  private lead(to: number): number {
    return (this.at = to === END ? END : this.arrive(this.book.find(to)));
  }

  /** Whole percent of the pages; a cluster counts as one. */
  progress(): number {
    const units = new Map<Page, boolean>();
    for (const page of this.book.pages.filter((one) => one.isShown)) {
      const unit = this.book.cluster(page)?.end ?? page;
      units.set(unit, !!units.get(unit) || this.hasSeen(page));
    }
    const seen = [...units.values()].filter(Boolean).length;
    return units.size ? Math.round((100 * seen) / units.size) : 0;
  }

  grade(): Grade {
    const { scores, fewestQuestions = 0 } = this.book.plan;
    const pages = [...new Set(this.tries.map(({ page }) => page))];
    let [earned, total, essays, essayPoints] = [0, 0, 0, 0];
    for (const page of pages) {
      const own = this.tries.filter((one) => one.page === page);
      const last = own.at(-1)!;
      const points = scores ? Math.max(0, ...page.answers.map(({ score = 0 }) => score)) : own.length;
      total += points;
      if (page.kind === 'essay') {
        essays++;
        essayPoints += points;
      } else {
        earned += scores ? (last.answer?.score ?? 0) : own.filter(({ right }) => right).length;
      }
    }
    if (!scores && pages.length < fewestQuestions) total += fewestQuestions - pages.length;
    const percent = total ? Math.round((earned / total) * 1e7) / 1e5 : 0;
    return { questions: pages.length, earned, total, essays, essayPoints, percent };
  }
}
