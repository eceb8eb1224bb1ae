/*
 * Draws the zones the user missed as an SVG over the picture, with a label in the middle of each.
 * The data is untyped, so shapeOf checks each entry and gives nothing for one it can't make out,
 * which then gets neither shape nor label. The viewBox has the picture's own size, so coordinates
 * need no conversion.
 */
import { pointsOf } from './markers';
import type { PictureSize } from '../dragging/picture';

/** A place that the user should have marked. */
interface Zone {
  markertext?: unknown;
  shape?: unknown;
  coords?: unknown;
}

const SVG = 'http://www.w3.org/2000/svg';

/** Shows the zones that were missed, for the review. */
export function showMissedZones(surface: HTMLElement, { width, height }: PictureSize, data: unknown): void {
  const zones = Array.isArray(data) ? (data as Zone[]) : [];
  const shapes = zones.flatMap((zone) => {
    const shape = shapeOf(zone);
    return shape ? [{ shape, label: typeof zone.markertext === 'string' ? zone.markertext : '' }] : [];
  });
  if (!shapes.length) {
    return;
  }
  const drawing = svg('svg', { viewBox: `0 0 ${width} ${height}`, class: 'core-question-zones', role: 'img' });
  for (const { shape, label } of shapes) {
    const text = svg('text', { x: shape.x, y: shape.y });
    text.textContent = label;
    drawing.append(shape.element, text);
  }
  drawing.setAttribute('aria-label', shapes.map(({ label }) => label).join(', '));
  surface.append(drawing);
}

/** The shape, and the middle for its label. */
function shapeOf({ shape, coords }: Zone): { element: Element; x: number; y: number } | undefined {
  const text = typeof coords === 'string' ? coords : '';
  const [{ x, y } = { x: NaN, y: NaN }, ...others] = pointsOf(text);
  if (!Number.isFinite(x)) {
    return undefined;
  }
  if (shape === 'circle') {
    // The radius stands alone, as in "50,60;20", so pointsOf leaves it out and it is read from the
    // text itself. A missing one is NaN, which fails the test below.
    const r = Number(text.split(';')[1]);
    return r > 0 ? { element: svg('circle', { cx: x, cy: y, r }), x, y } : undefined;
  }
  if (shape === 'rectangle' && others.length) {
    // The second pair is a size, not a corner: "10,20;100,40" has its label at 60,40.
    const { x: width, y: height } = others[0];
    return { element: svg('rect', { x, y, width, height }), x: x + width / 2, y: y + height / 2 };
  }
  if (shape === 'polygon' && others.length > 1) {
    const corners = [{ x, y }, ...others];
    // The mean of the corners: 0,0 and 30,0 and 0,30 give 10,10.
    const middle = (axis: 'x' | 'y'): number => corners.reduce((sum, corner) => sum + corner[axis], 0) / corners.length;
    const points = corners.map((corner) => `${corner.x},${corner.y}`).join(' ');
    return { element: svg('polygon', { points }), x: middle('x'), y: middle('y') };
  }
  return undefined;
}

function svg(name: string, attributes: Readonly<Record<string, string | number>>): SVGElement {
  // createElement would make an HTML element of that name, which isn't drawn as a shape.
  const element = document.createElementNS(SVG, name) as SVGElement;
  Object.entries(attributes).forEach(([key, value]) => element.setAttribute(key, String(value)));
  return element;
}
