import { Injectable, inject } from '@angular/core';
import { CoreSite } from '@/classes/site';
import { CoreTagAreaDelegate } from '@/core/tag/services/tag-area-delegate';
import type { CorePageParams } from '@/services/navigator';
import { CoreReadOptions, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { errorCodeOf } from '@/services/utils/utils/ws-errors';
import { CoreNavigator, CoreSites, CoreUrlUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { areTagsAvailable } from './available';

/** A tag as the records of posts, entries and pages carry it. */
export interface CoreTagItem {
  id: number;
  rawname: string;
  tagcollid?: number;
  taginstancecontextid?: number;
}

export interface CoreTagCollection {
  id: number;
  /** The default one may be without. */
  name: string | null;
}

export interface CoreTagCloudTag {
  name: string;
  /** How often it is used, from 1 to 20. */
  size: number;
  /** Its page on the site. */
  viewurl: string;
}

export interface CoreTagCloud {
  tags: CoreTagCloudTag[];
  /** More than the tags when the site gave only the first. */
  totalcount: number;
}

/** What the index of a tag is asked for. A tag has a number or a name. */
export interface CoreTagIndexQuery {
  tagId?: number;
  tagName?: string;
  collectionId?: number;
  fromContextId?: number;
  contextId?: number;
  recursive?: boolean;
}

/** What has a tag in one area of the site. */
export interface CoreTagIndexArea {
  id: number;
  /** The key of its name. */
  nameKey: string;
  component: string;
  itemType: string;
  /** One page, as the component of the area takes them; missing when the app can't show them. */
  items?: unknown[];
  canLoadMore: boolean;
  badge?: string;
}

interface AreaRecord {
  ta: number;
  component: string;
  itemtype: string;
  nextpageurl?: string | null;
  content: string;
}

/** The tags of a site, and what has them. */
@Injectable({ providedIn: 'root' })
export class CoreTagProvider {
  private readonly areas = inject(CoreTagAreaDelegate);

  /** Whether a site, by default the current one, lets the app show tags. */
  areTagsAvailable(site = CoreSites.instance.getCurrentSite()): boolean {
    return areTagsAvailable(site);
  }

  async getTagCollections(siteId?: string): Promise<CoreTagCollection[]> {
    const site = await CoreSites.instance.getSite(siteId);
    const { collections } = await site.read<{ collections: CoreTagCollection[] }>(
      'core_tag_get_tag_collections',
      {},
      { updateFrequency: CoreSite.FREQUENCY_RARELY },
    );
    return collections;
  }

  /** @param collectionId 0 for all. */
  async getTagCloud(collectionId = 0, search = '', options: CoreReadOptions = {}): Promise<CoreTagCloud> {
    const site = await CoreSites.instance.getSite(options.siteId);
    return site.read<CoreTagCloud>(
      'core_tag_get_tag_cloud',
      { tagcollid: collectionId, search },
      {
        updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
        ...getReadingStrategyPreSets(options.readingStrategy),
      },
    );
  }

  /** What has a tag: in all areas, or in the one with an id. Nothing has a tag that the site doesn't know. */
  async getTagIndexPerArea(
    query: CoreTagIndexQuery,
    areaId = 0,
    page = 0,
    options: CoreReadOptions = {},
  ): Promise<CoreTagIndexArea[]> {
    const site = await CoreSites.instance.getSite(options.siteId);
    try {
      const areas = await site.read<AreaRecord[]>(
        'core_tag_get_tagindex_per_area',
        {
          tagindex: {
            id: query.tagId ?? 0,
            tag: query.tagName ?? '',
            tc: query.collectionId ?? 0,
            ta: areaId,
            from: query.fromContextId ?? 0,
            ctx: query.contextId ?? 0,
            rec: query.recursive ?? true,
            page,
          },
        },
        {
          updateFrequency: CoreSite.FREQUENCY_OFTEN,
          ...getReadingStrategyPreSets(options.readingStrategy),
        },
      );
      return await Promise.all(
        areas.map(async ({ ta, component, itemtype, nextpageurl, content }) => ({
          id: ta,
          nameKey: `core.tag.tagarea_${itemtype}`,
          component,
          itemType: itemtype,
          items: await this.areas.parseContent(component, itemtype, content),
          canLoadMore: !!nextpageurl,
        })),
      );
    } catch (error) {
      if (errorCodeOf(error) === 'notagsfound') {
        return [];
      }
      throw error;
    }
  }

  /** Opens what has a tag. */
  openTag({ id, rawname, tagcollid, taginstancecontextid }: CoreTagItem): Promise<boolean> {
    return CoreNavigator.instance.push('CoreTagIndexPage', {
      tagId: id,
      tagName: rawname,
      collectionId: tagcollid,
      fromContextId: taginstancecontextid,
    });
  }
}

export class CoreTag extends makeSingleton(CoreTagProvider) {}

/** What the page of a tag on the site is about: /tag/index.php?tc=1&tag=crabs&from=1 */
export function readTagUrl(url: string): CorePageParams {
  const { id, tag, tc, from, ctx, rec } = CoreUrlUtils.instance.extractUrlParams(url);
  return {
    tagId: Number(id) || undefined,
    tagName: tag,
    collectionId: Number(tc) || undefined,
    fromContextId: Number(from) || undefined,
    contextId: Number(ctx) || undefined,
    recursive: rec === undefined ? undefined : rec !== '0',
  };
}
