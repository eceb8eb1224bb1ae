/*
 * Plays through choosing a file in the browser's own picker, sending it to a demo site,
 * cancelling, and the size limits. Each case signs in to a new demo site with no capture screen
 * set, so that nothing from there has to be offered first. `answerPicker` has to be called before
 * the code that opens the picker, because it replaces the next click on a file input.
 */
import type { CoreSite } from '@/classes/site';
import { CoreCanceledError } from '@/classes/errors';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreFile, CoreMimetypeUtils } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { signIn } from '@testing/signed-in';
import { captureScreen } from './capture';
import { CoreFileUploaderHelper } from './file-uploader-helper';

const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

describe('Choosing a file', () => {
  setUpClient();

  let demo: DemoSite;
  let site: CoreSite;

  beforeEach(async () => {
    // The whole app, which other tests start, brings a camera: then it would ask what to choose from.
    captureScreen.open = undefined;
    demo = demoSite();
    site = await signIn(demo);
  });

  afterEach(() => vi.restoreAllMocks());

  /** What the user does in the browser's own window; without a file they close it. */
  function answerPicker(file?: File): void {
    // Replaces one click; `afterEach` restores the real one. A FileList has no constructor, so a
    // DataTransfer has to supply it.
    vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(function (this: HTMLInputElement) {
      const chosen = new DataTransfer();
      if (file) {
        chosen.items.add(file);
      }
      this.files = chosen.files;
      // Sent after `files` is set, since the listener for `change` reads the list at once.
      this.dispatchEvent(new Event(file ? 'change' : 'cancel'));
    });
  }

  /** Other tests may have left something there. */
  const sizeOfUploads = async (): Promise<number> =>
    (await ignoreErrors(CoreFile.instance.getDirectorySize('tmp/uploads'))) ?? 0;

  it('sends it at once, so that the site can take it as a picture of the user', async () => {
    const images = CoreMimetypeUtils.instance.getGroupMimeInfo('image', 'mimetypes');
    // Compared with the size afterwards, not with 0, as the folder may already hold something.
    const before = await sizeOfUploads();
    answerPicker(new File([Uint8Array.from(atob(PIXEL), (letter) => letter.charCodeAt(0))], 'me.png'));
    const { itemid, filename } = await CoreFileUploaderHelper.instance.selectAndUploadFile(
      async (uploaded) => uploaded,
      0,
      images,
    );
    expect(filename).toBe('me.png');
    await expect(site.write('core_user_update_picture', { draftitemid: itemid })).resolves.toMatchObject({
      success: true,
    });
    expect(await sizeOfUploads()).toBe(before);
  });

  it('goes on once after a second tap', async () => {
    answerPicker(new File(['Low tide at 7'], 'tides.txt'));
    // Both calls start before either has finished asking for the source. The first goes on to the
    // single prepared answer, the second is cancelled.
    const [first, second] = [1, 2].map(() => CoreFileUploaderHelper.instance.selectAndUploadFile(async (file) => file));
    await expect(second).rejects.toBeInstanceOf(CoreCanceledError);
    expect((await first).filename).toBe('tides.txt');
  });

  it('ends without a word when the user closes the window', async () => {
    answerPicker();
    await expect(CoreFileUploaderHelper.instance.selectAndUploadFile(async (file) => file)).rejects.toBeInstanceOf(
      CoreCanceledError,
    );
  });

  // Zero and negative numbers mean no limit, so they drop out before the smaller one is taken: 50
  // and -1 give 50, not -1.
  it.each([
    [0, 100, 100],
    [50, 100, 50],
    [200, 100, 100],
    [-1, 0, 0],
    [50, -1, 50],
  ])('is limited by the activity (%i) and by the site (%i)', (activity, ofSite, limit) => {
    site.getInfo()!.usermaxuploadfilesize = ofSite;
    expect(CoreFileUploaderHelper.instance.getMaxSize(activity)).toBe(limit);
  });
});
