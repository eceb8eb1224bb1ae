/*
 * Draws and grades three kinds of questions, each an object that names the fields, writes the HTML
 * and judges a response. In `ddwtos` and `ddimageortext` a field `p1`, `p2` ... holds the number
 * of a choice, counted from 1 inside its group and not over the whole plan; the classes of the
 * drag items and `isRight` have to count alike. In `ddmarker` a field `c1`, `c2` ... holds the
 * points where one marker was dropped, and the zones are what is graded. Answers reach the page
 * and come back through hidden inputs.
 */
import { gapsOf, gradeGaps, inGroup } from './chosen.ts';
import { range, share } from './kind.ts';
import type { Kind } from './kind.ts';
import { markOf, question, tag } from './page.ts';
import type { Showing } from './page.ts';
import type { PlanOf, Zone } from './plan.ts';

// Questions whose answers are dragged to their place.

const script = (type: string, showing: Showing, data: unknown) => {
  const id = `question-${showing.usage}-${showing.slot}`;
  // Each value becomes a JavaScript literal of its own, so the call reads like
  // `amd.init("question-7-3", false, {...})`.
  const args = [id, showing.closed, data].map((value) => JSON.stringify(value)).join(', ');
  return `<script>require(['qtype_${type}/question'], function(amd) {amd.init(${args});});</script>`;
};

/**
 * The mark is only ever right or wrong here, as a boolean turns into 1 or 0. `markOf` gives an
 * empty string before grading, and `trim` takes away the space left by it.
 */
function placeInput(showing: Showing, place: number, group: number, isRight: boolean): string {
  const field = `p${place}`;
  return tag('input', {
    type: 'hidden',
    name: showing.name(field),
    id: showing.name(field).replace(':', '_'),
    class: `placeinput place${place} group${group} ${markOf(showing, Number(isRight))}`.trim(),
    value: showing.response[field] ?? '',
  });
}

/**
 * Compares objects, not texts, so `inGroup` has to hand back the plan's own items. Choice "2"
 * reads index 1 of the group; an empty choice becomes index -1, finds undefined and is wrong.
 */
function isRight<Item extends { readonly group: number }>(items: readonly Item[], right: Item, choice = ''): boolean {
  return inGroup(items, right.group)[Number(choice) - 1] === right;
}

export const ddwtos: Kind<PlanOf<'ddwtos'>> = {
  fields: (plan) => gapsOf(plan).map((_, index) => `p${index + 1}`),
  html(plan, showing) {
    // Places are numbered in the order of the text, while the number in brackets names an item.
    // "[[2]] and [[1]]" gives place 1 the group of item 2, and place 2 the group of item 1.
    let count = 0;
    const text = plan.text.replace(/\[\[(\d+)\]\]/g, (_, item) => {
      const { group } = plan.items[Number(item) - 1];
      return `<span class="place${++count} drop group${group}">&nbsp;</span>`;
    });
    const groups = [...new Set(plan.items.map(({ group }) => group))];
    const homes = groups.map((group) => {
      const items = inGroup(plan.items, group).map(
        (item, index) =>
          `<span class="draghome choice${index + 1} group${group}${item.infinite ? ' infinite' : ''}">${item.text}</span>`,
      );
      return `<div class="draggrouphomes${group}">${items.join(' ')}</div>`;
    });
    const container = `<div class="answercontainer${showing.closed ? ' readonly' : ''}">${homes.join('')}</div>`;
    // `gapsOf` gives indexes from 0, already usable on `plan.items`. Its order must be that of the
    // gaps in the text, or input and place would not match.
    const inputs = gapsOf(plan).map((item, index) =>
      placeInput(
        showing,
        index + 1,
        plan.items[item].group,
        isRight(plan.items, plan.items[item], showing.response[`p${index + 1}`]),
      ),
    );
    return question(text) + container + inputs.join('');
  },
  // An empty string counts as a gap left open.
  isComplete: (plan, response) => gapsOf(plan).every((_, index) => !!response[`p${index + 1}`]),
  grade: gradeGaps,
};

type Pictures = PlanOf<'ddimageortext'>;

const background = (showing: Showing, plan: Pictures | PlanOf<'ddmarker'>) =>
  `<div class="droparea">${tag('img', { class: 'dropbackground', src: showing.address(plan.background), alt: 'A view of the coast' })}</div>`;

