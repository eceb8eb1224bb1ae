import { signal } from '@angular/core';
import { CoreSilentError } from '@/classes/errors';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { describeAnswer } from '../../judge/answers';
import { getReasonOfRefusal } from '@/services/sync/outbox-sync';
import { learnSiteClock, recallSiteClock, siteNow } from '@/services/site-clock';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { isGone, isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreApp, CoreTimeUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { AddonModLesson } from '../../services/lesson';
import {
  AddonModLessonKnownRetake,
  AddonModLessonOffline,
  AddonModLessonOfflineRetake,
  NOTHING_DONE,
  countOf,
} from '../../services/lesson-offline';
import {
  AddonModLessonAccess,
  AddonModLessonEolData,
  AddonModLessonFormData,
  AddonModLessonLesson,
  AddonModLessonNotice,
  AddonModLessonPageData,
  AddonModLessonProcessed,
  AddonModLessonProgress,
  LESSON_EOL,
} from '../../services/lesson-records';
import { AddonModLessonOfflinePlay, AddonModLessonRetakePlace } from '../../services/offline-play';
import { openLessonOrAsk } from '../../services/password-prompt';

const FRESH = { readingStrategy: ReadingStrategy.OnlyNetwork };
const PREFER_NETWORK = { readingStrategy: ReadingStrategy.PreferNetwork };
const FROM_DEVICE = { readingStrategy: ReadingStrategy.OnlyCache };

const WITHOUT_FEEDBACK: Omit<AddonModLessonProcessed, 'newpageid'> = {
  inmediatejump: true,
  nodefaultresponse: false,
  feedback: '',
  correctanswer: false,
  noanswer: false,
  isessayquestion: false,
  maxattemptsreached: false,
  reviewmode: false,
  ongoingscore: '',
  messages: [],
};

/** Where a retake begins or goes on. */
export interface AddonModLessonStart {
  pageId: number;
  messages: readonly AddonModLessonNotice[];
}

/**
 * A retake that is being played: where its pages come from, and where the answers go. In lessons that allow it, that is
 * the device from the moment when the site can't be reached, to the end of the retake: nothing can overtake what waits.
 */
export class AddonModLessonSession {
  readonly offline = signal(false);
  lesson!: AddonModLessonLesson;
  access!: AddonModLessonAccess;
  /** From 0 on. */
  retake = 0;
  /** When the time of the retake is over, by the site's clock. */
  endTime?: number;
  /** The last finished retake is looked through. */
  review = false;

  /** Why nothing can be added to the retake any more. */
  conflict?: Error;

  /** Follows on the device what is done on the site, to take over at any page. */
  private device?: Promise<AddonModLessonOfflinePlay | undefined>;
  /** How many pages of the retake the site has counted. Missing when it couldn't be asked. */
  private counted: Promise<number | undefined> = Promise.resolve(0);
  /** The page whose answer got no reply: the site may have it. 0: the end. */
  private lostPage?: number;

  async open(courseId: number, lessonId: number): Promise<void> {
    await recallSiteClock();
    const options = {
      readingStrategy: CoreApp.instance.isOnline() ? ReadingStrategy.PreferNetwork : ReadingStrategy.PreferCache,
    };
    const lesson = await AddonModLesson.instance.getLessonById(courseId, lessonId, options);
    this.lesson = await openLessonOrAsk(lesson, options);
    this.access = await AddonModLesson.instance.getAccessInformation(lesson, options);
    this.retake = this.access.attemptscount;
  }

  /** Whether there is a retake to go on with. */
  async isUnderWay(): Promise<boolean> {
    const { lastpageseen } = this.access;
    return (
      !!lastpageseen ||
      !!(await AddonModLessonOffline.instance.getRetake(this.lesson.id)) ||
      !!(await this.recall()).next
    );
  }

  /** @param continueLast Goes on where the user left, instead of at the first page. */
  async begin(continueLast: boolean): Promise<AddonModLessonStart> {
    const waiting = await AddonModLessonOffline.instance.getRetake(this.lesson.id);
    if (waiting) {
      return this.goOnOffline(waiting, continueLast);
    }
    if (this.canPlayOffline() && !CoreApp.instance.isOnline()) {
      return this.beginOffline(continueLast);
    }
    const { firstpageid, lastpageseen } = this.access;
    const pageId = continueLast ? lastpageseen : 0;
    try {
      return { pageId: pageId || firstpageid, messages: await this.launch(pageId) };
    } catch (error) {
      if (!this.canPlayOffline() || isAnswer(error)) {
        throw error;
      }
      return this.beginOffline(continueLast);
    }
  }

  async beginReview(): Promise<void> {
    await AddonModLesson.instance.launchRetake(this.lesson, 0, true);
    this.review = true;
    this.offline.set(false);
  }

  readPage(pageId: number): Promise<AddonModLessonPageData> {
    const read = (id: number) => AddonModLesson.instance.getPageData(this.lesson, id, FRESH, this.review);
    return this.onSiteOrDevice(
      () => read(pageId).catch(async (error) => read((await this.findAround(pageId, error)).reached)),
      (device) => device.readPage(pageId),
    );
  }

  async process(pageId: number, data: AddonModLessonFormData): Promise<AddonModLessonProcessed> {
    if (this.conflict) {
      throw this.conflict;
    }
    const wayOn = await this.findLostWay(pageId);
    if (wayOn !== undefined) {
      return { ...WITHOUT_FEEDBACK, newpageid: wayOn };
    }
    return this.onSiteOrDevice(
      async () => {
        // Otherwise nobody could tell whether a lost answer has arrived.
        this.counted = Promise.resolve((await this.counted) ?? (await this.readCount()));
        const sending = AddonModLesson.instance.processPage(this.lesson, pageId, data, this.review);
        const processed = await this.noteLoss(pageId, sending).catch((error) => this.goAround(pageId, data, error));
        this.follow(pageId, data, processed);
        return processed;
      },
      async (device, isLost) => {
        const processed = await device.process(pageId, data);
        if (isLost && !processed.noanswer) {
          await AddonModLessonOffline.instance.markLastAsMaybeSent(this.lesson.id);
        }
        return processed;
      },
    );
  }

  /** An answer came too late: whoever wrote it can still read it. */
  async keepNotTaken(pageId: number, data: AddonModLessonFormData, error: unknown): Promise<void> {
    const { page, answers } = await AddonModLesson.instance.getPageData(this.lesson, pageId, FROM_DEVICE);
    const written = describeAnswer(page!, answers, data);
    if (written.length) {
      await AddonModLessonOffline.instance.keepNotTaken(this.lesson, written, getReasonOfRefusal(error));
    }
  }

  async finish(outOfTime: boolean): Promise<AddonModLessonEolData> {
    if (this.lostPage === 0 && (await this.hasEnded())) {
      // What the site said about it is lost.
      this.lostPage = undefined;
      return { gradelesson: { value: 1, message: '' } };
    }
    return this.onSiteOrDevice(
      async () => {
        const finishing = AddonModLesson.instance.finishRetake(this.lesson, outOfTime, this.review);
        const data = await this.noteLoss(0, finishing);
        if (!this.review && this.canPlayOffline()) {
          // Without a network, the next retake begins with these.
          void ignoreErrors(AddonModLesson.instance.readForNextRetake(this.lesson));
        }
        return data;
      },
      async (device, isLost) => {
        const data = await device.finish(outOfTime);
        if (isLost) {
          await AddonModLessonOffline.instance.markLastAsMaybeSent(this.lesson.id);
        }
        return data;
      },
    );
  }

  /** The teacher has deleted the page while somebody was at it. What they wrote there can still be read. */
  private async goAround(
    pageId: number,
    data: AddonModLessonFormData,
    error: unknown,
  ): Promise<AddonModLessonProcessed> {
    const { next } = await this.findAround(pageId, error);
    await this.keepNotTaken(pageId, data, error);
    const feedback = Translate.instance.instant('addon.mod_lesson.pagedeleted') as string;
    return { ...WITHOUT_FEEDBACK, inmediatejump: false, noanswer: true, feedback, newpageid: next };
  }

  /**
   * A page that exists, in place of one that was deleted; with any other error, this fails with it.
   *
   * @returns The page after it, or the end; and the same for who only comes to it, and mustn't end the lesson by that.
   */
  private async findAround(pageId: number, error: unknown): Promise<{ next: number; reached: number }> {
    const pages = isGone(error) ? await AddonModLesson.instance.getPages(this.lesson, FRESH) : [];
    const exists = (id = 0): boolean => pages.some((page) => page.id === id);
    if (!pages.length || exists(pageId)) {
      throw error;
    }
    const deleted = await ignoreErrors(AddonModLesson.instance.getPageData(this.lesson, pageId, FROM_DEVICE));
    const after = deleted?.page?.nextpageid;
    if (after === 0) {
      return { next: LESSON_EOL, reached: pages.at(-1)!.id };
    }
    const { firstpageid, lastpageseen } = await this.readAccess();
    const next = [after, lastpageseen].find(exists) ?? firstpageid;
    return { next, reached: next };
  }

  private canPlayOffline(): boolean {
    return !!this.lesson.allowofflineattempts && !this.access.canmanage;
  }

  private async launch(pageId: number): Promise<readonly AddonModLessonNotice[]> {
    const asked = CoreTimeUtils.instance.timestamp();
    const messages = await AddonModLesson.instance.launchRetake(this.lesson, pageId);
    const answered = CoreTimeUtils.instance.timestamp();
    const { timelimit } = this.lesson;
    const starting = this.readStartTime();
    const reading = AddonModLesson.instance.getProgress(this.lesson, this.retake, FRESH);
    this.counted = ignoreErrors(reading.then(countOf));
    if (this.canPlayOffline()) {
      this.device = ignoreErrors(this.followOnDevice(starting, reading, pageId));
    }
    if (timelimit) {
      const started = await starting;
      if (!pageId) {
        await learnSiteClock(started, asked, answered);
      }
      this.endTime = started + timelimit;
    }
    return messages;
  }

  private async readStartTime(): Promise<number> {
    return (await AddonModLesson.instance.getStartTime(this.lesson, FRESH)) ?? siteNow();
  }

  private async followOnDevice(
    starting: Promise<number>,
    reading: Promise<AddonModLessonProgress>,
    pageId: number,
  ): Promise<AddonModLessonOfflinePlay> {
    const place = { retake: this.retake, begins: false, started: await starting };
    const device = await AddonModLessonOfflinePlay.load(this.lesson, place, reading, PREFER_NETWORK);
    await device.remember(pageId);
    return device;
  }

  private async beginOffline(continueLast: boolean): Promise<AddonModLessonStart> {
    const { started, next, progress } = await this.recall();
    const goesOn = continueLast && countOf(progress) > 0;
    const place = { retake: this.retake, begins: !goesOn, started: goesOn ? started : siteNow() };
    const device = await this.playOffline(place, progress);
    await device.remember(next);
    return { pageId: (continueLast && next) || this.access.firstpageid, messages: [] };
  }

  private async goOnOffline(waiting: AddonModLessonOfflineRetake, continueLast: boolean): Promise<AddonModLessonStart> {
    const { retake, started, finished, next, progress } = waiting;
    this.retake = retake;
    const { progress: known } = (await AddonModLessonOffline.instance.recall(this.lesson.id, retake)) ?? {
      progress: NOTHING_DONE,
    };
    const all = { tries: [...known.tries, ...progress.tries], viewed: [...known.viewed, ...progress.viewed] };
    const goesOn = continueLast || finished;
    await this.playOffline({ retake, begins: !goesOn, started: goesOn ? started : siteNow() }, all);
    return { pageId: goesOn ? next : this.access.firstpageid, messages: [] };
  }

  private async playOffline(
    place: AddonModLessonRetakePlace,
    progress: AddonModLessonProgress,
  ): Promise<AddonModLessonOfflinePlay> {
    const device = await AddonModLessonOfflinePlay.load(this.lesson, place, progress);
    this.device = Promise.resolve(device);
    this.offline.set(true);
    const { timelimit } = this.lesson;
    this.endTime = timelimit ? place.started + timelimit : undefined;
    return device;
  }

  /** The retake in hand as far as this device knows: by what was done here, or by what the site said last. */
  private async recall(): Promise<AddonModLessonKnownRetake> {
    const { lesson, retake, access } = this;
    const started = await ignoreErrors(AddonModLesson.instance.getStartTime(lesson, FROM_DEVICE));
    const known = await AddonModLessonOffline.instance.recallCurrent(lesson.id, access, started);
    if (!access.lastpageseen) {
      return known ?? { retake, started: siteNow(), next: 0, progress: NOTHING_DONE };
    }
    const reading = ignoreErrors(AddonModLesson.instance.getProgress(lesson, retake, FROM_DEVICE));
    const progress = (await reading) ?? NOTHING_DONE;
    const isUpToDate = known && countOf(known.progress) >= countOf(progress);
    return isUpToDate ? known : { retake, started: started ?? siteNow(), next: access.lastpageseen, progress };
  }

  /** Asks the site, and the device from the moment when the site can't be reached. */
  private async onSiteOrDevice<T>(
    ask: () => Promise<T>,
    play: (device: AddonModLessonOfflinePlay, isLost: boolean) => Promise<T>,
  ): Promise<T> {
    const playing = this.offline() && (await this.device);
    if (playing) {
      return play(playing, false);
    }
    try {
      return await ask();
    } catch (error) {
      const device = await this.device;
      if (isAnswer(error) || !device || this.review) {
        throw error;
      }
      const answer = await play(device, true);
      this.lostPage = undefined;
      this.offline.set(true);
      return answer;
    }
  }

  private async noteLoss<T>(pageId: number, sending: Promise<T>): Promise<T> {
    try {
      const answer = await sending;
      this.lostPage = undefined;
      return answer;
    } catch (error) {
      this.lostPage = isAnswer(error) ? undefined : pageId;
      throw error;
    }
  }

  private follow(pageId: number, data: AddonModLessonFormData, processed: AddonModLessonProcessed): void {
    const { noanswer, maxattemptsreached } = processed;
    if (this.review || noanswer) {
      return;
    }
    // A try too many isn't counted.
    const before = this.counted;
    this.counted = maxattemptsreached ? this.readCount().catch(() => before) : before.then((count) => count! + 1);
    // Without it the next answer stays in its form when the site can't be reached.
    this.device = ignoreErrors(this.followOn(pageId, data, processed));
  }

  private async followOn(
    pageId: number,
    data: AddonModLessonFormData,
    processed: AddonModLessonProcessed,
  ): Promise<AddonModLessonOfflinePlay | undefined> {
    const device = await this.device;
    await device?.follow(pageId, data, processed);
    return device;
  }

  private async readCount(): Promise<number> {
    return countOf(await AddonModLesson.instance.getProgress(this.lesson, this.retake, FRESH));
  }

  /** Where it goes on when the site has had the answer to this page before: what it said about it is lost. */
  private async findLostWay(pageId: number): Promise<number | undefined> {
    if (this.lostPage === undefined) {
      return undefined;
    }
    if (!this.lostPage) {
      return (await this.hasEnded()) ? LESSON_EOL : undefined;
    }
    const before = await this.counted;
    const [counted, { lastpageseen }] = await Promise.all([this.readCount(), this.readAccess()]);
    const hasArrived = this.lostPage === pageId && counted > before!;
    this.counted = Promise.resolve(counted);
    this.lostPage = undefined;
    return hasArrived ? lastpageseen || LESSON_EOL : undefined;
  }

  private async hasEnded(): Promise<boolean> {
    return (await this.readAccess()).attemptscount > this.retake;
  }

  private readAccess(): Promise<AddonModLessonAccess> {
    return AddonModLesson.instance.getAccessInformation(this.lesson, FRESH);
  }
}

/** The site has answered, though not as one hoped, or the user knows already. */
const isAnswer = (error: unknown): boolean => isWebServiceError(error) || error instanceof CoreSilentError;
