import { Injectable } from '@angular/core';
import { CoreActivityAnswers, CoreActivityReadOptions } from '@/core/courses/services/activity-answers';
import { CoreActivityRecords } from '@/core/courses/services/activity-records';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type {
  AddonModLessonAccess,
  AddonModLessonEolData,
  AddonModLessonFormData,
  AddonModLessonJump,
  AddonModLessonLesson,
  AddonModLessonNotice,
  AddonModLessonOverview,
  AddonModLessonPage,
  AddonModLessonPageData,
  AddonModLessonProcessed,
  AddonModLessonProgress,
  AddonModLessonTry,
  AddonModLessonUserRetake,
} from './lesson-records';
import { AddonModLessonOffline } from './lesson-offline';
import { readEolData } from './end-of-lesson';
import { getKnownPassword, rememberPassword } from './passwords';

/** The lesson as far as its functions need it. */
type LessonPlace = Pick<AddonModLessonLesson, 'id' | 'coursemodule'>;

/** Lessons, the ways of the user through them, and the reports: what the site says, and what it is told. */
@Injectable({ providedIn: 'root' })
export class AddonModLessonProvider {
  /** Of files, drafts and blocked synchronisations. */
  static readonly COMPONENT = 'mod_lesson';

  private readonly lessons = new CoreActivityRecords<AddonModLessonLesson>(
    'mod_lesson_get_lessons_by_courses',
    'lessons',
  );
  private readonly answers = new CoreActivityAnswers(AddonModLessonProvider.COMPONENT);

  // The lesson

  getLesson(courseId: number, cmId: number, options?: CoreReadOptions): Promise<AddonModLessonLesson> {
    return this.lessons.get(courseId, cmId, options);
  }

  getLessonById(courseId: number, lessonId: number, options?: CoreReadOptions): Promise<AddonModLessonLesson> {
    return this.lessons.getByInstance(courseId, lessonId, options);
  }

  /**
   * A lesson with a password, with all of its record.
   *
   * @returns Nothing as long as the password isn't known. Without a network, the copy on the device needs none: it was
   * asked for when the lesson was downloaded.
   */
  async openLesson(
    lesson: AddonModLessonLesson,
    options: CoreReadOptions = {},
  ): Promise<AddonModLessonLesson | undefined> {
    if (isOpen(lesson)) {
      return lesson;
    }
    const isKnown = getKnownPassword(lesson.id, siteIdOf(options)) !== undefined;
    if (!isKnown && CoreApp.instance.isOnline()) {
      return undefined;
    }
    const readingStrategy = isKnown ? options.readingStrategy : ReadingStrategy.OnlyCache;
    const reading = this.read<{ lesson: AddonModLessonLesson }>(
      'mod_lesson_get_lesson',
      lesson,
      {},
      { ...options, readingStrategy },
    );
    const found = await (isKnown ? reading : ignoreErrors(reading));
    return found && isOpen(found.lesson) ? { ...lesson, ...found.lesson } : undefined;
  }

  /** Tries a password. An accepted one goes with every call about the lesson, for as long as the user is signed in. */
  async tryPassword(lesson: LessonPlace, password: string, siteId?: string): Promise<boolean> {
    const site = await CoreSites.instance.getSite(siteId);
    const reply = await site.read<{ lesson: AddonModLessonLesson }>(
      'mod_lesson_get_lesson',
      { lessonid: lesson.id, password },
      { getFromCache: false, saveToCache: false, emergencyCache: false },
    );
    if (!isOpen(reply.lesson)) {
      return false;
    }
    rememberPassword(lesson.id, site.getId(), password);
    return true;
  }

  /** What keeps somebody out ends by the clock: while the site can be asked, no stored answer will do. */
  getAccessInformation(lesson: LessonPlace, options: CoreReadOptions = {}): Promise<AddonModLessonAccess> {
    const { readingStrategy = ReadingStrategy.PreferNetwork } = options;
    const method = 'mod_lesson_get_lesson_access_information';
    return this.read(method, lesson, {}, { ...options, readingStrategy }, false);
  }

  /** The user has opened the lesson. Where nothing secret goes with it, `CoreCourseViews` tells that too. */
  async tellVisit(lesson: LessonPlace): Promise<void> {
    await this.write('mod_lesson_view_lesson', lesson, {});
  }

  /** For the menu, and for play without a network: without their contents. */
  async getPages(lesson: LessonPlace, options?: CoreReadOptions): Promise<AddonModLessonPage[]> {
    const { pages } = await this.read<{ pages: { page: AddonModLessonPage }[] }>(
      'mod_lesson_get_pages',
      lesson,
      {},
      options,
    );
    return pages.map(({ page }) => page);
  }

  async getPossibleJumps(lesson: LessonPlace, options?: CoreReadOptions): Promise<AddonModLessonJump[]> {
    const method = 'mod_lesson_get_pages_possible_jumps';
    return (await this.read<{ jumps: AddonModLessonJump[] }>(method, lesson, {}, options, false)).jumps;
  }

  // Playing

