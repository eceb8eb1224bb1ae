import { SiteError } from '../errors.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { bool, int, optional, record, text } from '../schema.ts';
import { COLLECTIONS, TAGS, collectionOf } from '../school/tags.ts';
import type { TagName } from '../school/tags.ts';

/** One thing that has a tag, as its line in the list shows it. */
export interface Tagged {
  readonly id?: number;
  readonly heading: string;
  readonly url: string;
  readonly detail: string;
  /** The picture of its author. */
  readonly picture?: string;
  readonly icon?: string;
}

interface TagArea {
  readonly component: string;
  readonly itemtype: string;
  readonly find: (call: Call, tag: TagName) => readonly Tagged[];
  readonly draw: (items: readonly Tagged[]) => string;
}

const areas: TagArea[] = [];

const PAGE_SIZE = 5;

function feed(items: readonly Tagged[]): string {
  const rows = items.map(({ heading, url, detail, picture, icon }) => {
    const image = picture
      ? `<img class="userpicture" alt="" src="${picture}">`
      : `<img class="icon" alt="" src="${icon}">`;
    const body = `<div class="media-body"><div><a href="${url}">${heading}</a></div><div>${detail}</div></div>`;
    return `<li class="media"><div class="itemimage">${image}</div>${body}</li>`;
  });
  return `<ul class="tag_feed media-list">${rows.join('')}</ul>`;
}

/** Says what has a tag in one area of the site: "mod_forum", "forum_posts". */
export function defineTagArea(component: string, itemtype: string, find: TagArea['find'], draw = feed): void {
  areas.push({ component, itemtype, find, draw });
  areas.sort((a, b) => `${a.component}/${a.itemtype}`.localeCompare(`${b.component}/${b.itemtype}`));
}

define('core_tag_get_tag_collections', {}, () => ({
  collections: COLLECTIONS.map((name, index) => ({
    id: index + 1,
    name,
    isdefault: !index,
    component: null,
    sortorder: index,
    searchable: true,
  })),
  warnings: [],
}));

define(
  'core_tag_get_tag_cloud',
  { tagcollid: optional(int, 0), search: optional(text, '') },
  ({ tagcollid, search }, call) => {
    const found = TAGS.filter(
      (name) => [0, collectionOf(name)].includes(tagcollid) && name.toLowerCase().includes(search.toLowerCase()),
    );
    const tags = found
      .map((name) => ({ name, count: areas.reduce((sum, area) => sum + area.find(call, name).length, 0) }))
      .filter(({ count }) => count)
      .sort((a, b) => a.name.localeCompare(b.name));
    const most = Math.max(1, ...tags.map(({ count }) => count));
    return {
      tags: tags.map(({ name, count }) => ({
        name,
        viewurl: `${call.root}/tag/index.php?tc=${collectionOf(name)}&tag=${encodeURIComponent(name)}&from=1`,
        flag: false,
        isstandard: false,
        count,
        size: Math.ceil((count / most) * 20),
      })),
      tagscount: tags.length,
      totalcount: tags.length,
    };
  },
);

define(
  'core_tag_get_tagindex_per_area',
  {
    tagindex: record({
      id: optional(int, 0),
      tag: optional(text, ''),
      tc: optional(int, 0),
      ta: optional(int, 0),
      from: optional(int, 0),
      ctx: optional(int, 0),
      rec: optional(bool, true),
      page: optional(int, 0),
    }),
  },
  ({ tagindex: { id, tag, tc, ta, page } }, call) => {
    const name = TAGS.find((one, index) => (id ? index + 1 === id : one.toLowerCase() === tag.toLowerCase()));
    if (!name || (!id && tc && tc !== collectionOf(name)))
      throw new SiteError('notagsfound', 'No tags matching "" found');
    return areas.flatMap(({ component, itemtype, find, draw }, index) => {
      const all = find(call, name);
      if (!all.length || (ta && ta !== index + 1)) return [];
      const address = `${call.root}/tag/index.php?tag=${encodeURIComponent(name)}&tc=${tc}&ta=${index + 1}&page=`;
      return [
        {
          tagid: TAGS.indexOf(name) + 1,
          ta: index + 1,
          component,
          itemtype,
          ...(page && { prevpageurl: address + (page - 1) }),
          ...(all.length > (page + 1) * PAGE_SIZE && { nextpageurl: address + (page + 1) }),
          title: itemtype,
          content: draw(all.slice(page * PAGE_SIZE, (page + 1) * PAGE_SIZE)),
          hascontent: 1,
          anchor: `${component}_${itemtype}`,
        },
      ];
    });
  },
);
