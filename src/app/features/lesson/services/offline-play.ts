import { translatedError } from '@/classes/translated-error';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { formatFloat } from '@/services/utils/utils/values';
import { CoreSites } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { QUESTION_TYPES, describeAnswer } from '../judge/answers';
import { AddonModLessonCopy } from '../judge/copy';
import { AddonModLessonOutcome, AddonModLessonRetake } from '../judge/retake';
import { AddonModLesson } from './lesson';
import { AddonModLessonOffline, AddonModLessonStep, countOf } from './lesson-offline';
import {
  AddonModLessonAnswer,
  AddonModLessonEolData,
  AddonModLessonFormData,
  AddonModLessonLesson,
  AddonModLessonPage,
  AddonModLessonPageData,
  AddonModLessonProcessed,
  AddonModLessonProgress,
  LESSON_EOL,
} from './lesson-records';

const PREFER_CACHE = { readingStrategy: ReadingStrategy.PreferCache };
const FRESH = { readingStrategy: ReadingStrategy.OnlyNetwork };

/** What a retake is, beside what was done in it. */
export interface AddonModLessonRetakePlace {
  retake: number;
  /** It begins here: the site doesn't know of it yet, or its time starts anew. */
  begins: boolean;
  /** By the site's clock. */
  started: number;
}

/** Plays a retake on the device: judges answers, leads on and counts as the site would. What was done waits to be sent. */
export class AddonModLessonOfflinePlay {
  private readonly pages = new Map<number, AddonModLessonPageData>();
  private keeping: Promise<void> = Promise.resolve();
  private begins: boolean;

  private constructor(
    private copy: AddonModLessonCopy,
    private readonly answers: Map<number, readonly AddonModLessonAnswer[]>,
    private retake: AddonModLessonRetake,
    readonly place: AddonModLessonRetakePlace,
    private readonly siteId: string,
  ) {
    this.begins = place.begins;
  }

  /**
   * Fails when the lesson isn't on the device and the site can't be asked.
   *
   * @param done What was done in the retake so far.
   * @param options Where the site can be asked, it knows the pages that were added since the download.
   */
  static async load(
    lesson: AddonModLessonLesson,
    place: AddonModLessonRetakePlace,
    done: AddonModLessonProgress | Promise<AddonModLessonProgress>,
    options: CoreReadOptions = PREFER_CACHE,
  ): Promise<AddonModLessonOfflinePlay> {
    const answers = new Map<number, readonly AddonModLessonAnswer[]>();
    const [copy, progress] = await Promise.all([readCopyOf(lesson, answers, options), done]);
    const retake = new AddonModLessonRetake(copy, progress);
    const play = new AddonModLessonOfflinePlay(copy, answers, retake, place, CoreSites.instance.getCurrentSiteId());
    await Promise.all([...new Set(progress.tries.map(({ pageid }) => pageid))].map((id) => play.readCopy(id)));
    return play;
  }

  async readPage(pageId: number): Promise<AddonModLessonPageData> {
    await this.learnOf(this.retake.arriveAt(pageId));
    const newpageid = this.retake.arriveAt(pageId);
    const progress = this.copy.lesson.progressbar ? this.retake.getCompletion() : null;
    const common = { newpageid, progress, ongoingscore: this.getRunningScore(), messages: [] };
    if (newpageid === LESSON_EOL) {
      return { answers: [], displaymenu: false, ...common };
    }
    const data = await this.readCopy(newpageid);
    // While the user reads this one, what may follow gets ready.
    setTimeout(() => this.retake.findNextPages(newpageid).forEach((id) => void ignoreErrors(this.readCopy(id))), 0);
    return { ...data, ...common };
  }

  /** The site has taken this page: it counts here too, in case the site can't be reached for the next one. */
  async follow(pageId: number, data: AddonModLessonFormData, processed: AddonModLessonProcessed): Promise<void> {
    const { newpageid: next } = processed;
    const { page } = await this.readCopy(pageId);
    // The site can be asked now, and perhaps not any more when the next page is sent.
    await ignoreErrors(this.learnOf(pageId, next));
    this.goOn({ progress: this.retake.count(page!, data, processed) });
    await this.remember(next);
  }

  /** All so far is on the site. The app may end here, and go on where there is no network. */
  async remember(next: number): Promise<void> {
    const { retake, started } = this.place;
    const known = { retake, started, next, progress: this.retake.progress };
    await AddonModLessonOffline.instance.remember(this.copy.lesson.id, known, this.siteId);
  }

  async process(pageId: number, data: AddonModLessonFormData): Promise<AddonModLessonProcessed> {
    await this.readCopy(pageId);
    await this.learnOf(pageId);
    const page = this.copy.find(pageId)!;
    const known = countOf(this.retake.progress);
    const outcome = this.retake.send(page, data);
    // What was done before must be on the device first.
    await this.keeping;
    if (countOf(outcome.progress) > known) {
      const answer = page.type === 0 ? outcome.progress.tries.at(-1) : undefined;
      const written = describeAnswer(page, this.copy.answersOf(pageId), data);
      this.keeping = this.keep({ known, pageId, data, answer, next: outcome.newPageId }, written);
      if (answer) {
        await this.keeping;
      } else {
        // Nobody waits for a button that only leads on. If it fails, the next step says so.
        this.keeping.catch(() => undefined);
      }
    }
    this.goOn(outcome);
    return this.describe(page, outcome);
  }

  async finish(outOfTime: boolean): Promise<AddonModLessonEolData> {
    const { id } = this.copy.lesson;
    await this.keeping;
    if (!(await AddonModLessonOffline.instance.getRetake(id, this.siteId))?.finished) {
      const known = countOf(this.retake.progress);
      await this.keep({ known, pageId: 0, data: {}, next: LESSON_EOL, outOfTime });
    }
    return this.describeEnd(outOfTime);
  }

