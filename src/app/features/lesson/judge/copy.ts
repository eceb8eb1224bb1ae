import type {
  AddonModLessonAnswer,
  AddonModLessonJump,
  AddonModLessonLesson,
  AddonModLessonPage,
} from '../services/lesson-records';
import { LESSON_EOL } from '../services/lesson-records';

const END_OF_BRANCH = 21;
const CLUSTER = 30;
const END_OF_CLUSTER = 31;

/** Learners pass through such a page without seeing it. Its `display` doesn't tell: sites say that of questions, too. */
export const onlyLeadsOn = ({ qtype }: Pick<AddonModLessonPage, 'qtype'>): boolean =>
  [END_OF_BRANCH, CLUSTER, END_OF_CLUSTER].includes(qtype);

interface AddonModLessonCluster {
  /** Some of them are drawn. */
  questions: readonly number[];
  /** The page that ends it. */
  end: number;
}

/** All that the device knows of a lesson, to play it without its site. */
export class AddonModLessonCopy {
  /** In the order of the lesson. */
  readonly pages: readonly AddonModLessonPage[];
  private readonly places: ReadonlyMap<number, number>;
  private readonly clusters: ReadonlyMap<number, AddonModLessonCluster>;
  /** Codes of jumps that mean the same everywhere. The others, which only clusters have, draw a question. */
  private readonly ordinaryJumps: ReadonlySet<number>;

  constructor(
    readonly lesson: AddonModLessonLesson,
    pages: readonly AddonModLessonPage[],
    private readonly answers: ReadonlyMap<number, readonly AddonModLessonAnswer[]>,
    private readonly jumps: readonly AddonModLessonJump[],
  ) {
    this.pages = inOrder(pages);
    this.places = new Map(this.pages.map(({ id }, place) => [id, place]));
    this.clusters = findClusters(this.pages);
    this.ordinaryJumps = new Set(jumps.flatMap(({ pageid, jumpto }) => (this.clusterOf(pageid) ? [] : jumpto)));
  }

  find(pageId: number): AddonModLessonPage | undefined {
    return this.pages[this.places.get(pageId) ?? -1];
  }

  answersOf(pageId: number): readonly AddonModLessonAnswer[] {
    return this.answers.get(pageId) ?? [];
  }

  isEarlier(pageId: number, than: number): boolean {
    return (this.places.get(pageId) ?? Infinity) < (this.places.get(than) ?? 0);
  }

  jumpsOf(pageId: number): readonly AddonModLessonJump[] {
    return this.jumps.filter(({ pageid }) => pageid === pageId);
  }

  /** Where a jump of a page leads, as far as that is the same for everybody. */
  jump(pageId: number, answerId: number | undefined, jumpTo: number): number {
    if (jumpTo === 0) {
      return pageId;
    }
    if (jumpTo > 0 || jumpTo === LESSON_EOL) {
      return jumpTo;
    }
    const known = this.jumpsOf(pageId).filter(({ jumpto }) => jumpto === jumpTo);
    const { calculatedjump } = known.find(({ answerid }) => answerid === answerId) ?? known[0] ?? {};
    return calculatedjump ?? this.after(pageId);
  }

  after(pageId: number): number {
    return this.find(pageId)?.nextpageid || LESSON_EOL;
  }

  /** Whether a jump leads to any question of its cluster that is still open. */
  isDraw(pageId: number, jumpTo: number): boolean {
    return jumpTo < 0 && jumpTo !== LESSON_EOL && !!this.clusterOf(pageId) && !this.ordinaryJumps.has(jumpTo);
  }

  /** The cluster around a page. */
  clusterOf(pageId: number): AddonModLessonCluster | undefined {
    return this.clusters.get(pageId);
  }
}

/** By their pages, but for the one that ends each. */
function findClusters(pages: readonly AddonModLessonPage[]): Map<number, AddonModLessonCluster> {
  const clusters = new Map<number, AddonModLessonCluster>();
  let inside: AddonModLessonPage[] | undefined;
  for (const page of pages) {
    if (page.qtype === CLUSTER) {
      inside = [];
    } else if (page.qtype === END_OF_CLUSTER) {
      const questions = (inside ?? []).flatMap(({ id, type }) => (type === 0 ? id : []));
      inside?.forEach(({ id }) => clusters.set(id, { questions, end: page.id }));
      inside = undefined;
    }
    inside?.push(page);
  }
  return clusters;
}

/** Each page names the one after it. */
function inOrder(pages: readonly AddonModLessonPage[]): AddonModLessonPage[] {
  const left = new Map(pages.map((page) => [page.id, page]));
  const followers = new Set(pages.map(({ nextpageid }) => nextpageid));
  const ordered: AddonModLessonPage[] = [];
  for (let page = pages.find(({ id }) => !followers.has(id)); page; page = left.get(page.nextpageid)) {
    ordered.push(page);
    left.delete(page.id);
  }
  return [...ordered, ...left.values()];
}
