import { CoreSites } from '@/singletons/companions';
import type { CoreCronJobHandler } from '../cron';
import type { CoreFeatureSync } from './feature-sync';

/**
 * The periodic job of a feature whose work waits in an outbox; it has the name of the outbox. Every start runs the jobs
 * that are due, so the feature is only loaded when there is something to send.
 */
export function outboxJob(name: string, load: () => Promise<Pick<CoreFeatureSync, 'syncAll'>>): CoreCronJobHandler {
  return {
    name,
    runsWhenConnected: true,
    // A connection that comes and goes may be gone again before all is sent.
    getInterval: () => 600_000,
    execute: async (siteId, force) => {
      const { CoreOutbox } = await import('./outbox');
      const outbox = new CoreOutbox(name);
      const siteIds = siteId ? [siteId] : await CoreSites.instance.getLoggedInSitesIds();
      for (const id of siteIds) {
        // What a site refused is only sent again when the user asks for it.
        if (force ? await outbox.has(undefined, id) : (await outbox.getWaitingItems(id)).length) {
          await (await load()).syncAll(siteId, force);
          return;
        }
      }
    },
  };
}
