/*
 * Drives the capture page through `captureMedia` as a user would, by pressing its buttons in a
 * browser. The first group replaces the recorder of the device with one that only notes its calls,
 * and looks at the files left in the temporary folder. The second group lets the browser record
 * from a stream made by the test. Where a test cancels, the promise has to reject with
 * `CoreCanceledError`.
 */
import { page } from 'vitest/browser';
import { CoreCanceledError } from '@/classes/errors';
import { DeviceMedia } from '@/device/media';
import { closeTopOverlay } from '@/guards/overlay';
import { CoreFile } from '@/singletons/companions';
import { File } from '@/singletons/platform';
import { setUpClient } from '@testing/client';
import { nativeApp } from '@testing/device';
import { answerAlert } from '@testing/dialogs';
import { eventually } from '@testing/eventually';
import { captureMedia } from '../capture';
import { FileMock } from '../file';

const press = (name: string): Promise<void> => page.getByRole('button', { name, exact: true }).click();

// The extension is the one that the page picks for each system, so every test here runs once with
// "aac" and once with "wav".
describe.each([
  ['android', 'aac'],
  ['ios', 'wav'],
] as const)('sound recorded by the device itself on %s', (system, extension) => {
  let calls: string[];
  const media: DeviceMedia = {
    create: (file) => {
      // Notes only the extension, since the rest of the name holds a timestamp that differs in
      // each run.
      calls.push(file.split('.').at(-1)!);
      return {
        startRecord: () => calls.push('start'),
        stopRecord: () => calls.push('stop'),
        release: () => calls.push('release'),
      };
    },
  };
  setUpClient(nativeApp(system), { provide: DeviceMedia, useValue: media });

  beforeEach(async () => {
    calls = [];
    CoreFile.instance.setHTMLBasePath(await (File.instance as FileMock).load());
    await CoreFile.instance.clearTmpFolder();
  });

  it('goes into a file of its own, whatever was asked for', async () => {
    const captured = captureMedia({ type: 'audio', extension: 'mp3', returnDataUrl: true });
    await press('Record sound');
    // The same button starts and stops: the first press leads to "start" in `calls`, this one to
    // "stop".
    await press('Record sound');
    await press('Done');
    expect((await captured).name).toMatch(new RegExp(`^audio_\\d+\\.${extension}$`));
    // "release" comes only when the page is destroyed, which may be after the promise has
    // resolved.
    await eventually(() => expect(calls).toEqual([extension, 'start', 'stop', 'release']));
  });

  it('leaves no file behind when the user cancels', async () => {
    const outcome = captureMedia({ type: 'audio' }).catch((error: unknown) => error);
    await expect.element(page.getByRole('button', { name: 'Record sound' })).toBeVisible();
    // The file exists before anything is recorded, because the recorder is created with its
    // address.
    expect(await CoreFile.instance.getDirectoryContents('tmp/media')).toHaveLength(1);
    await press('Cancel');
    expect(await outcome).toBeInstanceOf(CoreCanceledError);
    await eventually(async () => expect(await CoreFile.instance.getDirectoryContents('tmp/media')).toEqual([]));
  });

  it('goes on with Back and stays with Cancel until the user gives it up', async () => {
    const outcome = captureMedia({ type: 'audio' }).catch((error: unknown) => error);
    const stay = async (): Promise<void> => {
      await answerAlert('Cancel');
      await eventually(() => expect(document.querySelector('ion-alert')).toBe(null));
    };
    await press('Record sound');
    // The second time comes before there is a question to see.
    closeTopOverlay();
    closeTopOverlay();
    // One answer has to be enough for both attempts to leave: no alert may remain afterwards, and
    // the missing "stop" below shows that the recording still runs.
    await stay();
    expect(calls).toEqual([extension, 'start']);

    // This press ends the recording. What was captured is still unsaved, so Cancel has to ask as
    // well.
    await press('Record sound');
    await press('Cancel');
    await stay();
    await expect.element(page.getByRole('button', { name: 'Done' })).toBeVisible();
    closeTopOverlay();
    await answerAlert('OK');
    expect(await outcome).toBeInstanceOf(CoreCanceledError);
    await eventually(async () => expect(await CoreFile.instance.getDirectoryContents('tmp/media')).toEqual([]));
  });
});

describe('sound recorded by the browser', () => {
  setUpClient();
  afterEach(() => void vi.restoreAllMocks());

  it('does not seem to be recorded when the microphone has gone', async () => {
    // A real audio stream that needs neither a microphone nor a permission.
    const { stream } = new AudioContext().createMediaStreamDestination();
    vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValue(stream);
    const outcome = captureMedia({ type: 'audio' }).catch((error: unknown) => error);
    await expect.element(page.getByRole('button', { name: 'Record sound' })).toBeVisible();

    // With its tracks ended, the stream can't be recorded any more, though the page has already
    // been set up with it.
    stream.getTracks().forEach((track) => track.stop());
    await press('Record sound');
    await expect.element(page.getByRole('button', { name: 'Try again' })).toBeVisible();
    await press('Cancel');
    expect(await outcome).toBeInstanceOf(CoreCanceledError);
  });
});
