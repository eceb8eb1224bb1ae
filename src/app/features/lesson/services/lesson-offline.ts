import { Injectable } from '@angular/core';
import { CoreOutbox } from '@/services/sync/outbox';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type {
  AddonModLessonAccess,
  AddonModLessonFormData,
  AddonModLessonLesson,
  AddonModLessonProgress,
  AddonModLessonTry,
} from './lesson-records';

/** What the user did in a lesson that the site doesn't know of yet: a page that was sent, or the end of the retake. */
export interface AddonModLessonStep {
  courseId: number;
  cmId: number;
  retake: number;
  /** Before this step the retake has to begin on the site, or to begin again where its time starts anew. */
  begins: boolean;
  /** When the retake began, by the site's clock. */
  started: number;
  /** How many pages of the retake the site counted before, when everything so far has arrived. */
  known: number;
  /** 0: the end. */
  pageId: number;
  data: AddonModLessonFormData;
  /** Of a question: how it was judged. */
  answer?: AddonModLessonTry;
  /** The page with which the retake goes on. */
  next: number;
  outOfTime?: boolean;
  /** The retake runs against the clock. */
  isTimed?: boolean;
}

/** A retake as far as it is only on the device. */
export interface AddonModLessonOfflineRetake {
  retake: number;
  started: number;
  next: number;
  finished: boolean;
  progress: AddonModLessonProgress;
}

/** A retake as far as the site has it. */
export interface AddonModLessonKnownRetake {
  retake: number;
  started: number;
  /** The page with which it goes on. */
  next: number;
  progress: AddonModLessonProgress;
}

/** Nobody sends it. */
const NOT_TAKEN = new CoreOutbox<object>('AddonModLessonNotTaken');

export const NOTHING_DONE: AddonModLessonProgress = { tries: [], viewed: [] };

const toKnownName = (lessonId: number): string => `AddonModLessonKnownRetake#${lessonId}`;

export const countOf = ({ tries, viewed }: AddonModLessonProgress): number => tries.length + viewed.length;

/** What was answered without the site. Sites are the current one by default. */
@Injectable({ providedIn: 'root' })
export class AddonModLessonOfflineProvider {
  readonly outbox = new CoreOutbox<AddonModLessonStep>('AddonModLesson');

  /** The retake that waits to be sent. Without one, nothing does. */
  async getRetake(lessonId: number, siteId?: string): Promise<AddonModLessonOfflineRetake | undefined> {
    const entries = await this.outbox.list(lessonId, siteId);
    const steps = entries.flatMap(({ refusal, data }) => (refusal === undefined ? data : []));
    const last = steps.at(-1);
    return (
      last && {
        retake: last.retake,
        started: last.started,
        next: last.next,
        finished: !last.pageId,
        progress: addSteps(NOTHING_DONE, steps),
      }
    );
  }

  /**
   * What the site was last heard to have of a retake. Its own answers on that are from before the retake went on: without
   * a network, later steps would seem to come from another device.
   */
  async recall(lessonId: number, retake: number, siteId?: string): Promise<AddonModLessonKnownRetake | undefined> {
    const site = await CoreSites.instance.getSite(siteId);
    const stored = String(await site.getLocalSiteConfig(toKnownName(lessonId), 'null'));
    const known = JSON.parse(stored) as AddonModLessonKnownRetake | null;
    return known?.retake === retake ? known : undefined;
  }

  /**
   * The same for a retake to go on with. Its number comes again when a teacher deletes it, so what the site said last
   * must agree: that it is under way, or when it began.
   */
  async recallCurrent(
    lessonId: number,
    { attemptscount, lastpageseen }: AddonModLessonAccess,
    started: number | undefined,
    siteId?: string,
  ): Promise<AddonModLessonKnownRetake | undefined> {
    const known = await this.recall(lessonId, attemptscount, siteId);
    return lastpageseen || known?.started === started ? known : undefined;
  }

  async remember(lessonId: number, known: AddonModLessonKnownRetake, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    await site.setLocalSiteConfig(toKnownName(lessonId), JSON.stringify(known));
  }

  /** The retake has ended. */
  async forget(lessonId: number, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    await site.setLocalSiteConfig(toKnownName(lessonId), 'null');
  }

  /** The site has taken a step that waited. */
  async rememberStep(lessonId: number, step: AddonModLessonStep, siteId?: string): Promise<void> {
    const { retake, started, next, known: count } = step;
    const known = count ? await this.recall(lessonId, retake, siteId) : undefined;
    const progress = known?.progress ?? NOTHING_DONE;
    // It may have been noted already, before the app ended.
    if (countOf(progress) === count) {
      await this.remember(lessonId, { retake, started, next, progress: addSteps(progress, [step]) }, siteId);
    }
  }

  /** @param written HTML of what the user has answered. */
  async keep(
    lessonId: number,
    step: AddonModLessonStep,
    written: readonly string[],
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<void> {
    const { courseId, cmId, retake, pageId } = step;
    // Who finished a lesson must hear that it wasn't taken, also when there was nothing to answer.
    const about = { courseId, cmId, written, group: String(retake), isWhole: !pageId };
    await this.outbox.put({ item: lessonId, data: step, about }, siteId);
  }

  /** Keeps what can't be sent any more for the user to read, on the page of the lesson. */
  async keepNotTaken(
    { id, course, coursemodule }: AddonModLessonLesson,
    written: readonly string[],
    reason: string,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<void> {
    const key = Date.now();
    await NOT_TAKEN.put({ item: id, key, data: {}, about: { courseId: course, cmId: coursemodule, written } }, siteId);
    await NOT_TAKEN.markRefused((await NOT_TAKEN.get(id, key, siteId))!, reason, siteId);
  }

  /** The site may have the last step already: only its answer was lost. */
  async markLastAsMaybeSent(lessonId: number, siteId = CoreSites.instance.getCurrentSiteId()): Promise<void> {
    const last = (await this.outbox.list(lessonId, siteId)).at(-1);
    if (last) {
      await this.outbox.markSending(last, siteId);
    }
  }
}

function addSteps(
  { tries, viewed }: AddonModLessonProgress,
  steps: readonly AddonModLessonStep[],
): AddonModLessonProgress {
  return {
    tries: [...tries, ...steps.flatMap(({ answer }) => answer ?? [])],
    viewed: [...viewed, ...steps.flatMap(({ answer, pageId }) => (answer || !pageId ? [] : pageId))],
  };
}

export class AddonModLessonOffline extends makeSingleton(AddonModLessonOfflineProvider) {}
