import { Injectable } from '@angular/core';
import { CoreOutbox } from '@/services/sync/outbox';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type { AddonModLessonFormData, AddonModLessonProgress, AddonModLessonTry } from './lesson-records';

/** What the user did in a lesson that the site doesn't know of yet: a page that was sent, or the end of the retake. */
export interface AddonModLessonStep {
  courseId: number;
  cmId: number;
  retake: number;
  /** The retake itself is only on the device, from this step on. */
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
}

/** A retake as far as it is only on the device. */
export interface AddonModLessonOfflineRetake {
  retake: number;
  begins: boolean;
  started: number;
  next: number;
  finished: boolean;
  progress: AddonModLessonProgress;
}

/** What was answered without the site. Sites are the current one by default. */
@Injectable({ providedIn: 'root' })
export class AddonModLessonOfflineProvider {
  readonly outbox = new CoreOutbox<AddonModLessonStep>('AddonModLesson');

  /** The retake that waits to be sent. Without one, nothing does. */
  async getRetake(lessonId: number, siteId?: string): Promise<AddonModLessonOfflineRetake | undefined> {
    const entries = await this.outbox.list(lessonId, siteId);
    const steps = entries.flatMap(({ refusal, data }) => (refusal === undefined ? data : []));
    const [first] = steps;
    const last = steps.at(-1);
    return (
      last && {
        retake: last.retake,
        begins: first.begins,
        started: first.started,
        next: last.next,
        finished: !last.pageId,
        progress: {
          tries: steps.flatMap(({ answer }) => answer ?? []),
          viewed: steps.flatMap(({ answer, pageId }) => (answer || !pageId ? [] : pageId)),
        },
      }
    );
  }

  /** @param written HTML of what the user would have to write again. */
  async keep(
    lessonId: number,
    step: AddonModLessonStep,
    written: readonly string[],
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<void> {
    const { courseId, cmId } = step;
    await this.outbox.put({ item: lessonId, data: step, about: { courseId, cmId, written } }, siteId);
  }

  /** The site may have the last step already: only its answer was lost. */
  async markLastAsMaybeSent(lessonId: number, siteId = CoreSites.instance.getCurrentSiteId()): Promise<void> {
    const last = (await this.outbox.list(lessonId, siteId)).at(-1);
    if (last) {
      await this.outbox.markSending(last, siteId);
    }
  }
}

export class AddonModLessonOffline extends makeSingleton(AddonModLessonOfflineProvider) {}
