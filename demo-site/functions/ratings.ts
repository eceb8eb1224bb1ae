/*
 * Two web service functions read and change the ratings of one item, which component, area and
 * item id name together. Both start with the same check of activity, component and scale, then
 * work on the map from `ratingsOf`, keyed by the id of whoever rated. Reading is for those who
 * teach the course; writing passes a chain of refusals before the map changes in place. A wrong
 * place throws an error, whereas a refused rating comes back as an ordinary answer with a warning.
 */
import { aggregate, highest, mayRate, methodOf, ratingsOf, scaleOf, wording } from '../ratings.ts';
import { missingCapability, SiteError } from '../errors.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { int, oneOf, optional, word } from '../schema.ts';
import type { Activity } from '../school/courses.ts';
import { fullName } from '../school/people.ts';
import { pictureUrl } from './webservice.ts';

const place = {
  contextlevel: oneOf('module'),
  instanceid: int,
  component: word,
  ratingarea: word,
  itemid: int,
  scaleid: int,
};

/**
 * Opens the activity for the caller before comparing anything, so both functions work on an
 * activity whose type and scale fit the request.
 */
function rated({ world, person }: Call, id: number, component: string, scaleId: number): Activity {
  const activity = world.school.open(person, id);
  if (component !== `mod_${activity.type}` || scaleId !== scaleOf(activity)) {
    throw new SiteError('invalidratingarea', 'This can’t be rated so');
  }
  return activity;
}

define(
  'core_rating_get_item_ratings',
  { ...place, sort: oneOf('timemodified', 'firstname', 'rating') },
  ({ instanceid, component, ratingarea, itemid, scaleid, sort }, call) => {
    const { world, person } = call;
    const activity = rated(call, instanceid, component, scaleid);
    if (!world.school.teaches(person, world.school.course(activity.courseId))) {
      throw missingCapability('rating:viewall');
    }
    const found = [...ratingsOf(world, { component, area: ratingarea, itemId: itemid })].map(([id, rating]) => ({
      author: world.accounts.byId(id)!,
      rating,
    }));
    found.sort((a, b) => {
      if (sort === 'firstname') return a.author.firstname.localeCompare(b.author.firstname);
      return sort === 'rating' ? a.rating.value - b.rating.value : a.rating.time - b.rating.time;
    });
    // The ids follow the sorted order: the third row of item 7 is 702, whichever rating that is.
    return {
      ratings: found.map(({ author, rating }, index) => ({
        id: itemid * 100 + index,
        userid: author.id,
        userpictureurl: pictureUrl(call, author),
        userfullname: fullName(author),
        rating: wording(scaleid, rating.value),
        timemodified: rating.time,
      })),
      warnings: [],
    };
  },
);

const TAKE_BACK = -999;

define(
  'core_rating_add_rating',
  { ...place, rating: int, rateduserid: int, aggregation: optional(int, 0) },
  ({ instanceid, component, ratingarea, itemid, scaleid, rating, rateduserid, aggregation }, call) => {
    const { world, person } = call;
    const activity = rated(call, instanceid, component, scaleid);
    const refuse = (warningcode: string, message: string) => ({
      success: false,
      warnings: [{ item: 'rating', itemid, warningcode, message }],
    });
    if (!mayRate(call, activity, rateduserid)) return refuse('nopermissiontorate', 'You can’t rate this');
    if (aggregation !== methodOf(activity)) return refuse('invalidaggregate', 'This aggregation isn’t used here');
    // A negative scale id starts at 1, the others at 0.
    if (rating !== TAKE_BACK && (rating < (scaleid < 0 ? 1 : 0) || rating > highest(scaleid))) {
      return refuse('invalidnum', 'This value is not on the scale');
    }
    const item = { component, area: ratingarea, itemId: itemid };
    const given = ratingsOf(world, item);
    // One entry per person: rating again replaces the old value and leaves the count as it was.
    if (rating === TAKE_BACK) given.delete(person.id);
    else given.set(person.id, { value: rating, time: world.now() });
    return { success: true, aggregate: aggregate(world, activity, item), count: given.size, itemid, warnings: [] };
  },
);
