import { CoreSites } from '@/singletons/companions';
import { ATTEMPTS_TABLE } from './quiz-tables';

/** One run of the periodic job. What sends the answers is only loaded when there are some. */
export async function sendWaitingAnswers(siteId?: string, force?: boolean): Promise<void> {
  for (const id of siteId ? [siteId] : await CoreSites.instance.getLoggedInSitesIds()) {
    const db = await CoreSites.instance.getSiteDb(id);
    if (await db.countRecords(ATTEMPTS_TABLE)) {
      const { AddonModQuizSync } = await import('./quiz-sync');
      await AddonModQuizSync.instance.syncAll(siteId, force);
      return;
    }
  }
}