  /** @param review The last retake is looked through again. */
  async launchRetake(
    lesson: LessonPlace,
    pageId = 0,
    review = false,
    siteId?: string,
  ): Promise<AddonModLessonNotice[]> {
    const args = { ...(pageId && { pageid: pageId }), ...(review && { review: 1 }) };
    const { messages } = await this.write<{ messages: AddonModLessonNotice[] }>(
      'mod_lesson_launch_attempt',
      lesson,
      args,
      siteId,
    );
    return messages;
  }

  /** When the retake in hand began, by the site's clock. */
  async getStartTime(lesson: LessonPlace, options?: CoreReadOptions): Promise<number | undefined> {
    const method = 'mod_lesson_get_user_timers';
    const { timers } = await this.read<{ timers: { starttime: number }[] }>(method, lesson, {}, options, false);
    return timers.at(-1)?.starttime;
  }

  getPageData(
    lesson: LessonPlace,
    pageId: number,
    options?: CoreReadOptions,
    review = false,
  ): Promise<AddonModLessonPageData> {
    const args = { pageid: pageId, returncontents: 1, ...(review && { review: 1 }) };
    return this.read('mod_lesson_get_page_data', lesson, args, options);
  }

  processPage(
    lesson: LessonPlace,
    pageId: number,
    data: AddonModLessonFormData,
    review = false,
    siteId?: string,
  ): Promise<AddonModLessonProcessed> {
    const pairs = Object.entries(data).map(([name, value]) => ({ name, value }));
    const args = { pageid: pageId, data: pairs, ...(review && { review: 1 }) };
    return this.write('mod_lesson_process_page', lesson, args, siteId);
  }

  async finishRetake(
    lesson: LessonPlace,
    outOfTime = false,
    review = false,
    siteId?: string,
  ): Promise<AddonModLessonEolData> {
    const args = { ...(outOfTime && { outoftime: 1 }), ...(review && { review: 1 }) };
    const { data } = await this.write<{ data: { name: string; value: string; message: string }[] }>(
      'mod_lesson_finish_attempt',
      lesson,
      args,
      siteId,
    );
    if (!review) {
      await AddonModLessonOffline.instance.forget(lesson.id, siteId);
    }
    return readEolData(data);
  }

  /** What the site has counted of a retake of the user so far. */
  async getProgress(lesson: LessonPlace, retake: number, options?: CoreReadOptions): Promise<AddonModLessonProgress> {
    const [{ attempts }, { pages }] = await Promise.all([
      this.read<{ attempts: AddonModLessonTry[] }>(
        'mod_lesson_get_questions_attempts',
        lesson,
        { attempt: retake },
        options,
        false,
      ),
      this.read<{ pages: { pageid: number }[] }>(
        'mod_lesson_get_content_pages_viewed',
        lesson,
        { lessonattempt: retake },
        options,
        false,
      ),
    ]);
    return { tries: attempts, viewed: pages.map(({ pageid }) => pageid) };
  }

  /** A retake has ended. Without a network, the next one begins with what is read here. */
  async readForNextRetake(lesson: LessonPlace, siteId?: string): Promise<void> {
    const options = { siteId, readingStrategy: ReadingStrategy.OnlyNetwork };
    const { attemptscount } = await this.getAccessInformation(lesson, options);
    await Promise.all([this.getProgress(lesson, attemptscount, options), this.getPossibleJumps(lesson, options)]);
  }

  // Reports

  /** @returns Nothing while nobody has begun. */
  async getOverview(
    lesson: LessonPlace,
    groupId: number,
    options?: CoreReadOptions,
  ): Promise<AddonModLessonOverview | undefined> {
    const method = 'mod_lesson_get_attempts_overview';
    const args = { groupid: groupId };
    return (await this.read<{ data?: AddonModLessonOverview }>(method, lesson, args, options, false)).data;
  }

  getUserRetake(
    lesson: LessonPlace,
    userId: number,
    retake: number,
    options?: CoreReadOptions,
  ): Promise<AddonModLessonUserRetake> {
    return this.read('mod_lesson_get_user_attempt', lesson, { userid: userId, lessonattempt: retake }, options, false);
  }

  /** @param withPassword Whether the function wants the password of the lesson. */
  private read<Reply>(
    method: string,
    { id, coursemodule }: LessonPlace,
    args: Record<string, unknown>,
    options: CoreReadOptions = {},
    withPassword = true,
  ): Promise<Reply> {
    const password = withPassword ? getKnownPassword(id, siteIdOf(options)) : undefined;
    return this.answers.read<Reply>(
      method,
      { lessonid: id, ...args, ...(password !== undefined && { password }) },
      { ...options, cmId: coursemodule } satisfies CoreActivityReadOptions,
      { secretArguments: ['password'] },
    );
  }

  private async write<Reply>(
    method: string,
    { id }: LessonPlace,
    args: Record<string, unknown>,
    siteId?: string,
  ): Promise<Reply> {
    const site = await CoreSites.instance.getSite(siteId);
    const password = getKnownPassword(id, site.getId());
    return site.write<Reply>(method, { lessonid: id, ...args, ...(password !== undefined && { password }) });
  }
}

export class AddonModLesson extends makeSingleton(AddonModLessonProvider) {}

/** Who doesn't know the password only gets the common part of the record. */
const isOpen = ({ retake }: AddonModLessonLesson): boolean => retake !== undefined;

const siteIdOf = ({ siteId }: CoreReadOptions): string => siteId ?? CoreSites.instance.getCurrentSiteId();
