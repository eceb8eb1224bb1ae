import type {
  AddonModLessonFormData,
  AddonModLessonPage,
  AddonModLessonProcessed,
  AddonModLessonProgress,
  AddonModLessonTry,
} from '../services/lesson-records';
import { LESSON_EOL } from '../services/lesson-records';
import { AddonModLessonVerdict, QUESTION_TYPES, judgeAnswer } from './answers';
import { AddonModLessonCopy, onlyLeadsOn } from './copy';

/** The score of a retake. */
export interface AddonModLessonGrade {
  questions: number;
  earned: number;
  total: number;
  /** Essays count only when a teacher has read them. */
  essays: number;
  /** What they can bring. */
  essayPoints: number;
  percent: number;
}

/** What follows from a page that was sent. */
export interface AddonModLessonOutcome {
  newPageId: number;
  /** Of a question that was answered. */
  verdict?: AddonModLessonVerdict;
  /** After a wrong answer, how often the question can still be tried; missing without a limit. */
  triesLeft?: number;
  /** What counts from now on. */
  progress: AddonModLessonProgress;
}

/** Plays a lesson by the rules of its site: what was done so far, and what follows from the next page. */
export class AddonModLessonRetake {
  constructor(
    private readonly copy: AddonModLessonCopy,
    readonly progress: AddonModLessonProgress,
  ) {}

  /**
   * The page that is shown when this one is reached: clusters and the ends of branches only lead on. One that the copy
   * doesn't know is newer than the copy, and never the end.
   */
  arriveAt(pageId: number): number {
    let reached = pageId;
    let page = this.copy.find(reached);
    for (let steps = 0; page && onlyLeadsOn(page); steps++) {
      // A teacher may have built a circle.
      if (steps > this.copy.pages.length) {
        return LESSON_EOL;
      }
      const [jump] = this.copy.jumpsOf(reached);
      reached = jump ? this.follow(reached, jump.answerid, jump.jumpto) : this.copy.after(reached);
      page = this.copy.find(reached);
    }
    return reached;
  }

  /** The pages to which this one may lead now. */
  findNextPages(pageId: number): number[] {
    const next = this.copy
      .jumpsOf(pageId)
      .map(({ answerid, jumpto }) => this.arriveAt(this.follow(pageId, answerid, jumpto)));
    return [...new Set(next)].filter((id) => id !== pageId && id !== LESSON_EOL);
  }

  send(page: AddonModLessonPage, data: AddonModLessonFormData): AddonModLessonOutcome {
    return page.type === 0 ? this.answer(page, data) : this.press(page, Number(data['jumpto']));
  }

  /** What counts once the site has taken a page: it may judge otherwise than its copy. */
  count(
    page: AddonModLessonPage,
    data: AddonModLessonFormData,
    { correctanswer, maxattemptsreached }: AddonModLessonProcessed,
  ): AddonModLessonProgress {
    const { tries, viewed } = this.progress;
    if (page.type !== 0) {
      return { tries, viewed: [...viewed, page.id] };
    }
    const { maxattempts = 0 } = this.copy.lesson;
    if (maxattemptsreached && maxattempts && this.triesAt(page.id) >= maxattempts) {
      return this.progress;
    }
    const answerid = judgeAnswer(this.copy, page, data)?.answer?.id ?? 0;
    return { viewed, tries: [...tries, { pageid: page.id, answerid, correct: correctanswer }] };
  }

  private press({ id }: AddonModLessonPage, jumpTo: number): AddonModLessonOutcome {
    const progress = { ...this.progress, viewed: [...this.progress.viewed, id] };
    return this.lead(this.follow(id, undefined, jumpTo), { progress });
  }

  private answer(page: AddonModLessonPage, data: AddonModLessonFormData): AddonModLessonOutcome {
    const { maxattempts = 0, nextpagedefault } = this.copy.lesson;
    const verdict = judgeAnswer(this.copy, page, data);
    if (!verdict) {
      return { newPageId: page.id, progress: this.progress };
    }
    const tries = this.triesAt(page.id);
    if (maxattempts && tries >= maxattempts) {
      // It doesn't count any more.
      return this.lead(this.copy.after(page.id), { verdict, triesLeft: 0, progress: this.progress });
    }

    const { answer, correct } = verdict;
    const counted: AddonModLessonTry = { pageid: page.id, answerid: answer?.id ?? 0, correct };
    const progress = { ...this.progress, tries: [...this.progress.tries, counted] };
    const after = new AddonModLessonRetake(this.copy, progress);
    const isWrong = !correct && page.qtype !== QUESTION_TYPES.essay;
    const triesLeft = maxattempts && isWrong ? maxattempts - tries - 1 : undefined;
    const jumpTo = answer?.jumpto ?? 0;
    const target = answer ? after.follow(page.id, answer.id, jumpTo) : page.id;
    const more = { verdict, triesLeft, progress };
    if (target === page.id && triesLeft === 0) {
      return after.lead(this.copy.after(page.id), more);
    }
    const isInOrder = jumpTo < 0 && jumpTo !== LESSON_EOL && !this.copy.isDraw(page.id, jumpTo);
    return after.lead(correct && nextpagedefault && isInOrder ? after.findNewPage(page.id) : target, more);
  }

