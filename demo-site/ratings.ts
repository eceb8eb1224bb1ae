import type { Call } from './registry.ts';
import type { Activity } from './school/courses.ts';
import { memory } from './world.ts';
import type { World } from './world.ts';

/** What can be rated in an activity: a post, an entry. */
export interface Rateable {
  readonly component: string;
  readonly area: string;
  readonly itemId: number;
}

interface Rating {
  readonly value: number;
  readonly time: number;
}

/** Words in place of points, the lowest first: the scale with id 1. */
const WORDS = ['Look again', 'Good', 'Excellent'];

/** By the item, then by who rated it. */
const ratings = memory(() => new Map<string, Map<number, Rating>>());

export function ratingsOf(world: World, { component, area, itemId }: Rateable): Map<number, Rating> {
  const key = `${component} ${area} ${itemId}`;
  const all = ratings(world);
  let own = all.get(key);
  if (!own) all.set(key, (own = new Map()));
  return own;
}

/** An activity's scale: above 0 the most points, below 0 minus the number of a scale with words. */
export function scaleOf({ settings }: Activity): number {
  return Number(settings.ratingScale ?? 0);
}

export function methodOf({ settings }: Activity): number {
  return Number(settings.assessed ?? 0);
}

/** A rating as people read it. */
export function wording(scale: number, value: number): string {
  return scale < 0 ? WORDS[value - 1] : String(value);
}

export function highest(scale: number): number {
  return scale < 0 ? WORDS.length : scale;
}

/** All ratings of an item as one: their average, number, maximum, minimum or sum. */
export function aggregate(world: World, activity: Activity, item: Rateable): string {
  const values = [...ratingsOf(world, item).values()].map(({ value }) => value);
  if (!values.length) return '';
  const sum = values.reduce((total, value) => total + value, 0);
  const method = methodOf(activity);
  if (method === 2) return String(values.length);
  if (method === 5) return String(sum);
  const value = method === 3 ? Math.max(...values) : method === 4 ? Math.min(...values) : sum / values.length;
  return scaleOf(activity) < 0 ? wording(-1, Math.round(value)) : String(Math.round(value * 100) / 100);
}

/** Those who teach rate; elsewhere everybody may, where the activity says so. Nobody rates their own. */
export function mayRate({ world, person }: Call, activity: Activity, authorId: number): boolean {
  const course = world.school.course(activity.courseId);
  return (
    methodOf(activity) > 0 &&
    authorId !== person.id &&
    (world.school.teaches(person, course) || activity.settings.studentsRate === true)
  );
}

/** The `ratinginfo` that an activity sends along with its items. */
export function ratingInfo(
  call: Call,
  activity: Activity,
  area: string,
  items: readonly { readonly id: number; readonly authorId: number }[],
) {
  const { world, person } = call;
  const component = `mod_${activity.type}`;
  const scale = scaleOf(activity);
  const teaches = world.school.teaches(person, world.school.course(activity.courseId));
  const common = {
    contextid: 20_000 + activity.id,
    component,
    ratingarea: area,
    canviewall: teaches,
    canviewany: teaches,
  };
  if (!methodOf(activity)) return { ...common, scales: [], ratings: [] };
  const words = WORDS.map((name, index) => ({ value: index + 1, name }));
  return {
    ...common,
    scales: [{ id: scale, max: highest(scale), isnumeric: scale > 0, ...(scale < 0 && { items: words }) }],
    ratings: items.map(({ id, authorId }) => {
      const item = { component, area, itemId: id };
      const given = ratingsOf(world, item);
      const canSee = teaches || authorId === person.id;
      return {
        itemid: id,
        scaleid: scale,
        userid: authorId,
        canrate: mayRate(call, activity, authorId),
        rating: given.get(person.id)?.value ?? null,
        canviewaggregate: canSee,
        ...(canSee && { aggregatestr: aggregate(world, activity, item), count: given.size }),
      };
    }),
  };
}
