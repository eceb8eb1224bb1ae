import { Injectable } from '@angular/core';
import { CoreCourse } from '@/core/courses/services/course';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreOutbox, CoreOutboxAbout, CoreOutboxEntry } from '@/services/sync/outbox';
import { CoreOutboxSync } from '@/services/sync/outbox-sync';
import { CoreSites } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModH5PActivity } from './h5pactivity';
import type { AddonModH5PActivityRecord } from './records';
import { XapiStatement, readStatements } from './statements';

/** An attempt at some content, as the site wants to hear of it. */
interface AttemptReport {
  component: string;
  /** The whole, then its questions. */
  statements: XapiStatement[];
}

/** Attempts that the site doesn't know yet, by the context of the content. */
export const ATTEMPTS_OUTBOX = new CoreOutbox<AttemptReport>('AddonModH5PActivity');

/** Tells the site of attempts that were made in the app. */
@Injectable({ providedIn: 'root' })
export class AddonModH5PActivityReportsProvider extends CoreOutboxSync<AttemptReport> {
  static readonly AUTO_SYNCED = 'addon_mod_h5pactivity_auto_synced';

  constructor() {
    super(ATTEMPTS_OUTBOX, 'mod_h5pactivity', AddonModH5PActivityReportsProvider.AUTO_SYNCED);
  }

  /**
   * Keeps an attempt, and sends it when that is possible.
   *
   * @param reported What the package says. It is a program of a stranger, so fails when it can't be an attempt.
   * @param place The activity: its name stands over an attempt that the site refuses.
   */
  async report(
    contextId: number,
    component: string,
    reported: unknown,
    siteId: string,
    place?: Pick<CoreOutboxAbout, 'cmId' | 'courseId'>,
  ): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    const statements = readStatements(reported, site.getURL(), site.getUserId(), contextId);
    const change = {
      item: contextId,
      data: { component, statements },
      about: { ...place, written: [], isWhole: true },
    };
    await this.outbox.put(change, siteId);
    await this.sendNow(change, siteId);
  }

  protected override async send({ data }: CoreOutboxEntry<AttemptReport>, siteId: string): Promise<string | undefined> {
    const site = await CoreSites.instance.getSite(siteId);
    const [isRecorded] = await site.write<boolean[]>('core_xapi_statement_post', {
      component: data.component,
      requestjson: JSON.stringify(data.statements),
    });
    // The site heard of it, and left it out: it would do so again.
    return isRecorded ? undefined : Translate.instance.instant('addon.mod_h5pactivity.errorsaveattempt');
  }

  /** Attempts with the same result. */
  protected override async findSame(
    { item, data }: CoreOutboxEntry<AttemptReport>,
    { siteId = CoreSites.instance.getCurrentSiteId(), readingStrategy }: CoreReadOptions,
  ): Promise<number[]> {
    const activity = await this.find(item, siteId);
    if (!activity) {
      return [];
    }
    const userId = (await CoreSites.instance.getSite(siteId)).getUserId();
    const { attempts = [] } = await AddonModH5PActivity.instance.getUserAttempts(activity.id, {
      cmId: activity.coursemodule,
      userId,
      siteId,
      readingStrategy,
    });
    const score = data.statements[0].result?.score;
    return attempts
      .filter(({ rawscore, maxscore }) => rawscore === score?.raw && maxscore === score?.max)
      .map(({ id }) => id);
  }

  protected override async delivered({ item }: CoreOutboxEntry<AttemptReport>, siteId: string): Promise<void> {
    const activity = await this.find(item, siteId);
    if (activity) {
      await CoreCourse.instance.moduleMayBeDone(activity.course, activity.coursemodule, siteId);
    }
  }

  protected override getEventData(item: string): object {
    return { contextId: Number(item) };
  }

  private find(item: string, siteId: string): Promise<AddonModH5PActivityRecord | undefined> {
    return AddonModH5PActivity.instance.findByContext(Number(item), siteId);
  }
}

export class AddonModH5PActivityReports extends makeSingleton(AddonModH5PActivityReportsProvider) {}