  private lead(target: number, outcome: Omit<AddonModLessonOutcome, 'newPageId'>): AddonModLessonOutcome {
    const retake = new AddonModLessonRetake(this.copy, outcome.progress);
    return { ...outcome, newPageId: target === LESSON_EOL ? LESSON_EOL : retake.arriveAt(target) };
  }

  private follow(pageId: number, answerId: number | undefined, jumpTo: number): number {
    const target = this.copy.jump(pageId, answerId, jumpTo);
    if (!this.copy.isDraw(pageId, jumpTo)) {
      return target;
    }
    // The site has drawn the first one. From there it goes on in order, to what is still open.
    const { questions, end } = this.copy.clusterOf(pageId)!;
    const first = Math.max(0, questions.indexOf(target));
    const around = [...questions.slice(first), ...questions.slice(0, first)];
    return around.find((id) => !this.triesAt(id)) ?? end;
  }

  /** In lessons that don't go in order: the nearest page that is still new. */
  private findNewPage(from: number): number {
    const { nextpagedefault, maxpages } = this.copy.lesson;
    if (maxpages && this.answered.size >= maxpages) {
      return LESSON_EOL;
    }
    const { pages } = this.copy;
    const place = pages.findIndex(({ id }) => id === from);
    const isNew = (page: AddonModLessonPage): boolean =>
      !onlyLeadsOn(page) &&
      (nextpagedefault === 1 ? !this.hasSeen(page.id) : page.type === 0 && !this.triesAt(page.id));
    return [...pages.slice(place + 1), ...pages.slice(0, place)].find(isNew)?.id ?? LESSON_EOL;
  }

  /** In whole percent. Of a cluster, one page is enough. */
  getCompletion(): number {
    const parts = new Map<number, boolean>();
    for (const { id } of this.copy.pages.filter((page) => !onlyLeadsOn(page))) {
      const part = this.copy.clusterOf(id)?.end ?? id;
      parts.set(part, !!parts.get(part) || this.hasSeen(id));
    }
    const seen = [...parts.values()].filter(Boolean).length;
    return parts.size ? Math.round((100 * seen) / parts.size) : 0;
  }

  getGrade(): AddonModLessonGrade {
    const { custom, minquestions = 0 } = this.copy.lesson;
    const grade = { questions: this.answered.size, earned: 0, total: 0, essays: 0, essayPoints: 0 };
    for (const pageId of this.answered) {
      const answers = this.copy.answersOf(pageId);
      const tries = this.progress.tries.filter(({ pageid }) => pageid === pageId);
      const last = answers.find(({ id }) => id === tries.at(-1)?.answerid);
      const possible = custom ? Math.max(0, ...answers.map(({ score = 0 }) => score)) : tries.length;
      grade.total += possible;
      if (this.copy.find(pageId)?.qtype === QUESTION_TYPES.essay) {
        grade.essays++;
        grade.essayPoints += possible;
      } else {
        grade.earned += custom ? (last?.score ?? 0) : tries.filter(({ correct }) => correct).length;
      }
    }
    if (!custom) {
      // Whoever leaves most questions out doesn't get full marks for the rest.
      grade.total += Math.max(0, minquestions - grade.questions);
    }
    return { ...grade, percent: grade.total ? (100 * grade.earned) / grade.total : 0 };
  }

  private get answered(): ReadonlySet<number> {
    return new Set(this.progress.tries.map(({ pageid }) => pageid));
  }

  private triesAt(pageId: number): number {
    return this.progress.tries.filter(({ pageid }) => pageid === pageId).length;
  }

  private hasSeen(pageId: number): boolean {
    return this.progress.viewed.includes(pageId) || this.triesAt(pageId) > 0;
  }
}