  private keep(
    step: Omit<AddonModLessonStep, 'courseId' | 'cmId' | keyof AddonModLessonRetakePlace>,
    written: readonly string[] = [],
  ): Promise<void> {
    const { id, course: courseId, coursemodule: cmId, timelimit } = this.copy.lesson;
    const { begins, place } = this;
    this.begins = false;
    const whole = { ...place, begins, courseId, cmId, isTimed: !!timelimit, ...step };
    return AddonModLessonOffline.instance.keep(id, whole, written, this.siteId);
  }

  private goOn({ progress }: Pick<AddonModLessonOutcome, 'progress'>): void {
    this.retake = new AddonModLessonRetake(this.copy, progress);
  }

  /** Pages may be newer than the copy. Fails when the site, which alone knows them, can't be asked or has none such. */
  private async learnOf(...pageIds: readonly number[]): Promise<void> {
    const areKnown = (): boolean => pageIds.every((id) => id === LESSON_EOL || this.copy.find(id));
    if (!areKnown()) {
      this.copy = await readCopyOf(this.copy.lesson, this.answers, FRESH);
      this.goOn(this.retake);
      if (!areKnown()) {
        throw translatedError('core.goneonsite');
      }
    }
  }

  private async readCopy(pageId: number): Promise<AddonModLessonPageData> {
    const known = this.pages.get(pageId);
    if (known) {
      return known;
    }
    const data = await AddonModLesson.instance.getPageData(this.copy.lesson, pageId, PREFER_CACHE);
    this.pages.set(pageId, data);
    this.answers.set(pageId, data.answers);
    return data;
  }

  private getRunningScore(): string {
    const { ongoing, custom } = this.copy.lesson;
    return ongoing ? translate(custom ? 'pointssofar' : 'rightsofar', this.retake.getGrade()) : '';
  }

  private describe(page: AddonModLessonPage, outcome: AddonModLessonOutcome): AddonModLessonProcessed {
    const { newPageId, verdict, triesLeft } = outcome;
    const isQuestion = page.type === 0;
    const isEssay = page.qtype === QUESTION_TYPES.essay;
    const feedback = isQuestion ? this.getFeedback(isEssay, verdict) : '';
    return {
      newpageid: newPageId,
      inmediatejump: !isQuestion,
      nodefaultresponse: isQuestion && !feedback,
      feedback,
      correctanswer: !!verdict?.correct,
      noanswer: isQuestion && !verdict,
      isessayquestion: isEssay && !!verdict,
      maxattemptsreached: triesLeft === 0,
      reviewmode: false,
      ongoingscore: this.getRunningScore(),
      messages: triesLeft === undefined ? [] : [{ message: translate(triesLeft ? 'triesleft' : 'lasttry', triesLeft) }],
    };
  }

  private getFeedback(isEssay: boolean, verdict: AddonModLessonOutcome['verdict']): string {
    const { feedback, review } = this.copy.lesson;
    if (!verdict) {
      return translate('notanswered');
    }
    if (verdict.response || !(feedback || (review && !verdict.correct && !isEssay))) {
      return verdict.response;
    }
    return translate(isEssay ? 'essayreceived' : verdict.correct ? 'right' : 'wrong');
  }

  private describeEnd(outOfTime: boolean): AddonModLessonEolData {
    const { custom, minquestions = 0, grade: maxGrade } = this.copy.lesson;
    const grade = this.retake.getGrade();
    const { questions, earned, total, essays, essayPoints, percent } = grade;
    const entry = (value: unknown, text?: string, values?: unknown): AddonModLessonEolData[string] => ({
      value,
      message: text ? translate(text, values ?? value) : '',
    });
    const ended = {
      offline: entry(true),
      gradelesson: entry(1),
      progresscompleted: entry(this.retake.getCompletion()),
    };
    if (!questions) {
      return outOfTime
        ? { ...ended, eolstudentoutoftimenoanswers: entry(true, 'outoftimewithoutanswers') }
        : { ...ended, welldone: entry(true, 'welldone') };
    }
    const score = { score: earned, grade: total };
    const scoreWithEssays = { ...score, essayquestions: essays, tempmaxgrade: total - essayPoints };
    const points = { grade: Math.round((percent * (maxGrade ?? 0)) / 10) / 10, total: maxGrade };
    const shownPoints = { ...points, grade: formatFloat(points.grade) };
    return {
      ...ended,
      ...(!custom && {
        numberofpagesviewed: entry(questions, 'questionsanswered'),
        ...(questions < minquestions && { youshouldview: entry(minquestions, 'shouldanswer') }),
        numberofcorrectanswers: entry(earned, 'rightanswers'),
      }),
      ...(essays
        ? { displayscorewithessays: entry(scoreWithEssays, 'scorewithessays') }
        : { displayscorewithoutessays: entry(score, 'score') }),
      ...(maxGrade && { yourcurrentgradeisoutof: entry(points, 'yourgrade', shownPoints) }),
    };
  }
}

async function readCopyOf(
  lesson: AddonModLessonLesson,
  answers: ReadonlyMap<number, readonly AddonModLessonAnswer[]>,
  options: CoreReadOptions,
): Promise<AddonModLessonCopy> {
  const [pages, jumps] = await Promise.all([
    AddonModLesson.instance.getPages(lesson, options),
    AddonModLesson.instance.getPossibleJumps(lesson, options),
  ]);
  return new AddonModLessonCopy(lesson, pages, answers, jumps);
}

function translate(key: string, value?: unknown): string {
  return Translate.instance.instant(`addon.mod_lesson.${key}`, { $a: value }) as string;
}
