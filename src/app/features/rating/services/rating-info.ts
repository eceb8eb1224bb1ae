/** What can be rated, and what it has got, as the site sends it along with the items. */
export interface CoreRatingInfo {
  /** The activity: "mod_forum". */
  component: string;
  /** What of it: "post". */
  ratingarea: string;
  /** Whether the user may see who gave what. */
  canviewall?: boolean | null;
  scales?: CoreRatingScale[];
  ratings?: CoreRatingItem[];
}

export interface CoreRatingScale {
  id: number;
  max: number;
  /** Absent on a scale of points: 0 to the highest. */
  items?: CoreRatingChoice[];
}

export interface CoreRatingChoice {
  value: number;
  name: string;
}

export interface CoreRatingItem {
  itemid: number;
  scaleid?: number;
  canrate?: boolean;
  /** The user's own. */
  rating?: number | null;
  canviewaggregate?: boolean;
  aggregatestr?: string;
  count?: number;
}

/** One rating, as the list shows it. */
export interface CoreRatingGiven {
  userid: number;
  userfullname: string;
  userpictureurl: string;
  rating: string;
  timemodified?: number;
}

/** The value that takes a rating back. */
export const UNSET_RATING = -999;

/** The keys of the labels, by the method. */
const AGGREGATE_LABELS: Readonly<Record<number, string>> = {
  1: 'core.rating.aggregateavg',
  2: 'core.rating.aggregatecount',
  3: 'core.rating.aggregatemax',
  4: 'core.rating.aggregatemin',
  5: 'core.rating.aggregatesum',
};

const COUNT = 2;

export function findRatingItem(info: CoreRatingInfo | undefined, itemId: number): CoreRatingItem | undefined {
  return info?.ratings?.find(({ itemid }) => itemid === itemId);
}

/** The choices of a scale, best first as the site has them. */
export function getRatingChoices(info: CoreRatingInfo | undefined, scaleId?: number): CoreRatingChoice[] {
  const scale = info?.scales?.find(({ id }) => id === scaleId);
  return (
    // Some sites name the lack of a rating among them.
    scale?.items?.filter(({ value }) => value !== UNSET_RATING) ??
    Array.from({ length: (scale?.max ?? -1) + 1 }, (_, index) => index)
      .reverse()
      .map((value) => ({ value, name: String(value) }))
  );
}

/** No key: nothing is summed up. */
export function getAggregateLabel(method: number): string | undefined {
  return AGGREGATE_LABELS[method];
}

/** The number of ratings would say the same twice. */
export function showsCount(method: number): boolean {
  return method !== COUNT;
}
