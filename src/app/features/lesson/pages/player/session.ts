import { signal } from '@angular/core';
import { CoreSilentError } from '@/classes/errors';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { learnSiteClock, recallSiteClock, siteNow } from '@/services/site-clock';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreApp, CoreTimeUtils } from '@/singletons/companions';
import { AddonModLesson } from '../../services/lesson';
import { AddonModLessonOffline, AddonModLessonOfflineRetake } from '../../services/lesson-offline';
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
const NOTHING_DONE: AddonModLessonProgress = { tries: [], viewed: [] };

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

  /** Follows on the device what is done on the site, to take over at any page. */
  private device?: Promise<AddonModLessonOfflinePlay | undefined>;
  /** How many pages of the retake the site has counted. */
  private counted: Promise<number> = Promise.resolve(0);
  /** The answer to the last call was lost: the site may have done it. */
  private maybeSent = false;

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
    return !!this.access.lastpageseen || !!(await AddonModLessonOffline.instance.getRetake(this.lesson.id));
  }

  /** @param continueLast Goes on where the user left, instead of at the first page. */
  async begin(continueLast: boolean): Promise<AddonModLessonStart> {
    const waiting = await AddonModLessonOffline.instance.getRetake(this.lesson.id);
    if (waiting) {
      return this.goOnOffline(waiting, continueLast);
    }
    const { firstpageid, lastpageseen } = this.access;
    const pageId = (continueLast && lastpageseen) || firstpageid;
    let messages: readonly AddonModLessonNotice[] = [];
    if (this.canPlayOffline() && !CoreApp.instance.isOnline()) {
      await this.beginOffline(continueLast);
    } else {
      try {
        messages = await this.launch(continueLast ? lastpageseen : 0);
      } catch (error) {
        if (!this.canPlayOffline() || isAnswer(error)) {
          throw error;
        }
        await this.beginOffline(continueLast);
      }
    }
    return { pageId, messages };
  }

  async beginReview(): Promise<void> {
    await AddonModLesson.instance.launchRetake(this.lesson, 0, true);
    this.review = true;
  }

  readPage(pageId: number): Promise<AddonModLessonPageData> {
    return this.onSiteOrDevice(
      () => AddonModLesson.instance.getPageData(this.lesson, pageId, FRESH, this.review),
      (device) => device.readPage(pageId),
    );
  }

  async process(pageId: number, data: AddonModLessonFormData): Promise<AddonModLessonProcessed> {
    if (this.maybeSent) {
      const arrived = await this.findLostAnswer();
      if (arrived) {
        return arrived;
      }
    }
    return this.onSiteOrDevice(
      async () => {
        const processed = await AddonModLesson.instance.processPage(this.lesson, pageId, data, this.review);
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

  async finish(outOfTime: boolean): Promise<AddonModLessonEolData> {
    if (this.maybeSent && (await this.readAccess()).attemptscount > this.retake) {
      // What the site said about it is lost.
      this.maybeSent = false;
      return { gradelesson: { value: 1, message: '' } };
    }
    return this.onSiteOrDevice(
      async () => {
        const data = await AddonModLesson.instance.finishRetake(this.lesson, outOfTime, this.review);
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

  private canPlayOffline(): boolean {
    return !!this.lesson.allowofflineattempts && !this.access.canmanage;
  }

  private async launch(pageId: number): Promise<readonly AddonModLessonNotice[]> {
    const asked = CoreTimeUtils.instance.timestamp();
    const messages = await AddonModLesson.instance.launchRetake(this.lesson, pageId);
    const answered = CoreTimeUtils.instance.timestamp();
    const { timelimit } = this.lesson;
    let started = siteNow();
    if (timelimit) {
      started = (await AddonModLesson.instance.getStartTime(this.lesson, FRESH)) ?? started;
      if (!pageId) {
        await learnSiteClock(started, asked, answered);
      }
      this.endTime = started + timelimit;
    }
    const reading = AddonModLesson.instance.getProgress(this.lesson, this.retake, FRESH);
    this.counted = reading.then(
      ({ tries, viewed }) => tries.length + viewed.length,
      () => 0,
    );
    if (this.canPlayOffline()) {
      const place = { retake: this.retake, begins: false, started };
      this.device = ignoreErrors(
        Promise.all([reading, AddonModLesson.instance.getPossibleJumps(this.lesson, FRESH)]).then(([progress]) =>
          AddonModLessonOfflinePlay.load(this.lesson, place, progress),
        ),
      );
    }
    return messages;
  }

  private async beginOffline(continueLast: boolean): Promise<void> {
    const known = await this.readKnownProgress();
    const isUnderWay = known.tries.length + known.viewed.length > 0;
    const stored = isUnderWay && continueLast ? await this.readKnownStart() : undefined;
    await this.playOffline({ retake: this.retake, begins: !isUnderWay, started: stored ?? siteNow() }, known);
  }

  private async goOnOffline(waiting: AddonModLessonOfflineRetake, continueLast: boolean): Promise<AddonModLessonStart> {
    const { retake, begins, started, finished, next, progress } = waiting;
    this.retake = retake;
    const known = begins ? NOTHING_DONE : await this.readKnownProgress();
    const all = { tries: [...known.tries, ...progress.tries], viewed: [...known.viewed, ...progress.viewed] };
    await this.playOffline({ retake, begins, started }, all);
    return { pageId: continueLast || finished ? next : this.access.firstpageid, messages: [] };
  }

  private async playOffline(place: AddonModLessonRetakePlace, progress: AddonModLessonProgress): Promise<void> {
    const device = await AddonModLessonOfflinePlay.load(this.lesson, place, progress);
    this.device = Promise.resolve(device);
    this.offline.set(true);
    const { timelimit } = this.lesson;
    this.endTime = timelimit ? place.started + timelimit : undefined;
  }

  private async readKnownProgress(): Promise<AddonModLessonProgress> {
    const options = { readingStrategy: ReadingStrategy.OnlyCache };
    return (await ignoreErrors(AddonModLesson.instance.getProgress(this.lesson, this.retake, options))) ?? NOTHING_DONE;
  }

  private readKnownStart(): Promise<number | undefined> {
    return ignoreErrors(
      AddonModLesson.instance.getStartTime(this.lesson, { readingStrategy: ReadingStrategy.OnlyCache }),
    );
  }

  /** Asks the site, and the device from the moment when the site can't be reached. */
  private async onSiteOrDevice<T>(
    ask: () => Promise<T>,
    play: (device: AddonModLessonOfflinePlay, isLost: boolean) => Promise<T>,
  ): Promise<T> {
    const device = await this.device;
    if (this.offline() && device) {
      return play(device, false);
    }
    try {
      const answer = await ask();
      this.maybeSent = false;
      return answer;
    } catch (error) {
      if (isAnswer(error)) {
        throw error;
      }
      if (!device || this.review) {
        this.maybeSent = true;
        throw error;
      }
      const answer = await play(device, true);
      this.offline.set(true);
      return answer;
    }
  }

  private follow(pageId: number, data: AddonModLessonFormData, { noanswer }: AddonModLessonProcessed): void {
    if (this.review || noanswer) {
      return;
    }
    this.counted = this.counted.then((count) => count + 1);
    this.device = this.device?.then(async (device) => {
      await device?.follow(pageId, data);
      return device;
    });
  }

  /** The page goes on as if there had been no feedback: it is lost, but the answer counts only once. */
  private async findLostAnswer(): Promise<AddonModLessonProcessed | undefined> {
    const before = await this.counted;
    const { tries, viewed } = await AddonModLesson.instance.getProgress(this.lesson, this.retake, FRESH);
    this.maybeSent = false;
    if (tries.length + viewed.length <= before) {
      return undefined;
    }
    this.counted = Promise.resolve(tries.length + viewed.length);
    const { lastpageseen } = await this.readAccess();
    return {
      newpageid: lastpageseen || LESSON_EOL,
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
  }

  private readAccess(): Promise<AddonModLessonAccess> {
    return AddonModLesson.instance.getAccessInformation(this.lesson, FRESH);
  }
}

/** The site has answered, though not as one hoped, or the user knows already. */
const isAnswer = (error: unknown): boolean => isWebServiceError(error) || error instanceof CoreSilentError;
