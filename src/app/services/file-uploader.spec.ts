/*
 * Checks how the files of a form are compared, uploaded to a draft area and kept on the device
 * while they wait for the network. Device files come from `pick` and site files from `onSite`;
 * `drafted` then asks the demo site what really arrived, and `uploads` counts the requests it
 * took. The nested group stores its rows as JSON, the way a database would hand them back, and
 * follows the kept copies through a restart, a failed save and the removal of the account.
 */
import { TestBed } from '@angular/core/testing';
import type { CoreSite } from '@/classes/site';
import { CoreEmulatorHelperProvider } from '@/core/emulator/emulator-helper';
import type { DeviceFileEntry } from '@/device/file';
import { CoreFile, CoreSites } from '@/singletons/companions';
import { restartClient, setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { signIn } from '@testing/signed-in';
import { SiteFolder, siteFile } from '@testing/site-files';
import { CoreFileUploader, CoreFileUploaderFile, CoreUnsentFile } from './file-uploader';
import { getErrorMessageFromError } from './utils/text/errors';
import { promiseWorks } from './utils/utils/promises';
import { isWebServiceError } from './utils/utils/ws-errors';

describe('The files of a form', () => {
  setUpClient();

  let demo: DemoSite;
  let site: CoreSite;
  // The slash in the id makes these cases cover ids that can't serve as a single folder name
  // unchanged.
  const item = { component: 'mod_forum', id: 'reply/7' };

  beforeEach(async () => {
    demo = demoSite();
    site = await signIn(demo);
  });

  // Kept files survive the deletion of the site's own folder, so they are cleared separately.
  // Cases that kept nothing have no such folder, hence the `catch`.
  afterEach(() => CoreFile.instance.removeDir(CoreFile.instance.getUnsentFolder(site.getId())).catch(() => undefined));

  // Gives each picked file a folder of its own, so two files called `report.pdf` can exist side by
  // side.
  let picks = 0;
  const pick = (name: string, content = name): Promise<DeviceFileEntry> =>
    CoreFile.instance.writeFile(`tmp/uploads/${++picks}/${name}`, content);
  const contentOf = async (file: CoreFileUploaderFile): Promise<string> =>
    (await (file as DeviceFileEntry).file()).text();
  const onSite = (name: string, folder = '/'): CoreFileUploaderFile => ({
    ...siteFile(demo, SiteFolder.SMALL_FILES, name, folder),
    filesize: 1,
  });

  /** What the site has in a draft area under each of the paths. */
  async function drafted(itemId: number, ...paths: string[]): Promise<(string | number)[]> {
    // The address of a draft area needs the user's context id, which the reply to an upload
    // contains. This sends a request to `upload.php` as well, so `uploads` has to be read before
    // `drafted` is called.
    const probe = await site.uploadFile((await pick('probe.txt')).toURL(), {});
    const { token } = await demo.signIn();
    const area = `${demo.url}/webservice/pluginfile.php/${probe.contextid}/user/draft/${itemId}`;
    // The paths go into the address as they are, so callers have to encode them.
    const replies = await Promise.all(paths.map((path) => fetch(`${area}/${path}?token=${token}`)));
    // A file that isn't there shows up as the status number in place of its text.
    return Promise.all(replies.map((reply) => (reply.ok ? reply.text() : reply.status)));
  }
  const uploads = async (): Promise<number> =>
    (await demo.requests()).filter(({ path }) => path.endsWith('upload.php')).length;

  it('have changed when one was added, removed, renamed or replaced by another of its name', async () => {
    const { areFileListDifferent } = CoreFileUploader.instance;
    // Taken off the instance, the method would lose its `this`.
    const differ = areFileListDifferent.bind(CoreFileUploader.instance);
    const [first, second] = [await pick('report.pdf'), await pick('report.pdf')];
    const [old, other] = [onSite('small 001.bin'), onSite('small 002.bin')];
    // In order: no files against no list, the same files in another order and as copies, one
    // added, one replaced, one with a new time, a device file in place of a site file of the same
    // name, and two device files that share a name. The first two count as unchanged.
    expect([
      differ([], undefined),
      differ([old, other, first], [first, { ...other }, { ...old }]),
      differ([old], [old, other]),
      differ([old], [other]),
      differ([old], [{ ...old, timemodified: 2 }]),
      differ([{ filename: 'report.pdf' }], [first]),
      differ([first], [second]),
    ]).toEqual([false, false, true, true, true, true, true]);
  });

  it('are uploaded together, with those that stay on the site, in their folders', async () => {
    // The ampersand, the umlaut and the folder with a space have to survive the way to the site
    // and back.
    const files = [await pick('a & ü.txt', 'new'), onSite('small 004.bin', '/set 4/'), await pick('b.txt', 'newer')];
    const itemId = await CoreFileUploader.instance.uploadFiles(files);
    const [first, kept, last] = await drafted(itemId, 'a%20%26%20%C3%BC.txt', 'set%204/small%20004.bin', 'b.txt');
    // The content of the site's own file doesn't matter here: a string means it was found, a
    // number would be an error status.
    expect([first, typeof kept, last]).toEqual(['new', 'string', 'newer']);
  });

  it('say how they changed: nothing when they are the same, an empty area when the last one went', async () => {
    const files = [onSite('small 001.bin')];
    const uploader = CoreFileUploader.instance;
    // The list is copied, so the answer can't come from comparing the arrays themselves.
    expect(await uploader.uploadChangedFiles([...files], files)).toBeUndefined();
    expect(await uploader.uploadChangedFiles([], files)).toBe(1);
    // Read after both calls: neither the unchanged list nor the emptied one needs a file to be
    // sent.
    expect(await uploads()).toBe(0);
  });

  it('go into the area that came with the form, each of them once', async () => {
    const uploader = CoreFileUploader.instance;
    const given = await uploader.uploadFiles([await pick('old.txt')]);
    // Says what the area held when the form was opened. `old` is no address that could be fetched,
    // so the file has to stay where it is in the area.
    const original = [{ filename: 'old.txt', fileurl: 'old' }];
    const files: CoreFileUploaderFile[] = [...original, await pick('a.txt')];
    // Leaves the upload of `old.txt` out of the count below.
    await demo.control({ clearRequests: true });
    expect(await uploader.updateDraft(given, files, original)).toBe(given);
    files.push(await pick('b.txt'));
    // `original` still lists just `old.txt`, though `a.txt` is in the area by now. Sending it
    // again would make three uploads in place of two.
    expect(await uploader.updateDraft(given, files, original)).toBe(given);
    expect(await uploads()).toBe(2);
    expect(await drafted(given, 'old.txt', 'a.txt', 'b.txt')).toEqual(['old.txt', 'a.txt', 'b.txt']);

    // Nothing can be taken out of an area, so the rest moves into another.
    const other = await uploader.updateDraft(given, [files[2]], original);
    // `files[2]` is `b.txt`. The area returned holds it without `old.txt`, which the form no
    // longer has.
    expect(await drafted(other, 'old.txt', 'b.txt')).toEqual([404, 'b.txt']);
  });

  it('are not there twice when the reply to an upload was lost', async () => {
    const files = [await pick('a.txt'), await pick('b.txt')];
    const given = await CoreFileUploader.instance.uploadFiles([]);
    // Lets the first upload through and cuts the second, so `a.txt` is confirmed while the fate of
    // `b.txt` is unknown to the client.
    await demo.control({ faults: [{ kind: 'cut', path: 'upload.php', skip: 1 }] });
    await expect(CoreFileUploader.instance.updateDraft(given, files, [])).rejects.toBeDefined();
    const itemId = await CoreFileUploader.instance.updateDraft(given, files, []);
    // `b (1).txt` is the name a second copy of `b.txt` would have got. The area is the one the
    // retry returned, which need not be `given`.
    expect(await drafted(itemId, 'a.txt', 'b.txt', 'b%20(1).txt')).toEqual(['a.txt', 'b.txt', 404]);
  });

  it.each([
    { why: 'since it is gone', settings: {}, name: 'never there.bin' },
    { why: 'since nobody may have any', settings: { downloads: false }, name: 'small 001.bin' },
  ])('are refused when the site does not give one of its own for them $why', async ({ settings, name }) => {
    await demo.control({ settings });
    // The settings were changed after signing in, so the client has to fetch the site's
    // information again to know of them.
    await CoreSites.instance.updateSiteInfo();
    // Turns the rejection into a value. Had the upload succeeded, this would be an item id and the
    // check for a web service error would not hold.
    const refusal = await CoreFileUploader.instance.uploadFiles([onSite(name)]).catch((error: unknown) => error);
    // Any message will do as long as it isn't empty.
    expect([isWebServiceError(refusal), getErrorMessageFromError(refusal)]).toEqual([true, expect.stringMatching(/./)]);
  });

  describe('that wait for the network', () => {
    let row: CoreUnsentFile[];
    const keep = (files: CoreFileUploaderFile[]): Promise<void> =>
      CoreFileUploader.instance.keepFiles(item, files, async (kept) => {
        // The round trip through JSON leaves plain data, as storage would. Methods of a device
        // entry don't survive it, so `getKeptFiles` has to find the file again from what is left.
        row = JSON.parse(JSON.stringify(kept));
      });

    it('are there after a new start and after the storage of the site was emptied, until they are sent', async () => {
      const files = [onSite('small 001.bin'), await pick('essay.txt', 'my answer')];
      await keep(files);
      // From here on the picked files, the temporary folder and the site's folder are cleared one
      // after the other, so what is found after the restart can only come from the copies that
      // were kept.
      await CoreFileUploader.instance.clearTmpFiles(files);
      await CoreFile.instance.clearTmpFolder();
      await site.deleteFolder();
      await restartClient();
      await TestBed.inject(CoreEmulatorHelperProvider).load();
      await CoreSites.instance.restoreSession();
      // Fetched after the restart, so that it belongs to the new client and not to the one before.
      const uploader = CoreFileUploader.instance;

      const found = await uploader.getKeptFiles(item, row);
      // The site's file comes back as its record, the device's as an entry marked `offline`.
      expect(found).toMatchObject([{ filename: 'small 001.bin' }, { name: 'essay.txt', offline: true }]);
      const itemId = await uploader.uploadKeptFiles(item, row);
      expect(await drafted(itemId, 'essay.txt')).toEqual(['my answer']);

      await uploader.removeKeptFiles(item);
      expect(await uploader.getKeptFiles(item, row)).toMatchObject([{ filename: 'small 001.bin' }]);
      // Listing leaves out a file whose copy is gone, but sending fails and names it, so an
      // incomplete answer doesn't reach the site unnoticed.
      await expect(uploader.uploadKeptFiles(item, row)).rejects.toThrow('essay.txt');
    });

    it('are still in their form when the app is closed before the change is stored', async () => {
      const file = await pick('essay.txt', 'my answer');
      // `afterwards` starts as true, so the expected false has to come from the check further
      // down.
      const form = { before: await contentOf(file), meanwhile: '', afterwards: true };
      await CoreFileUploader.instance.keepFiles(item, [file], async () => {
        // Runs at the moment the change is being stored: the picked file must still be readable
        // then, because an app closed here would have nothing else to show in its form.
        form.meanwhile = await CoreFile.instance.readFile(file.toURL());
      });
      form.afterwards = await promiseWorks(CoreFile.instance.getFile(file.toURL()));
      expect(form).toEqual({ before: 'my answer', meanwhile: 'my answer', afterwards: false });
    });

    it('are replaced as a whole: the old ones go only when the new ones are stored', async () => {
      const files: CoreFileUploaderFile[] = [await pick('essay.txt', 'first'), await pick('notes.txt')];
      await keep(files);
      // `keep` assigns a new object to `row`, so this still describes the first version later on.
      const stored = row;

      files[0] = await pick('essay.txt', 'second');
      // The new copies are made, but storing the row that refers to them fails.
      const full = CoreFileUploader.instance.keepFiles(item, files, () => Promise.reject(new Error('full')));
      await expect(full).rejects.toThrow('full');
      expect(await Promise.all(files.map(contentOf))).toEqual(['second', 'notes.txt']);
      // The row in storage is still the first one, so the files it names must have their old
      // content.
      expect(await Promise.all((await CoreFileUploader.instance.getKeptFiles(item, stored)).map(contentOf))).toEqual([
        'first',
        'notes.txt',
      ]);

      await keep(files);
      expect(await Promise.all((await CoreFileUploader.instance.getKeptFiles(item, row)).map(contentOf))).toEqual([
        'second',
        'notes.txt',
      ]);
      // After a successful save the first `essay.txt` is gone, while `notes.txt`, which didn't
      // change, can still be found through the old row.
      expect(await CoreFileUploader.instance.getKeptFiles(item, stored)).toMatchObject([{ name: 'notes.txt' }]);
    });

    it('go with their account', async () => {
      await keep([await pick('essay.txt')]);
      await CoreSites.instance.deleteSite(site.getId());
      // Reading the folder has to fail, which shows that it was removed and not merely emptied.
      await expect(CoreFile.instance.getDir(CoreFile.instance.getUnsentFolder(site.getId()))).rejects.toBeDefined();
    });
  });
});
