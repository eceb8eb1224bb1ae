import { Injectable } from '@angular/core';
import { translatedError } from '@/classes/translated-error';
import { CoreActivityOutboxSync } from '@/core/courses/services/activity-sync';
import type { CoreCourseModuleViewedData } from '@/core/courses/services/course';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import type { CoreSyncResult } from '@/services/sync/feature-sync';
import { CoreOutboxEntry, CoreUnsendableError } from '@/services/sync/outbox';
import { getReasonOfRefusal } from '@/services/sync/outbox-sync';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { isGone, isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreSites } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModLesson, AddonModLessonProvider } from './lesson';
import { AddonModLessonOffline, AddonModLessonStep, countOf } from './lesson-offline';
import type { AddonModLessonEolData } from './lesson-records';
import { getKnownPassword } from './passwords';

/** What the site has of the retakes of a lesson while they are sent. */
interface Situation {
  /** How many are finished. */
  finished: number;
  /** How many pages of the one in hand were counted. */
  counted: number;
  /** The site has nothing of what it had counted before. */
  isDeleted: boolean;
  /** When it began, by the site's clock. */
  started?: number;
  /** Why the rest of what was played here doesn't fit any more. */
  conflict?: string;
  /** Why the site didn't take a page, or the end. */
  refusal?: string;
  /** What the site said at the end of the retake. */
  end?: AddonModLessonEolData;
}

/** A retake that ended on the site only after it had been played on the device. */
export interface AddonModLessonRetakeToReview {
  retake: number;
  /** The page with which its review begins. */
  pageId: number;
  /** In ms. */
  time: number;
}

const toReviewName = (lessonId: number | string): string => `AddonModLessonToReview#${lessonId}`;

/** A site shows a finished retake again for an hour. */
const REVIEW_TIME_MS = 3_600_000;

/** Brings the retakes of the device to the site, page by page. */
@Injectable({ providedIn: 'root' })
export class AddonModLessonSyncProvider extends CoreActivityOutboxSync<AddonModLessonStep> {
  /** Something was sent that nobody asked for. Payload: `lessonId` and the result. */
  static readonly AUTO_SYNCED = 'addon_mod_lesson_auto_synced';

  private readonly situations = new Map<string, Situation>();

  constructor() {
    super(
      AddonModLessonOffline.instance.outbox,
      AddonModLessonProvider.COMPONENT,
      AddonModLessonSyncProvider.AUTO_SYNCED,
    );
  }

  /** The retake that came to its end by a synchronisation, as long as it can be reviewed. */
  async getRetakeToReview(lessonId: number, siteId?: string): Promise<AddonModLessonRetakeToReview | undefined> {
    const site = await CoreSites.instance.getSite(siteId);
    const stored = JSON.parse(
      String(await site.getLocalSiteConfig(toReviewName(lessonId), 'null')),
    ) as AddonModLessonRetakeToReview | null;
    return stored && Date.now() - stored.time < REVIEW_TIME_MS ? stored : undefined;
  }

  /** What became of a retake in the last run: for a player that is still open. */
  getOutcome(lessonId: number, siteId: string): Pick<Situation, 'conflict' | 'refusal' | 'end'> {
    return this.situations.get(`${siteId} ${lessonId}`) ?? {};
  }

  /** It was reviewed, or another retake has begun. */
  async forgetRetakeToReview(lessonId: number, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    await site.setLocalSiteConfig(toReviewName(lessonId), 'null');
  }

  protected override getEventData(item: string): object {
    return { lessonId: Number(item) };
  }

  protected override placeOf({ data }: CoreOutboxEntry<AddonModLessonStep>): CoreCourseModuleViewedData | undefined {
    return data.pageId ? undefined : data;
  }

  protected override async synchronise(item: string, siteId: string): Promise<CoreSyncResult> {
    this.situations.delete(`${siteId} ${item}`);
    const result = await super.synchronise(item, siteId);
    // Each page of a retake that can't go on says the same.
    return { ...result, warnings: [...new Set(result.warnings)] };
  }

  protected override async hasArrived(entry: CoreOutboxEntry<AddonModLessonStep>, siteId: string): Promise<boolean> {
    const { retake, known, pageId } = entry.data;
    this.situations.delete(`${siteId} ${entry.item}`);
    const situation = await this.getSituation(entry, siteId);
    const { finished, counted } = situation;
    if (!pageId) {
      return finished > retake;
    }
    const isThere = finished <= retake && counted === known + 1;
    if (isThere) {
      await this.remember(entry, situation, siteId);
    }
    return isThere;
  }

