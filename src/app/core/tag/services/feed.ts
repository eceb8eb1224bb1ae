/*
 * Turns the HTML of a tag's list into plain records, which the feed component draws as rows. The
 * first line of an entry gives its link and heading, the other lines its details.
 */
import { CoreDomUtils } from '@/singletons/companions';

/** A row of a feed. */
export interface CoreTagFeedItem {
  url: string;
  /** The picture of a person. */
  avatarUrl?: string;
  iconUrl?: string;
  heading: string;
  details: string[];
}

/** Reads the list that the site draws. */
export function parseFeed(content: string): CoreTagFeedItem[] {
  const items = CoreDomUtils.instance.convertToElement(content).querySelectorAll('ul.tag_feed > li.media');
  return Array.from(items).flatMap((item) => {
    // Lines "Week 1", "Algebra" and an empty one give the heading "Week 1" and the details
    // ["Algebra"].
    const [title, ...details] = item.querySelectorAll('.media-body > div');
    const url = title?.querySelector('a')?.getAttribute('href');
    // `flatMap` drops the empty array, so an entry without a link in its first line gives no row.
    if (!url) {
      return [];
    }
    return {
      url,
      avatarUrl: item.querySelector('.itemimage img.userpicture')?.getAttribute('src') ?? undefined,
      iconUrl: item.querySelector('.itemimage img.icon')?.getAttribute('src') ?? undefined,
      heading: textOf(title),
      details: details.map(textOf).filter((text) => text),
    };
  });
}

function textOf(element: Element): string {
  return element.textContent?.trim() ?? '';
}
