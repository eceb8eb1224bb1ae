/*
 * Follows a file from the request to open it to the viewer: whether it is downloaded first or
 * opened from the site, and what happens when the network, the session or the storage fails. Each
 * test signs in to a fresh demo site, whose faults and settings it can control. The two ways into
 * a viewer are replaced by functions that note in `opened` which one was taken. Later tests also
 * cover excluded file types, sizes and files meant for the browser.
 */
import type { CoreSite } from '@/classes/site';
import { CoreApp, CoreDomUtils, CoreFile, CoreUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { SiteFolder, siteFile } from '@testing/site-files';
import { CoreFileHelper } from './file-helper';
import { CoreFilepool } from './filepool';

describe('CoreFileHelper', () => {
  setUpClient();

  let demo: DemoSite;
  let site: CoreSite;
  /** What was handed to a viewer, as "local" or "online" and the name of the file. */
  let opened: string[];

  beforeEach(async () => {
    demo = demoSite();
    site = await signIn(demo);
    opened = [];
    // Cuts the last part of the address at the first underscore, dot or question mark, so that
    // 'files/1%20MB.bin?x=1' gives '1 MB'. Local and online addresses can then be compared by the
    // same short name.
    const nameIn = (url: string): string => decodeURIComponent(url.slice(url.lastIndexOf('/') + 1)).split(/_|\.|\?/)[0];
    vi.spyOn(CoreUtils.instance, 'openFile').mockImplementation(
      async (url) => void opened.push(`local ${nameIn(url)}`),
    );
    vi.spyOn(CoreUtils.instance, 'openOnlineFile').mockImplementation(async (url) => {
      expect(url.endsWith('#tavlinmobile-embedded')).toBe(true);
      opened.push(`online ${nameIn(url)}`);
    });
  });
  // Some tests replace methods of shared prototypes and singletons, which would otherwise stay
  // replaced for the tests that follow.
  afterEach(() => vi.restoreAllMocks());

  // Without a size the field is set to undefined, also over one that `siteFile` may have given, so
  // the size counts as unknown.
  const file = (name: string, filesize?: number) => ({ ...siteFile(demo, SiteFolder.SIZES, name), filesize });
  const open = (...args: Parameters<typeof CoreFileHelper.instance.downloadAndOpenFile>) =>
    CoreFileHelper.instance.downloadAndOpenFile(...args);
  // Reads `site` when it is called, since a test may sign in again and replace it.
  const state = (name: string) => CoreFilepool.instance.getFileStateByUrl(site.getId(), file(name).fileurl);

  it('downloads small files before it opens them, and then needs no network', async () => {
    const steps: unknown[] = [];
    await open(file('empty.txt'), 'mod_folder', 1, undefined, (step) => steps.push(step));
    vi.spyOn(CoreApp.instance, 'isOnline').mockReturnValue(false);
    await open(file('empty.txt'));
    expect(opened).toEqual(['local empty', 'local empty']);
    expect(steps[0]).toEqual({ calculating: true });
    // This file was never downloaded, so there is no copy to fall back on while offline.
    await expect(open(file('1 MB.bin'))).rejects.toThrow("can't be reached");
  });

  it('plays a large film from the site, and keeps it for later only on Wi-Fi', async () => {
    // The address is that of the film while the size is set by hand to 3145728 bytes, which is
    // enough here for it to be opened from the site.
    const film = {
      ...file('3 MB.bin', 3 * 1024 * 1024),
      fileurl: siteFile(demo, SiteFolder.RICH_PAGE, 'film.mp4').fileurl,
    };
    // Replaced, so that the calls can be counted without moving any data.
    const download = vi.spyOn(CoreFileHelper.instance, 'downloadFile').mockResolvedValue('');
    const wifi = vi.spyOn(CoreApp.instance, 'isWifi').mockReturnValue(false);
    await open(film);
    expect(download).not.toHaveBeenCalled();
    wifi.mockReturnValue(true);
    await open(film);
    expect(download).toHaveBeenCalledOnce();
    expect(opened).toEqual(['online film', 'online film']);
  });

  it('takes the road over the device when the file does not open from the site', async () => {
    const film = { ...file('1 MB.bin', 3 * 1024 * 1024) };
    vi.spyOn(CoreFilepool.instance, 'shouldDownloadBeforeOpen').mockRejectedValue(new Error('streamed'));
    vi.spyOn(CoreApp.instance, 'isWifi').mockReturnValue(false);
    // Takes the place of the replacement from the setup, so the failed attempt leaves no entry in
    // `opened`. Without Wi-Fi no copy is kept on the side, so the downloaded state at the end
    // comes from the fallback.
    vi.mocked(CoreUtils.instance.openOnlineFile).mockRejectedValue(new Error('no viewer'));
    await open(film);
    expect(opened).toEqual(['local 1 MB']);
    expect(await state('1 MB.bin')).toBe('downloaded');
  });

  it('opens the old copy when the new one does not arrive', async () => {
    await open(file('empty.txt'));
    await demo.control({ faults: [{ kind: 'status', status: 503, path: 'pluginfile', times: 0 }] });
    // The newer modification time makes the stored copy outdated and forces a download, which the
    // site answers with 503. The old copy is opened instead; a file without one passes the failure
    // on.
    await open({ ...file('empty.txt'), timemodified: 2 });
    expect(opened).toEqual(['local empty', 'local empty']);
    await expect(open(file('1 MB.bin'))).rejects.toBeDefined();
  });

  it('opens the old copy while the new one waits for the network', async () => {
    await open(file('empty.txt'));
    vi.spyOn(CoreApp.instance, 'isOnline').mockReturnValue(false);
    for (const name of ['empty.txt', '1 MB.bin']) {
      // Not awaited, because the download can't finish without the network. The test goes on as
      // soon as the state shows that it is in the queue.
      void CoreFilepool.instance.addToQueueByUrl(site.getId(), file(name).fileurl, undefined, undefined, 2);
      await eventually(async () => expect(await state(name)).toBe('downloading'));
    }
    await open(file('empty.txt'));
    expect(opened).toEqual(['local empty', 'local empty']);
    // Both files are in the same state, but this one has no earlier copy, so opening it fails
    // instead of waiting for the queue.
    await expect(open(file('1 MB.bin'))).rejects.toThrow("can't be reached");
  });

  it('leads to signing in when the session has ended', async () => {
    await demo.control({ settings: { fileKeys: false } });
    // Signs in after the setting has changed and before the tokens are removed, so that the
    // session is valid at first and ends while the client still uses it.
    site = await signIn(demo);
    await demo.control({ removeTokens: true });
    const expired = vi.fn();
    CoreEvents.on(CoreEvents.SESSION_EXPIRED, expired, site.getId());
    await expect(open(file('empty.txt'))).rejects.toThrow('session has ended');
    expect(expired).toHaveBeenCalledOnce();
  });

  it('says when the device has no room for the file', async () => {
    // This is the error with which a browser reports full storage. The user must get a message
    // about free space instead of its empty text.
    vi.spyOn(FileSystemFileHandle.prototype, 'createWritable').mockRejectedValue(
      new DOMException('', 'QuotaExceededError'),
    );
    await expect(open(file('empty.txt'))).rejects.toThrow('free space');
  });

  it('opens from the site when there is no file area', async () => {
    vi.spyOn(CoreFile.instance, 'isAvailable').mockReturnValue(false);
    await open(file('empty.txt'));
    expect(opened).toEqual(['online empty']);
  });

  it('asks before it opens a type that the site excludes, however that is written', async () => {
    // The list mixes cases and has a space after one comma, neither of which may matter. The plus
    // signs would have a meaning of their own in a regular expression. 'exe' has no extension and
    // 'a.ex' only the beginning of one, so both may be opened.
    vi.spyOn(site, 'getStoredConfig').mockReturnValue('pdf, EXE,c++');
    const names = ['setup.exe', 'SETUP.EXE', 'a.c++', 'exe', 'notes.txt', 'a.PDF', 'a.ex'];
    expect(names.map((filename) => CoreFileHelper.instance.isOpenableInApp({ filename }))).toEqual([
      false,
      false,
      false,
      true,
      true,
      false,
      true,
    ]);

    vi.spyOn(CoreDomUtils.instance, 'showConfirm').mockRejectedValue(new Error('cancelled'));
    await expect(open({ ...file('empty.txt'), filename: 'setup.exe' })).rejects.toThrow('cancelled');
    // The question comes before the download: after a refusal nothing has been fetched. The state
    // is looked up under 'empty.txt' because only the file name was changed, not the address.
    expect(await state('empty.txt')).toBe('notdownloaded');
  });

  it('adds up the sizes of files, wherever they are known', async () => {
    const local = await CoreFile.instance.writeFile('tmp/a', 'four');
    const files = [file('1 MB.bin', 10), file('1 MB.bin'), local];
    // The size given with a file is taken as it is, here 10 for a file of 1 MB. Without one the
    // real size of 1048576 is found out, and the local file adds its 4 bytes, 1048590 in all.
    expect(await CoreFileHelper.instance.getTotalFilesSize(files)).toBe(10 + 1024 * 1024 + 4);
  });

  // The first type is for the browser even with no repository named. With 'onedrive' it depends on
  // the type: plain text is, a PDF is not.
  it.each([
    ['application/vnd.google-apps.document', '', true],
    ['text/plain', 'onedrive', true],
    ['application/pdf', 'onedrive', false],
    ['text/plain', 'dropbox', false],
  ])('knows whether %s of "%s" is for the browser', (mimetype, repositorytype, expected) => {
    const external = { mimetype, repositorytype, isexternalfile: true };
    expect(CoreFileHelper.instance.shouldOpenInBrowser(external)).toBe(expected);
    // The same file is never for the browser once it is not external, whatever its type and
    // repository say.
    expect(CoreFileHelper.instance.shouldOpenInBrowser({ ...external, isexternalfile: false })).toBe(false);
  });
});
