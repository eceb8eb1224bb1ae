import type { CoreSiteRequestPreSets } from '@/classes/site';
import { CoreReadOptions, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { CoreSites } from '@/singletons/companions';

export interface CoreActivityReadOptions extends CoreReadOptions {
  /** The module to which the answer belongs: it goes when the module's data is removed from the device. */
  cmId: number;
}

/** What an activity reads beside its record, which `CoreActivityRecords` has. */
export class CoreActivityAnswers {
  /** @param component The name under which the device keeps all that belongs to the type: "mod_choice". */
  constructor(private readonly component: string) {}

  async read<Reply>(
    method: string,
    args: Record<string, unknown>,
    { cmId, readingStrategy, siteId }: CoreActivityReadOptions,
    preSets: CoreSiteRequestPreSets = {},
  ): Promise<Reply> {
    const site = await CoreSites.instance.getSite(siteId);
    return site.read<Reply>(method, args, {
      component: this.component,
      componentId: cmId,
      ...getReadingStrategyPreSets(readingStrategy),
      ...preSets,
    });
  }
}
