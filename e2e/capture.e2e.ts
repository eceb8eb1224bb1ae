/*
 * Drives the capture screens of the gallery page in a browser with made-up devices: a picture,
 * then a video and a sound recording, then a video that is cancelled. The gallery is loaded anew
 * before each test. A test opens a screen with the button for its kind, works inside the modal,
 * and reads the result from the status element of the page.
 */
import { expect, test } from './fixtures.ts';

// A camera and a microphone that the browser makes up: a moving picture, and a beep each second.
test.use({
  permissions: ['camera', 'microphone'],
  launchOptions: {
    executablePath: process.env.CHROME_BIN,
    args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
  },
});

test.beforeEach(async ({ page, developmentClient }) => {
  await page.goto(`${developmentClient}/gallery/capture`);
});

test('a picture is taken, thrown away, taken again and kept', async ({ page }) => {
  await page.getByRole('button', { name: 'captureimage' }).click();
  const screen = page.locator('ion-modal');
  await screen.getByRole('button', { name: 'Take a picture' }).click();
  const picture = screen.getByAltText('The picture you took');
  await expect(picture).toBeVisible();
  // Being visible doesn't prove that there is a picture. decode() rejects on broken data, and only
  // after it does naturalWidth tell the real width.
  expect(
    await picture.evaluate((image: HTMLImageElement) => image.decode().then(() => image.naturalWidth)),
  ).toBeGreaterThan(100);

  await screen.getByRole('button', { name: 'Discard' }).click();
  await expect(picture).toBeHidden();
  await screen.getByRole('button', { name: 'Take a picture' }).click();
  await screen.getByRole('button', { name: 'Done' }).click();
  await expect(page.getByRole('status')).toHaveText(/^image_\d+\.jpg, image\/jpeg, \d{4,} bytes$/);
});

for (const [kind, name, file] of [
  ['video', 'Record a video', /^video_\d+\.(mp4|webm), video\/\w+, \d{4,} bytes$/],
  ['audio', 'Record sound', /^audio_\d+\.(m4a|mp4a|weba), audio\/\w+, \d{3,} bytes$/],
] as const) {
  test(`a recording can be played before it is kept: ${kind}`, async ({ page }) => {
    await page.getByRole('button', { name: kind }).click();
    const screen = page.locator('ion-modal');
    const record = screen.getByRole('button', { name });
    await record.click();
    // The timer must reach two seconds before the second click on the same button, or there would
    // be next to nothing to play.
    await expect(screen.getByRole('timer')).toHaveText('00:02');
    await record.click();

    const player = screen.locator(`${kind}[controls]`);
    // A readyState above 2 is 3 or 4: the player has data beyond the current moment, not only a
    // first frame.
    await expect
      .poll(() => player.evaluate((media: HTMLMediaElement) => media.play().then(() => media.readyState)))
      .toBeGreaterThan(2);
    await screen.getByRole('button', { name: 'Done' }).click();
    await expect(page.getByRole('status')).toHaveText(file);
  });
}

test('the camera is free again when the user cancels', async ({ page }) => {
  // The wrapper has to be in place before the recording starts, because it puts the tracks of the
  // stream on window. The bind is needed: getUserMedia throws when it is called without its
  // object.
  await page.evaluate(() => {
    const ask = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
    navigator.mediaDevices.getUserMedia = async (constraints) => {
      const stream = await ask(constraints);
      Object.assign(window, { tracks: stream.getTracks() });
      return stream;
    };
  });
  await page.getByRole('button', { name: 'video' }).click();
  const screen = page.locator('ion-modal');
  await screen.getByRole('button', { name: 'Record a video' }).click();
  await screen.getByRole('button', { name: 'Cancel' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await expect(page.getByRole('status')).toHaveText('Cancelled');
  // A video is recorded with picture and sound, so there are two tracks, and both have to end.
  await expect
    .poll(() =>
      page.evaluate(() =>
        (window as unknown as { tracks: MediaStreamTrack[] }).tracks.map((track) => track.readyState),
      ),
    )
    .toEqual(['ended', 'ended']);
});
