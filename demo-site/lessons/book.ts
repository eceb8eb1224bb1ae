import type { Jump, LessonAnswer, LessonPagePlan, LessonPlan } from '../school/activities/lesson.ts';
import type { Activity } from '../school/courses.ts';

/** In place of a page: the end of the lesson. */
export const END = -9;

/** The numbers of jumps that name no page. */
const JUMP_CODES: Readonly<Record<string, number>> = { this: 0, next: -1, draw: -3, end: END };

const TYPES: Readonly<Record<LessonPagePlan['kind'], readonly [type: number, name: string, option?: true]>> = {
  short: [1, 'Short answer'],
  pattern: [1, 'Short answer', true],
  truefalse: [2, 'True/false'],
  choice: [3, 'Multiple choice'],
  choices: [3, 'Multiple choice', true],
  matching: [5, 'Matching'],
  number: [8, 'Numerical'],
  essay: [10, 'Essay'],
  content: [20, 'Content'],
  branchend: [21, 'End of branch'],
  cluster: [30, 'Cluster'],
  clusterend: [31, 'End of cluster'],
};

export interface Answer extends LessonAnswer {
  readonly id: number;
}

/** A page of a lesson, with its numbers. */
export class Page {
  readonly id: number;
  place = 0;
  plan!: LessonPagePlan;
  answers: readonly Answer[] = [];

  constructor(id: number) {
    this.id = id;
  }

  /** A teacher may write it anew, or move it: its number stays. */
  write(place: number, plan: LessonPagePlan): this {
    this.place = place;
    this.plan = plan;
    this.answers = plan.answers.map((answer, index) => ({ ...answer, id: this.id * 10 + index }));
    return this;
  }

  get kind(): LessonPagePlan['kind'] {
    return this.plan.kind;
  }

  get typeName(): string {
    return TYPES[this.kind][1];
  }

  get qtype(): number {
    return TYPES[this.kind][0];
  }

  get option(): boolean {
    return !!TYPES[this.kind][2];
  }

  get isQuestion(): boolean {
    return this.qtype < 20;
  }

  /** Students pass through the others without seeing them. */
  get isShown(): boolean {
    return this.qtype <= 20;
  }
}

const books = new WeakMap<Activity, Book>();

/** All pages of a lesson, in order. */
export class Book {
  readonly lesson: Activity;
  readonly pages: readonly Page[];
  private readonly written: LessonPlan['pages'];
  private lastId: number;

  private constructor(lesson: Activity, former?: Book) {
    this.lesson = lesson;
    this.written = this.plan.pages;
    this.lastId = former?.lastId ?? lesson.instance * 100;
    const written = this.written ?? [];
    // What led to a deleted page goes on in order.
    const leads = (jump: Jump) => jump in JUMP_CODES || written.some(({ title }) => title === jump);
    this.pages = written.map((plan, place) => {
      const page = former?.pages.find((one) => one.plan.title === plan.title) ?? new Page(++this.lastId);
      const answers = plan.answers.map((answer) => (leads(answer.jump) ? answer : { ...answer, jump: 'next' }));
      return page.write(place, { ...plan, answers });
    });
  }

  static of(lesson: Activity): Book {
    let book = books.get(lesson);
    // A teacher may have written others.
    if (!book || book.written !== book.plan.pages) books.set(lesson, (book = new Book(lesson, book)));
    return book;
  }

  get plan(): LessonPlan {
    return this.lesson.settings as LessonPlan;
  }

  find(id: number): Page | undefined {
    return this.pages.find((page) => page.id === id);
  }

  after(page: Page): Page | undefined {
    return this.pages[page.place + 1];
  }

  named(title: string): Page {
    return this.pages.find((page) => page.plan.title === title)!;
  }

  code(jump: Jump): number {
    return JUMP_CODES[jump] ?? this.named(jump).id;
  }

  /** The cluster around a page: its questions, and its end. */
  cluster(page: Page): { readonly questions: readonly Page[]; readonly end: Page } | undefined {
    const begin = this.pages.findLast(({ kind, place }) => kind === 'cluster' && place <= page.place);
    const end = begin && this.pages.find(({ kind, place }) => kind === 'clusterend' && place > begin.place);
    if (!begin || !end || end.place < page.place) return undefined;
    return { questions: this.pages.slice(begin.place + 1, end.place).filter((one) => one.isQuestion), end };
  }
}