export const ddimageortext: Kind<Pictures> = {
  fields: ({ places }) => places.map((_, index) => `p${index + 1}`),
  html(plan, showing) {
    const groups = [...new Set(plan.items.map(({ group }) => group))];
    const homes = groups.map((group) => {
      // A picture wins over a text, which then serves as its `alt`. The default keeps the word
      // "undefined" out of the HTML.
      const items = inGroup(plan.items, group).map(({ text = '', picture, infinite }, index) => {
        const classes = `group${group} draghome choice${index + 1}${infinite ? ' infinite' : ''}`;
        return picture
          ? tag('img', { class: classes, src: showing.address(picture), alt: text })
          : `<div class="${classes}">${text}</div>`;
      });
      return `<div class="dragitemgroup${group}">${items.join(' ')}</div>`;
    });
    // The plan counts items from 1 here, unlike the indexes that `gapsOf` returns.
    const groupOf = (item: number) => plan.items[item - 1].group;
    const inputs = plan.places.map(({ item }, index) =>
      placeInput(
        showing,
        index + 1,
        groupOf(item),
        isRight(plan.items, plan.items[item - 1], showing.response[`p${index + 1}`]),
      ),
    );
    const area = `${background(showing, plan)}<div class="draghomes">${homes.join('')}</div>${inputs.join('')}`;
    const places = Object.fromEntries(
      plan.places.map(({ x, y, item }, index) => [index + 1, { xy: [x, y], group: groupOf(item), text: '' }]),
    );
    const classes = `ddarea${showing.closed ? ' readonly' : ''}`;
    return `${question(plan.text)}<div class="${classes}">${area}</div>${script('ddimageortext', showing, places)}`;
  },
  isComplete: ({ places }, response) => places.every((_, index) => !!response[`p${index + 1}`]),
  // The average over all places: three right out of four give 0.75.
  grade: ({ places, items }, response) =>
    share(places.map(({ item }, index) => Number(isRight(items, items[item - 1], response[`p${index + 1}`])))),
};

type Markers = PlanOf<'ddmarker'>;
type Point = readonly [x: number, y: number];

/**
 * "10,10;120,290" becomes [[10, 10], [120, 290]]. Without the filter an empty value would yield
 * one bogus point instead of none. Text that is no number becomes NaN, which lies inside no shape.
 */
const points = (value: string | undefined): Point[] =>
  (value ?? '')
    .split(';')
    .filter(Boolean)
    .map((pair) => pair.split(',').map(Number) as unknown as Point);

function isInside([x, y]: Point, { shape, coords }: Zone): boolean {
  const [first, second] = coords.split(';').map((part) => part.split(',').map(Number));
  // `second` holds just the radius. With "100,100;50" the point 130,140 gives 900 + 1600 = 2500,
  // exactly 50 squared, and the edge still counts as inside.
  if (shape === 'circle') return (x - first[0]) ** 2 + (y - first[1]) ** 2 <= second[0] ** 2;
  if (shape === 'rectangle') {
    // The second pair is width and height, not a corner: "100,100;50,20" reaches to 150,120.
    return x >= first[0] && x <= first[0] + second[0] && y >= first[1] && y <= first[1] + second[1];
  }
  const corners = points(coords);
  // Counts the edges crossed on the way from the point to the right; an odd number means inside.
  // An edge counts only if its ends lie on different sides of `y`, which also rules out level
  // edges and so a division by zero. In the square "0,0;10,0;10,10;0,10" the point 5,5 crosses
  // just the edge at x = 10.
  return corners.reduce((inside, [x1, y1], index) => {
    // The remainder joins the last corner to the first.
    const [x2, y2] = corners[(index + 1) % corners.length];
    return y1 > y !== y2 > y && x < ((x2 - x1) * (y - y1)) / (y2 - y1) + x1 ? !inside : inside;
  }, false);
}

/**
 * A zone is hit as soon as one point of its marker lies inside; points dropped elsewhere cost
 * nothing.
 */
const missed = ({ zones }: Markers, response: Showing['response']) =>
  zones.filter((zone) => !points(response[`c${zone.marker}`]).some((point) => isInside(point, zone)));

export const ddmarker: Kind<Markers> = {
  fields: ({ markers }) => range(markers.length).map((index) => `c${index + 1}`),
  html(plan, showing) {
    const homes = plan.markers.map(({ text, count }, index) => {
      const classes = `marker choice${index + 1} ${count ? `dragno${count}` : 'infinite'}`;
      return `<span class="${classes}"><span class="markertext">${text}</span></span>`;
    });
    const inputs = plan.markers.map(({ count }, index) =>
      tag('input', {
        type: 'hidden',
        name: showing.name(`c${index + 1}`),
        class: `choices choice${index + 1} ${count ? `noofdrags${count}` : 'infinite'}`,
        value: showing.response[`c${index + 1}`] ?? '',
      }),
    );
    const area = `${background(showing, plan)}<div class="draghomes">${homes.join('')}</div>`;
    // Before grading the list stays empty, as these zones would give the solution away in the
    // page's source.
    const shown = showing.graded
      ? missed(plan, showing.response).map(({ marker, shape, coords }) => ({
          markertext: plan.markers[marker - 1].text,
          shape,
          coords,
        }))
      : [];
    const classes = `ddarea${showing.closed ? ' readonly' : ''}`;
    const form = `<div class="ddform">${inputs.join('')}</div>`;
    return `${question(plan.text)}<div class="${classes}">${area}</div>${form}${script('ddmarker', showing, shown)}`;
  },
  // One placed marker is enough, whereas the other two kinds want every place filled.
  isComplete: ({ markers }, response) => markers.some((_, index) => !!response[`c${index + 1}`]),
  // With four zones and one missed the result is 0.75.
  grade: (plan, response) => 1 - missed(plan, response).length / plan.zones.length,
};
