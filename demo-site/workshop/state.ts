/*
 * Keeps the works and reviews of the workshop activities for each world, and computes grades from
 * them. The store is filled from the activities' settings when a world first asks for it, and the
 * other functions then read and change those same arrays and objects. Reading the reviews isn't
 * passive: it can hand out new ones. The grades build on each other, from one review to a work,
 * from there to how well a review fits, and then to the mean of a reviewer.
 */
import { areaOf } from '../activities.ts';
import type { WorkshopSettings } from '../school/activities/workshop.ts';
import type { Activity } from '../school/courses.ts';
import { memory } from '../world.ts';
import type { World } from '../world.ts';
import { gradeOfAnswers } from './forms.ts';
import type { Answers } from './forms.ts';

export interface Pair {
  readonly name: string;
  readonly value: string;
}

/** What somebody has handed in. */
export interface Work {
  readonly id: number;
  readonly workshop: Activity;
  readonly author: number;
  /** Plain text. */
  title: string;
  text: string;
  changed: number;
  published: boolean;
  /** In percent; null: the computed grade counts. */
  over: number | null;
  overBy: number;
  feedback: string;
}

/** One work that somebody judges. */
export interface Review {
  readonly id: number;
  readonly work: Work;
  readonly by: number;
  weight: number;
  answers?: Answers;
  feedback: string;
  over: number | null;
  overBy: number;
  feedbackToReviewer: string;
}

export const settingsOf = (workshop: Activity) => workshop.settings as unknown as WorkshopSettings;
/**
 * The numbers must rise with the phases, since the grade of a work compares them with `<`.
 */
export const PHASES = { setup: 10, submission: 20, assessment: 30, grading: 40, closed: 50 };
/** The most points for a work, and for judging. */
export const POINTS = { work: 80, judging: 20 };

const TEACHER = 4;

const state = memory((world) => {
  // Works and reviews draw from one counter, so they never share an id; the first one is 7001.
  const made = { works: [] as Work[], reviews: [] as Review[], lastId: 7000 };
  for (const workshop of world.school.allOf('workshop')) {
    const { works = [], reviews = [] } = settingsOf(workshop);
    for (const { by, ago, title, text = '', files = [], published = false, over = null, feedback = '' } of works) {
      // `ago` counts hours: 2 means 7200 seconds before the world was made.
      const changed = world.birth - ago * 3600;
      const overBy = over === null && !feedback ? 0 : TEACHER;
      const work = { id: ++made.lastId, workshop, author: by, title, text, changed, published, over, overBy, feedback };
      made.works.push(work);
      for (const file of files) world.files.add(attachmentsOf(work), file, changed);
    }
    for (const { by, of, weight = 1, answers, feedback = '', files = [], over = null, feedbackToReviewer } of reviews) {
      // Reviews are made after the works because each is tied to its work here; `of` must name an
      // author who has a work in the same workshop.
      const work = made.works.find((one) => one.workshop === workshop && one.author === of)!;
      const overBy = over === null && !feedbackToReviewer ? 0 : TEACHER;
      const own = { id: ++made.lastId, work, by, weight, answers, feedback, over, overBy };
      const review = { ...own, feedbackToReviewer: feedbackToReviewer ?? '' };
      made.reviews.push(review);
      for (const file of files) world.files.add(feedbackFilesOf(review), file, work.changed);
    }
  }
  return made;
});

export const attachmentsOf = ({ workshop, id }: Work) => areaOf(workshop, 'submission_attachment', id);
export const feedbackFilesOf = ({ work, id }: Review) => areaOf(work.workshop, 'overallfeedback_attachment', id);

export const worksIn = (world: World, workshop: Activity) =>
  state(world).works.filter((work) => work.workshop === workshop);

/** As soon as people judge, each author gets the work of the next one, unless a teacher has shared them out. */
export function reviewsIn(world: World, workshop: Activity): Review[] {
  const { reviews } = state(world);
  const works = worksIn(world, workshop);
  // With a single work the next author would be its own author, who would then judge it.
  if (settingsOf(workshop).phase === PHASES.assessment && works.length > 1) {
    works.forEach((work, index) => {
      // Works that have a review are left alone, so calling this again hands out nothing twice.
      if (reviews.some((one) => one.work === work)) return;
      // For works by A, B and C in this order, B judges A's, C judges B's and, through the
      // remainder, A judges C's.
      const by = works[(index + 1) % works.length].author;
      const empty = { weight: 1, feedback: '', over: null, overBy: 0, feedbackToReviewer: '' };
      reviews.push({ id: ++state(world).lastId, work, by, ...empty });
    });
  }
  return reviews.filter((review) => review.work.workshop === workshop);
}

export const findWork = (world: World, id: number) => state(world).works.find((work) => work.id === id);

export function findReview(world: World, id: number): Review | undefined {
  return state(world).reviews.find((review) => review.id === id);
}

export function addWork(world: World, own: Pick<Work, 'workshop' | 'author' | 'title' | 'text'>): Work {
  const rest = { published: false, over: null, overBy: 0, feedback: '' };
  const work = { id: ++state(world).lastId, ...own, changed: world.now(), ...rest };
  state(world).works.push(work);
  return work;
}

export function removeWork(world: World, work: Work): void {
  const { works, reviews } = state(world);
  // The work must be in the store: for an index of -1, `splice` would take out the last one.
  works.splice(works.indexOf(work), 1);
  // The loop walks over a filtered copy, because removing from the list it walks over would skip
  // entries.
  for (const review of reviews.filter((one) => one.work === work)) reviews.splice(reviews.indexOf(review), 1);
}

// Grades, all in percent

export function gradeOfReview({ work, answers }: Review): number | null {
  return answers ? gradeOfAnswers(settingsOf(work.workshop), work.workshop.instance, answers) : null;
}

/** What a work is worth: counted when everybody has judged. */
export function gradeOfWork(world: World, work: Work): number | null {
  if (settingsOf(work.workshop).phase < PHASES.grading) return null;
  const given = reviewsIn(world, work.workshop).filter((one) => one.work === work && one.answers && one.weight);
  const weight = given.reduce((sum, one) => sum + one.weight, 0);
  // A grade of 80 with weight 1 and one of 50 with weight 2 give (80 + 100) / 3 = 60. Without a
  // review that counts the result is null, not a division by 0.
  return weight ? given.reduce((sum, one) => sum + gradeOfReview(one)! * one.weight, 0) / weight : null;
}

/** How close somebody came to what all found together. */
export function gradeOfJudging(world: World, review: Review): number | null {
  const [all, own] = [gradeOfWork(world, review.work), gradeOfReview(review)];
  // A work at 60 and a review that gave it 80 make 100 - 20 = 80; too high and too low cost the
  // same.
  return all === null || own === null ? null : 100 - Math.abs(all - own);
}

/** For all that somebody has judged. */
export function gradeOfReviewer(world: World, workshop: Activity, personId: number): number | null {
  // An `over` replaces the computed grade. Reviews with neither vanish through the empty array
  // instead of counting as 0.
  const grades = reviewsIn(world, workshop)
    .filter(({ by }) => by === personId)
    .flatMap((one) => one.over ?? gradeOfJudging(world, one) ?? []);
  return grades.length ? grades.reduce((sum, one) => sum + one, 0) / grades.length : null;
}
