/*
 * Runs ImageZoom against a real pane and image in the document, since its results depend on
 * measured sizes. The pane starts hidden, is shown, zoomed with keys and a double click, then
 * narrowed. Widths are awaited because the resize observer reports later.
 */
import { eventually } from '@testing/eventually';
import { ImageZoom } from './zoom';

/** A picture of 600 x 300 in a pane of 300 x 300. */
const drawing = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="600" height="300"/>')}`;

describe('A picture looked at closely', () => {
  let pane: HTMLElement;
  let image: HTMLImageElement;
  let zoom: ImageZoom;
  const hasWidth = (width: number) => eventually(() => expect(image.offsetWidth).toBe(width));

  beforeEach(async () => {
    pane = document.createElement('div');
    // Hidden, the pane has a clientWidth of 0, so the fit on load returns early and showing the
    // pane has to trigger it.
    pane.style.cssText = 'width: 300px; height: 300px; overflow: auto; display: none';
    image = new Image();
    image.style.maxWidth = 'none';
    pane.append(image);
    document.body.append(pane);
    zoom = new ImageZoom(pane, image);
    image.src = drawing;
    await image.decode();
  });
  afterEach(() => {
    zoom.destroy();
    pane.remove();
  });

  it('is seen as a whole once its page is there, grows to twice its size and shrinks again', async () => {
    pane.style.display = 'block';
    await hasWidth(300);

    for (let presses = 0; presses < 20; presses++) {
      pane.dispatchEvent(new KeyboardEvent('keydown', { key: '+' }));
    }
    // From 0.5, seven steps of 1.25 pass the limit of 2, so 600 becomes 1200; centred, (1200 -
    // 300) / 2 = 450.
    await hasWidth(1200);
    // The middle stays in the middle.
    expect(pane.scrollLeft).toBeCloseTo(450, -1);

    image.dispatchEvent(new MouseEvent('dblclick', { clientX: 10, clientY: 10 }));
    await hasWidth(300);
    // The double click made the image whole again, so it follows the pane: 200 / 600 of 600 is
    // 200.
    pane.style.width = '200px';
    await hasWidth(200);
  });
});
