/*
 * Drags answers to their places in three types of quiz questions and checks what the site
 * receives. The helpers measure both ends of a drag and then move the mouse or send raw touch
 * events between them. The same journey runs at the size of a phone and of a tablet, and the
 * screen is turned halfway through. At the end the last saved call is taken from the site's
 * requests and compared place by place.
 */
import type { CDPSession, Locator, Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { control, startSignedIn } from './steps.ts';

// `tap` throws in a context without touch.
test.use({ hasTouch: true });

/**
 * A point in CSS pixels from the top left corner of the viewport, as `boundingBox`, the mouse and
 * touch events all count.
 */
interface Spot {
  x: number;
  y: number;
}

/**
 * An element at x 10 with a width of 40 gives 30. `boundingBox` is null for an element that isn't
 * visible, and the test then fails here.
 */
const middle = async (element: Locator): Promise<Spot> => {
  const { x, y, width, height } = (await element.boundingBox())!;
  return { x: x + width / 2, y: y + height / 2 };
};

/** Both ends must be on the screen. */
async function ends(from: Locator, to: Locator): Promise<[Spot, Spot]> {
  // Scrolling comes before measuring, because it moves both elements and would make earlier
  // numbers stale.
  await from.evaluate((element) => element.scrollIntoView({ block: 'end' }));
  return [await middle(from), await middle(to)];
}

async function dragByMouse(page: Page, from: Locator, to: Locator): Promise<void> {
  const [start, end] = await ends(from, to);
  await page.mouse.move(start.x, start.y);
  await page.mouse.down();
  await page.mouse.move(end.x, end.y, { steps: 8 });
  await page.mouse.up();
}

/**
 * Playwright's own touch support taps but doesn't drag, so the events go through the DevTools
 * protocol, which ties this to Chromium.
 */
async function dragByFinger(finger: CDPSession, from: Locator, to: Locator): Promise<void> {
  const [start, end] = await ends(from, to);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: Spot[]) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints });
  await touch('touchStart', start);
  // Goes in eighths of the way: from x 100 to 180, step 2 is at 120 and step 8 exactly at 180. A
  // single jump wouldn't look like a drag.
  for (let step = 1; step <= 8; step++) {
    const part = step / 8;
    await touch('touchMove', { x: start.x + (end.x - start.x) * part, y: start.y + (end.y - start.y) * part });
  }
  // The protocol wants no points at the end of a touch, so the finger lifts where the last move
  // left it.
  await touch('touchEnd');
}

/** On a busy machine a tap can take so long that the browser sees a long press. */
const tapUntil = (element: Locator, hasHappened: () => Promise<void>): Promise<void> =>
  expect(async () => {
    // `toPass` runs both lines again until neither throws. The checks passed in have a limit of 2
    // seconds, so a lost tap is soon repeated instead of waiting out the usual 20.
    await element.tap();
    await hasHappened();
  }).toPass();

// The device is part of the title because Playwright refuses two tests of the same name in one
// file.
for (const [device, width, height] of [
  ['phone', 390, 844],
  ['tablet', 768, 1024],
] as const) {
  test(`items are dragged by finger, mouse and keyboard on a ${device}, also after it was turned`, async ({
    page,
    client,
    site,
  }) => {
    await page.setViewportSize({ width, height });
    await startSignedIn(page, client, site);
    await page.goto(`${client}/home/quiz/2160`);
    await page.getByRole('button', { name: 'Start attempt' }).click();
    const player = page.locator('page-addon-mod-quiz-player');
    // Waiting for the question of each page keeps the next press from landing on the page before
    // it.
    for (const next of ['addon-qtype-match', 'addon-qtype-multianswer', 'addon-qtype-ddwtos']) {
      await player.getByRole('button', { name: 'Next' }).last().click();
      await expect(player.locator(next)).toBeVisible();
    }

    const finger = await page.context().newCDPSession(page);
    const words = player.locator('addon-qtype-ddwtos');
    // Names match by part, so the colon matters: "Place 1" alone would also find a "Place 10:".
    const gap = (number: number) => words.getByRole('button', { name: `Place ${number}:` });
    await dragByFinger(finger, words.getByRole('button', { name: 'limpet', exact: true }), gap(1));
    await dragByMouse(page, words.getByRole('button', { name: 'barnacle', exact: true }), gap(2));
    await gap(3).press('ArrowDown');
    await gap(4).press('ArrowDown');

    const view = player.locator('addon-qtype-ddimageortext');
    const place = (number: number) => view.getByRole('button', { name: `Place ${number}:` });
    await dragByFinger(finger, view.getByRole('button', { name: 'sky', exact: true }), place(1));
    // Turns the screen, on the phone from 390 × 844 to 844 × 390. Later drags still hit because
    // `ends` measures anew for each.
    await page.setViewportSize({ width: height, height: width });
    await dragByMouse(page, view.getByRole('button', { name: 'far hills', exact: true }), place(2));
    const shore = view.getByRole('button', { name: 'shore', exact: true });
    // The fourth way, without dragging: one tap picks the item up, which `aria-pressed` shows, and
    // a second on the place puts it down.
    await tapUntil(shore, () => expect(shore).toHaveAttribute('aria-pressed', 'true', { timeout: 2000 }));
    await tapUntil(place(3), () => expect(place(3)).toHaveAccessibleName(/shore/, { timeout: 2000 }));
    await place(4).press('ArrowDown');

    const map = player.locator('addon-qtype-ddmarker');
    const marker = map.getByRole('button', { name: 'boats', exact: true });
    await dragByFinger(finger, marker, map.locator('.dropbackground'));
    await expect(map.getByRole('button', { name: /^boats, at/ })).toBeVisible();

    await player.getByRole('button', { name: 'Next' }).last().click();
    await expect(player.getByText('Summary of attempt')).toBeVisible();
    const calls = (await control(site)).requests.flatMap(({ functions }) => functions);
    // Answers may have been saved on the way, so the latest call counts. It is read after the
    // summary has appeared.
    const last = calls.filter(({ name }) => name === 'mod_quiz_process_attempt').at(-1)!;
    const data = Object.values((last.args as { data: Record<string, { name: string; value: string }> }).data);
    // Takes off the prefix that differs between attempts: `q7:16_p1` becomes `16_p1`.
    const sent = Object.fromEntries(data.map(({ name, value }) => [name.replace(/^q\d+:/, ''), value]));
    // Places 1 to 4 in order, by finger, mouse, and keyboard twice. Other fields of the call are
    // ignored.
    expect(sent).toMatchObject({ '16_p1': '1', '16_p2': '2', '16_p3': '3', '16_p4': '1' });
    expect(sent).toMatchObject({ '17_p1': '1', '17_p2': '2', '17_p3': '3', '17_p4': '1' });
    // One pair of whole numbers, such as `120,85`. Fractions or a second pair would fail.
    expect(sent['18_c3']).toMatch(/^\d+,\d+$/);
  });
}
