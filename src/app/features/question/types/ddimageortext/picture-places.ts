/*
 * Turns unchecked place data into typed places and lays an empty span for each over a question's
 * picture. picturePlacesOf filters the raw data; addPlaces first measures the items by group, so
 * that a place knows the longest text and the largest picture of its group before anything lies on
 * it. Sizes and positions go to the styles as custom properties without a unit, and the returned
 * map leads from a place's number to its element.
 */
import { textOf } from '../../services/content';
import { PictureSize, measureByPicture, sizeOfPicture } from '../dragging/picture';

/** Where an item can lie, in pixels of the picture's own size. */
export interface PicturePlace {
  number: string;
  x: number;
  y: number;
  group: string;
}

/** Leaves out what isn't a place. */
export function picturePlacesOf(data: unknown): PicturePlace[] {
  return Object.entries(data && typeof data === 'object' ? data : {}).flatMap(([number, place]): PicturePlace[] => {
    const { xy, group } = (place ?? {}) as { xy?: unknown; group?: unknown };
    // A missing xy leaves x and y undefined, and text such as "a" becomes NaN; both fail the
    // finite check below. An entry "2" with xy ["10", 20] and no group gives 10, 20 in group "1".
    const [x, y] = Array.isArray(xy) ? xy.map(Number) : [];
    return /^\d+$/.test(number) && Number.isFinite(x) && Number.isFinite(y)
      ? [{ number, x, y, group: String(Number(group) || 1) }]
      : [];
  });
}

/**
 * Puts the places on the picture. Everything is measured in pixels of the picture, which shrink with it: nothing has to
 * be moved when the device is turned.
 */
export async function addPlaces(
  area: HTMLElement,
  size: PictureSize,
  places: readonly PicturePlace[],
): Promise<Map<string, HTMLElement>> {
  measureByPicture(area, size);
  const surface = area.querySelector<HTMLElement>('.droparea') ?? area;
  const sizes = new Map<string, { letters: number; width: number; height: number }>();
  for (const item of area.querySelectorAll<HTMLElement>('.draghome')) {
    const group = /group(\d+)/.exec(item.className)?.[1] ?? '1';
    const picture = item instanceof HTMLImageElement ? item : item.querySelector('img');
    const own = picture ? await sizeOfPicture(picture) : undefined;
    const largest = sizes.get(group) ?? { letters: 0, width: 0, height: 0 };
    // A picture adds no letters, and one that can't be loaded adds no size. Texts of 4 and 9
    // letters leave the group at 9.
    sizes.set(group, {
      letters: Math.max(largest.letters, picture ? 0 : textOf(item).length),
      width: Math.max(largest.width, own?.width ?? 0),
      height: Math.max(largest.height, own?.height ?? 0),
    });
    if (picture && own) {
      picture.style.setProperty('--core-question-own-width', String(own.width));
    }
  }

  return new Map(
    places.map(({ number, x, y, group }) => {
      const place = area.ownerDocument.createElement('span');
      const largest = sizes.get(group);
      place.className = `core-question-place group${group}`;
      // A place outside the picture is pulled to its edge: x = 430 on a width of 400 becomes 400.
      // A group without items gets zeros.
      const properties = {
        x: Math.min(Math.max(x, 0), size.width),
        y: Math.min(Math.max(y, 0), size.height),
        letters: largest?.letters ?? 0,
        'own-width': largest?.width ?? 0,
        'own-height': largest?.height ?? 0,
      };
      for (const [name, value] of Object.entries(properties)) {
        place.style.setProperty(`--core-question-${name}`, String(value));
      }
      surface.append(place);
      return [number, place];
    }),
  );
}
