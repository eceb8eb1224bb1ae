import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { formatFloat } from '@/services/utils/utils/values';
import { CoreSites } from '@/singletons/companions';
import { escapeHTML } from '@/singletons/escape';
import { Translate } from '@/singletons/platform';
import { QUESTION_TYPES } from '../judge/answers';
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
    private readonly copy: AddonModLessonCopy,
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
   * @param progress What was done in the retake so far.
   */
  static async load(
    lesson: AddonModLessonLesson,
    place: AddonModLessonRetakePlace,
    progress: AddonModLessonProgress,
  ): Promise<AddonModLessonOfflinePlay> {
    const [pages, jumps] = await Promise.all([
      AddonModLesson.instance.getPages(lesson, PREFER_CACHE),
      AddonModLesson.instance.getPossibleJumps(lesson, PREFER_CACHE),
    ]);
    const answers = new Map<number, readonly AddonModLessonAnswer[]>();
    const copy = new AddonModLessonCopy(lesson, pages, answers, jumps);
    const retake = new AddonModLessonRetake(copy, progress);
    const play = new AddonModLessonOfflinePlay(copy, answers, retake, place, CoreSites.instance.getCurrentSiteId());
    await Promise.all([...new Set(progress.tries.map(({ pageid }) => pageid))].map((id) => play.readCopy(id)));
    return play;
  }

  async readPage(pageId: number): Promise<AddonModLessonPageData> {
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

  /**
   * The site has taken this page: it counts here too, in case the site can't be reached for the next one.
   *
   * @param next Where it leads.
   */
  async follow(pageId: number, data: AddonModLessonFormData, next: number): Promise<void> {
    await this.readCopy(pageId);
    const page = this.copy.find(pageId);
    if (page) {
      this.goOn(this.retake.send(page, data));
      await this.remember(next);
    }
  }

  /** All so far is on the site. The app may end here, and go on where there is no network. */
  async remember(next: number): Promise<void> {
    const { retake, started } = this.place;
    const known = { retake, started, next, progress: this.retake.progress };
    await AddonModLessonOffline.instance.remember(this.copy.lesson.id, known, this.siteId);
  }

  async process(pageId: number, data: AddonModLessonFormData): Promise<AddonModLessonProcessed> {
    await this.readCopy(pageId);
    const page = this.copy.find(pageId)!;
    const known = countOf(this.retake.progress);
    const outcome = this.retake.send(page, data);
    // What was done before must be on the device first.
    await this.keeping;
    if (countOf(outcome.progress) > known) {
      const answer = page.type === 0 ? outcome.progress.tries.at(-1) : undefined;
      this.keeping = this.keep({ known, pageId, data, answer, next: outcome.newPageId }, wordsOf(page, data));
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
    const { id, course: courseId, coursemodule: cmId } = this.copy.lesson;
    const { begins, place } = this;
    this.begins = false;
    return AddonModLessonOffline.instance.keep(id, { ...place, begins, courseId, cmId, ...step }, written, this.siteId);
  }

  private goOn({ progress }: AddonModLessonOutcome): void {
    this.retake = new AddonModLessonRetake(this.copy, progress);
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

/** Choices are quickly made again, words aren't. */
function wordsOf({ qtype }: AddonModLessonPage, data: AddonModLessonFormData): string[] {
  if (qtype === QUESTION_TYPES.essay) {
    return [data['answer[text]']];
  }
  return qtype === QUESTION_TYPES.shortAnswer ? [escapeHTML(data['answer'])] : [];
}

function translate(key: string, value?: unknown): string {
  return Translate.instance.instant(`addon.mod_lesson.${key}`, { $a: value }) as string;
}
