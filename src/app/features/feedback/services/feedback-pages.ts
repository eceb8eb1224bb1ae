import { isAnsweredWith } from './feedback-items';
import type { AddonModFeedbackItem } from './feedback-records';

/** By the ids of their items; several choices as "1|3". */
export type AddonModFeedbackAnswers = ReadonlyMap<number, string>;

/** A page of the form, with what comes around it. */
export interface AddonModFeedbackPage {
  items: AddonModFeedbackItem[];
  hasprevpage: boolean;
  hasnextpage: boolean;
}

/** The numbers of the pages that are asked after these answers. Sites count empty ones too, but don't show them. */
export function pagesToAsk(items: readonly AddonModFeedbackItem[], answers: AddonModFeedbackAnswers): number[] {
  const pages = splitIntoPages(items);
  return [...pages.keys()].filter((page) => pages[page].some((item) => isAsked(items, item, answers)));
}

/** What a site would show as this page. */
export function getPage(
  items: readonly AddonModFeedbackItem[],
  answers: AddonModFeedbackAnswers,
  page: number,
): AddonModFeedbackPage {
  const pages = pagesToAsk(items, answers);
  return {
    items: (splitIntoPages(items)[page] ?? []).filter((item) => isAsked(items, item, answers)),
    hasprevpage: pages.some((one) => one < page),
    hasnextpage: pages.some((one) => one > page),
  };
}

function splitIntoPages(items: readonly AddonModFeedbackItem[]): AddonModFeedbackItem[][] {
  const pages: AddonModFeedbackItem[][] = [[]];
  for (const item of items) {
    if (item.typ === 'pagebreak') {
      pages.push([]);
    } else {
      pages.at(-1)!.push(item);
    }
  }
  return pages;
}

function isAsked(
  items: readonly AddonModFeedbackItem[],
  { dependitem, dependvalue }: AddonModFeedbackItem,
  answers: AddonModFeedbackAnswers,
): boolean {
  const first = dependitem > 0 && items.find(({ id }) => id === dependitem);
  return !first || isAnsweredWith(first, answers.get(first.id) ?? '', dependvalue);
}