  protected override async send(
    entry: CoreOutboxEntry<AddonModLessonStep>,
    siteId: string,
  ): Promise<string | undefined> {
    const situation = await this.getSituation(entry, siteId);
    situation.conflict ??= findConflict(situation, entry.data);
    if (situation.conflict !== undefined) {
      if (entry.about.written.length) {
        throw new CoreUnsendableError(situation.conflict);
      }
      return situation.conflict;
    }
    if (situation.refusal !== undefined && !entry.data.isTimed) {
      // The retake would end without an answer that may still be taken, and perhaps for good.
      throw new CoreUnsendableError(situation.refusal);
    }
    try {
      await this.sendStep(entry, situation, siteId);
    } catch (error) {
      // What was deleted can't be answered any more: all else counts. A page that only led on is no loss.
      if (isGone(error) && entry.data.pageId && !entry.about.written.length) {
        return undefined;
      }
      if (isWebServiceError(error) && !isGone(error)) {
        situation.refusal = getReasonOfRefusal(error);
      }
      throw error;
    }
    return undefined;
  }

  private async sendStep(
    entry: CoreOutboxEntry<AddonModLessonStep>,
    situation: Situation,
    siteId: string,
  ): Promise<void> {
    const { pageId, data, begins, retake, outOfTime } = entry.data;
    const lesson = lessonOf(entry);
    if (begins) {
      await AddonModLesson.instance.launchRetake(lesson, 0, false, siteId);
      const options = { siteId, readingStrategy: ReadingStrategy.OnlyNetwork };
      situation.started = await ignoreErrors(AddonModLesson.instance.getStartTime(lesson, options));
    }
    if (pageId) {
      await AddonModLesson.instance.processPage(lesson, pageId, data, false, siteId);
      situation.counted++;
      await this.remember(entry, situation, siteId);
      return;
    }
    situation.end = await AddonModLesson.instance.finishRetake(lesson, outOfTime, false, siteId);
    situation.finished++;
    await ignoreErrors(AddonModLesson.instance.readForNextRetake(lesson, siteId));
    const reviewPage = situation.end['reviewlesson']?.pageid;
    if (reviewPage) {
      const toReview: AddonModLessonRetakeToReview = { retake, pageId: reviewPage, time: Date.now() };
      const site = await CoreSites.instance.getSite(siteId);
      await site.setLocalSiteConfig(toReviewName(lesson.id), JSON.stringify(toReview));
    }
  }

  private async remember(
    { item, data }: CoreOutboxEntry<AddonModLessonStep>,
    { finished: retake, started = data.started }: Situation,
    siteId: string,
  ): Promise<void> {
    await ignoreErrors(AddonModLessonOffline.instance.rememberStep(Number(item), { ...data, retake, started }, siteId));
  }

  private async getSituation(entry: CoreOutboxEntry<AddonModLessonStep>, siteId: string): Promise<Situation> {
    const key = `${siteId} ${entry.item}`;
    const known = this.situations.get(key);
    if (known) {
      return known;
    }
    const lesson = lessonOf(entry);
    const options = { siteId, readingStrategy: ReadingStrategy.OnlyNetwork };
    const access = await AddonModLesson.instance.getAccessInformation(lesson, options);
    const needsPassword = access.preventaccessreasons.some(({ reason }) => reason === 'passwordprotectedlesson');
    if (needsPassword && getKnownPassword(lesson.id, siteId) === undefined) {
      throw translatedError('addon.mod_lesson.opentosend');
    }
    const [progress, started] = await Promise.all([
      AddonModLesson.instance.getProgress(lesson, access.attemptscount, options),
      AddonModLesson.instance.getStartTime(lesson, options),
    ]);
    const counted = countOf(progress);
    const isDeleted = !counted && entry.data.known > 0 && started !== entry.data.started;
    const situation = { finished: access.attemptscount, counted, isDeleted, started };
    this.situations.set(key, situation);
    return situation;
  }
}

export class AddonModLessonSync extends makeSingleton(AddonModLessonSyncProvider) {}

/** Why a step can't be added to what the site has, for the user. */
function findConflict(
  { finished, counted, isDeleted }: Situation,
  { retake, known }: AddonModLessonStep,
): string | undefined {
  // Where a teacher has deleted earlier retakes, there are fewer than the device knew of.
  const isOver = finished > retake;
  const wentOn = counted > known;
  const reason = isOver ? 'retakeended' : wentOn ? 'retakewenton' : isDeleted ? 'retakedeleted' : undefined;
  return reason && (Translate.instance.instant(`addon.mod_lesson.${reason}`) as string);
}

function lessonOf({ item, data }: CoreOutboxEntry<AddonModLessonStep>): { id: number; coursemodule: number } {
  return { id: Number(item), coursemodule: data.cmId };
}
