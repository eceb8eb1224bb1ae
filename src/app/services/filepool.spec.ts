/*
 * Runs the file pool against a demo site that can be told to misbehave, and checks what was
 * requested, what lies on the disk and what the tables say. Each test of the pool starts with a
 * fresh sign-in and ends with the stored site files removed. Most steps go through the pool's
 * public methods, while spies stand in for the network state, the clock or a failing transfer. A
 * second group needs no sign-in and only turns addresses into file ids, because those ids decide
 * which requests count as the same file.
 */
import type { CoreSite } from '@/classes/site';
import { CoreEmulatorHelperProvider } from '@/core/emulator/emulator-helper';
import {
  CoreApp,
  CoreDomUtils,
  CoreFile,
  CoreInit,
  CorePluginFile,
  CoreSites,
  CoreUrlUtils,
  CoreWS,
} from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { setUpClient, restartClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { SiteFolder, expectPattern, siteFile, smallFiles } from '@testing/site-files';
import { TestBed } from '@angular/core/testing';
import { FileTransferError } from '@/device/file-transfer';
import { CoreFilepool, CoreFilepoolFileEvent } from './filepool';
import { versionedContents } from './plugin-file';

describe('CoreFilepool', () => {
  setUpClient();

  let demo: DemoSite;
  let site: CoreSite;
  let siteId: string;

  beforeEach(async () => {
    demo = demoSite();
    site = await signIn(demo);
    siteId = site.getId();
    // Comes after the sign-in, so that what fetched() reports belongs to the test alone.
    await demo.control({ clearRequests: true });
  });

  afterEach(async () => {
    // The spies go first, so that the removal already runs on the real methods. The folder may be
    // absent when a test stored nothing, hence the swallowed failure.
    vi.restoreAllMocks();
    await CoreFile.instance.removeDir('sites').catch(() => undefined);
  });

  const sizes = (name: string) => siteFile(demo, SiteFolder.SIZES, name);
  const pool = () => CoreFilepool.instance;
  // Only the answer of isOnline changes and no event is fired. A test that switches the spy back
  // to true must therefore wake the queue itself.
  const offline = () => vi.spyOn(CoreApp.instance, 'isOnline').mockReturnValue(false);
  /** The paths of the files that were fetched, in their order. */
  const fetched = async (): Promise<string[]> =>
    (await demo.requests())
      .filter(({ method, path }) => method === 'GET' && path.includes('pluginfile'))
      .map(({ path }) => decodeURIComponent(path.slice(path.lastIndexOf('/') + 1)));

  it('fetches queued files, the most important first and one at a time', async () => {
    const network = offline();
    const clock = vi.spyOn(Date, 'now');
    const done: Promise<void>[] = [];
    // Puts one file in the queue and returns as soon as the pool knows it. The promise of the
    // download goes into the list instead of being awaited, because it cannot settle while the
    // device is offline. The clock is fixed before the push, so the three files get the times
    // 1000, 1001 and 1002.
    const queue = async (name: string, priority: number, component?: string, componentId?: number): Promise<void> => {
      const { fileurl } = sizes(name);
      clock.mockReturnValue(1000 + done.length);
      done.push(pool().addToQueueByUrl(siteId, fileurl, component, componentId, 0, undefined, undefined, priority));
      await eventually(() => pool().isFileDownloadingByUrl(siteId, fileurl));
    };
    await queue('1 MB.bin', 0, 'mod_folder', 7);
    await queue('empty.txt', 0);
    await queue('no length.bin', 5);
    // With priorities 0, 0 and 5, the file queued last must come first. The two with priority 0
    // follow by their times: "1 MB.bin" at 1000, then "empty.txt" at 1001. The real clock is back
    // before the downloads begin.
    clock.mockRestore();
    network.mockReturnValue(true);
    pool().checkQueueProcessing();
    await Promise.all(done);

    expect(await fetched()).toEqual(['no length.bin', '1 MB.bin', 'empty.txt']);
    expect(await pool().getFileStateByUrl(siteId, sizes('1 MB.bin').fileurl)).toBe('downloaded');
    const url = await pool().getUrlByUrl(siteId, sizes('1 MB.bin').fileurl);
    await expectPattern(await (await fetch(url)).blob(), 1024 * 1024, 1);
    // Only "1 MB.bin" was queued for this component, so the sum is exactly 1048576 bytes; the
    // other two files must not count.
    expect(await pool().getFilesSizeByComponent(siteId, 'mod_folder', 7)).toBe(1024 * 1024);
  });

  it('fetches a file once, whoever asks for it and by whatever address', async () => {
    const { fileurl } = sizes('3 MB.bin');
    const serviceUrl = await site.checkAndFixPluginfileURL(fileurl);
    const events: CoreFilepoolFileEvent[] = [];
    // The listener has to be there before the four requests start, or it could miss their events.
    CoreEvents.on<CoreFilepoolFileEvent>(await pool().getFileEventNameByUrl(siteId, fileurl), (event) =>
      events.push(event),
    );

    // Four requests run at once, two that want the address of the file and two that go through the
    // queue. One of them uses the site's service address with a further parameter, which must lead
    // to the same file id as the plain address.
    const [first, second] = await Promise.all([
      pool().downloadUrl(siteId, fileurl, false, 'a'),
      pool().downloadForPoolByUrl(siteId, `${serviceUrl}&forcedownload=1`),
      pool().addToQueueByUrl(siteId, fileurl, 'b', 0),
      pool().addToQueueByUrl(siteId, fileurl, 'b', '12'),
    ]);
    expect(first).toBe(second);
    expect(await fetched()).toEqual(['3 MB.bin']);
    expect(events.filter(({ action }) => action === 'download').every(({ success }) => success)).toBe(true);

    const fileId = pool().getFileIdByUrl(serviceUrl);
    const links = (await pool().getFileLinks(siteId, fileId)).map(({ component, componentId }) => [
      component,
      componentId,
    ]);
    // A component without an id is noted with -1, the id 0 stays 0 instead of counting as missing,
    // and the text "12" becomes the number 12. The request without a component leaves no link. The
    // default sort compares the pairs as text, which gives "a,-1", "b,0", "b,12".
    expect(links.sort()).toEqual([
      ['a', -1],
      ['b', 0],
      ['b', 12],
    ]);
    // The call says no by rejecting, so it needs no expectation around it.
    await pool().componentHasFiles(siteId, 'b', 0);
  });

  it('fetches nothing from a site that forbids downloads', async () => {
    await demo.control({ settings: { downloads: false } });
    // Signing in again lets the client learn the changed setting. The result is not kept: the
    // calls below go on with the id from the first sign-in, which must hold for the same user on
    // the same site.
    await signIn(demo);
    const { fileurl } = sizes('empty.txt');
    const message = "Site doesn't allow downloading files.";
    await expect(pool().addToQueueByUrl(siteId, fileurl)).rejects.toThrow(message);
    await expect(pool().downloadUrl(siteId, fileurl)).rejects.toThrow(message);
    expect(await fetched()).toEqual([]);
  });

  it('keeps a file in the queue whose transfer was aborted', async () => {
    const { fileurl } = sizes('empty.txt');
    // Only the first transfer is aborted; later calls reach the real method. The error is thrown
    // before any request, so the aborted attempt does not show up in fetched().
    vi.spyOn(CoreWS.instance, 'downloadFile').mockImplementationOnce(async (url, path) => {
      throw new FileTransferError(FileTransferError.ABORT_ERR, url, path, 0, '', '');
    });
    await expect(pool().addToQueueByUrl(siteId, fileurl)).rejects.toBeUndefined();
    expect(await pool().getFileStateByUrl(siteId, fileurl)).toBe('downloading');

    // Queueing another file sets the queue in motion again. The aborted file still stands before
    // the new one, so by the time "1 MB.bin" is done, "empty.txt" has been fetched too.
    await pool().addToQueueByUrl(siteId, sizes('1 MB.bin').fileurl);
    expect(await fetched()).toEqual(['empty.txt', '1 MB.bin']);
  });

  it.each([
    ['a token', false],
    ['an access key', true],
  ])('notices a newer revision of a file whose address holds %s', async (_, fileKeys) => {
    // The setting decides which form the file addresses take, so it has to be in place before the
    // sign-in that follows.
    await demo.control({ settings: { fileKeys } });
    site = await signIn(demo);
    CorePluginFile.instance.registerHandler(versionedContents('mod_folder'));

    const { fileurl } = sizes('empty.txt');
    // Asks for the state under another revision without fetching anything: "/content/0/" becomes
    // "/content/2/" for revision 2. The stored file came from revision 0, so that address is up to
    // date and the one with 2 is outdated.
    const state = async (revision: number) =>
      pool().getFileStateByUrl(siteId, fileurl.replace('/content/0/', `/content/${revision}/`));
    await pool().downloadUrl(siteId, fileurl);
    expect(await site.checkAndFixPluginfileURL(fileurl)).toContain(fileKeys ? '/tokenpluginfile.php/' : '?token=');
    expect([await state(0), await state(2)]).toEqual(['downloaded', 'outdated']);
  });

  it('drops a file that the site does not give, and goes on with the next', async () => {
    // Neither call is awaited here, so the good file is already asked for while the missing one
    // fails. The queue rejects without a reason, hence the check for undefined.
    const wrong = pool().addToQueueByUrl(siteId, siteFile(demo, SiteFolder.SIZES, 'missing.bin').fileurl);
    const right = pool().addToQueueByUrl(siteId, sizes('empty.txt').fileurl);
    await expect(wrong).rejects.toBeUndefined();
    await right;
    expect(await pool().getFileStateByUrl(siteId, siteFile(demo, SiteFolder.SIZES, 'missing.bin').fileurl)).toBe(
      'notdownloaded',
    );
  });

  it('goes on when a file cannot be noted, although the next one is on its way by then', async () => {
    vi.spyOn(CorePluginFile.instance, 'treatDownloadedFile').mockRejectedValueOnce(new Error('unreadable'));
    const files = ['empty.txt', '1 MB.bin', 'no length.bin'].map((name) => sizes(name).fileurl);
    const outcomes = await Promise.allSettled(files.map((url) => pool().addToQueueByUrl(siteId, url)));
    // One of the three files meets the failing step, and the test does not depend on which one.
    // That is why both the outcomes and the states are sorted before they are compared.
    expect(outcomes.map(({ status }) => status).sort()).toEqual(['fulfilled', 'fulfilled', 'rejected']);
    const states = await Promise.all(files.map((url) => pool().getFileStateByUrl(siteId, url)));
    expect(states.sort()).toEqual(['downloaded', 'downloaded', 'notdownloaded']);
  });

  it('does not take a refusal for the file', async () => {
    await demo.control({ settings: { fileKeys: false } });
    await pool().downloadUrl(siteId, sizes('empty.txt').fileurl);
    // Marks the stored copy as stale. Otherwise the next download could be answered from the disk
    // and would not meet the refusal.
    await pool().invalidateAllFiles(siteId, false);
    await demo.control({ settings: { refusedFileStatus: 200 }, removeTokens: true });

    await expect(pool().downloadUrl(siteId, sizes('empty.txt').fileurl)).rejects.toMatchObject({
      body: { errorcode: 'invalidtoken' },
    });
    // The stored file was empty from the start. Any other size than 0 would mean that the text of
    // the refusal, which arrives with status 200 like a real file, had been written over it.
    expect(
      (
        await (
          await CoreFile.instance.getFile(await pool().getFilePathByUrl(siteId, sizes('empty.txt').fileurl))
        ).file()
      ).size,
    ).toBe(0);
  });

  it('does not take a web page for a picture', async () => {
    await demo.control({ faults: [{ kind: 'html', path: 'pluginfile', times: 0 }] });
    const { fileurl } = siteFile(demo, SiteFolder.RICH_PAGE, 'wide.png');
    await expect(pool().downloadUrl(siteId, fileurl)).rejects.toBeInstanceOf(FileTransferError);
    expect(await pool().getFileStateByUrl(siteId, fileurl)).toBe('notdownloaded');
  });

  it('gives a file its own name when the user saves it', async () => {
    const { fileurl } = siteFile(demo, SiteFolder.AWKWARD_NAMES, '作业.txt');
    const stored = await fetch(await pool().downloadUrl(siteId, fileurl));
    // A header cannot carry these characters as they are, so the name stands there as escaped
    // UTF-8: "作业.txt" becomes "%E4%BD%9C%E4%B8%9A.txt".
    expect(stored.headers.get('content-disposition')).toBe(
      `inline; filename*=UTF-8''${encodeURIComponent('作业.txt')}`,
    );
  });

  it('never loses a file that is queued while the last one ends', async () => {
    // Each round queues a file at the moment the one before it has ended, when the queue may just
    // be coming to rest. The timing varies, hence fifteen rounds. A lost file would leave its
    // promise open and the test would run into its time limit.
    for (const file of smallFiles(demo).slice(0, 15)) {
      await pool().addToQueueByUrl(siteId, file.fileurl);
    }
  });

  it('says when the device is full', async () => {
    // The spy sits on the prototype, so it hits whichever file handle is opened for writing, and
    // it stays in force for both calls below. They must reject with the bare text id, not with an
    // error object.
    vi.spyOn(FileSystemFileHandle.prototype, 'createWritable').mockRejectedValue(
      new DOMException('', 'QuotaExceededError'),
    );
    await expect(pool().addToQueueByUrl(siteId, sizes('1 MB.bin').fileurl)).rejects.toBe(
      'core.course.insufficientavailablequota',
    );
    await expect(pool().addFilesToQueue(siteId, [sizes('1 MB.bin')])).rejects.toBe(
      'core.course.insufficientavailablequota',
    );
  });

  it('waits for the network, and goes on when it is back', async () => {
    CoreInit.instance.executeInitProcesses();
    await CoreInit.instance.ready();
    const network = offline();
    const done = pool().addToQueueByUrl(siteId, sizes('empty.txt').fileurl);
    await eventually(() => pool().isFileDownloadingByUrl(siteId, sizes('empty.txt').fileurl));
    network.mockReturnValue(true);
    // The event alone must move the queue here; nobody calls checkQueueProcessing by hand. The spy
    // already answers true by then, so whoever reacts to the event finds the device online.
    window.dispatchEvent(new Event('online'));
    await done;
  });

  it('goes on after the app was closed, with the token of a new sign-in', async () => {
    offline();
    const file = siteFile(demo, SiteFolder.AWKWARD_NAMES, '100% sure.txt');
    // The promise belongs to the client that is about to be closed, so nobody waits for it. What
    // counts afterwards is the entry that was stored in the queue.
    void pool().addToQueueByUrl(siteId, file.fileurl, 'mod_folder', 3);
    await eventually(() => pool().isFileDownloadingByUrl(siteId, file.fileurl));

    await restartClient();
    vi.restoreAllMocks();
    await TestBed.inject(CoreEmulatorHelperProvider).load();
    // The token known when the file was queued is no longer valid. The download can only succeed
    // if the address gets the current token at the time of fetching.
    await demo.control({ removeTokens: true });
    const { token } = await demo.signIn();
    await CoreSites.instance.updateSiteToken(demo.url, 'student', token);

    CoreInit.instance.executeInitProcesses();
    await eventually(async () => expect(await pool().getFileStateByUrl(siteId, file.fileurl)).toBe('downloaded'));
    const url = await pool().getUrlByUrl(siteId, file.fileurl);
    expect(await (await fetch(url)).text()).toBe('The name holds a percent sign and a blank.\n');
    // The link to the component was given when the file was queued, so it must have survived the
    // restart along with the entry.
    await pool().componentHasFiles(siteId, 'mod_folder', 3);
  });

  it('keeps no token in its tables', async () => {
    await pool().addToQueueByUrl(siteId, sizes('empty.txt').fileurl);
    offline();
    void pool().addToQueueByUrl(siteId, sizes('1 MB.bin').fileurl);
    await eventually(() => pool().isFileDownloadingByUrl(siteId, sizes('1 MB.bin').fileurl));
    // The finished file stands in the site's own database, the waiting one in the queue of the
    // app's database. Both rows must hold the address just as the site gave it.
    const rows = [
      ...(await site.getDb().getAllRecords<{ url: string }>('filepool_files')),
      ...(await CoreApp.instance.getDB().getAllRecords<{ url: string }>('filepool_files_queue')),
    ];
    expect(rows.map(({ url }) => url)).toEqual([sizes('empty.txt').fileurl, sizes('1 MB.bin').fileurl]);
  });

  describe('a file on a screen', () => {
    it('comes from the site first and from the device later, also when it got too old without a network', async () => {
      const { fileurl } = sizes('1 MB.bin');
      // Asking for the source has a side effect: the site's address is returned at once, and the
      // file is fetched in the background for the next time.
      expect(await pool().getSrcByUrl(siteId, fileurl)).toContain(demo.url);
      await eventually(async () => expect(await pool().getFileStateByUrl(siteId, fileurl)).toBe('downloaded'));
      const local = await pool().getSrcByUrl(siteId, fileurl);
      expect(CoreUrlUtils.instance.isLocalFileUrl(local)).toBe(true);

      await pool().invalidateFileByUrl(siteId, fileurl);
      expect(await pool().getFileStateByUrl(siteId, fileurl)).toBe('outdated');
      offline();
      expect(await pool().getSrcByUrl(siteId, fileurl)).toBe(local);
    });

    it('that is gone from the disk is fetched again', async () => {
      const { fileurl } = sizes('1 MB.bin');
      await pool().downloadUrl(siteId, fileurl);
      // Deletes the file behind the pool's back, so its record still calls it downloaded. The pool
      // has to notice the gap, answer with the site's address and fetch the file anew.
      await CoreFile.instance.removeFile(await pool().getFilePathByUrl(siteId, fileurl));
      expect(await pool().getUrlByUrl(siteId, fileurl)).toContain(demo.url);
      await eventually(async () =>
        expect(CoreUrlUtils.instance.isLocalFileUrl(await pool().getUrlByUrl(siteId, fileurl))).toBe(true),
      );
    });

    it('is the whole file, although its preview was shown before', async () => {
      const { fileurl } = siteFile(demo, SiteFolder.RICH_PAGE, 'wide.png');
      // The preview parameter does not count for the file id, so both addresses share one stored
      // file. If the small picture were stored for it, the sizes below would differ.
      await pool().addToQueueByUrl(siteId, `${fileurl}?preview=thumb`);
      const stored = await (await fetch(await pool().getUrlByUrl(siteId, fileurl))).blob();
      const original = await (await fetch(await site.checkAndFixPluginfileURL(fileurl))).blob();
      expect(stored.size).toBe(original.size);
    });

    // The columns are the file, the network, whether a file of unknown size is welcome, and
    // whether it is kept. The limit lies between 1 and 3 MB on mobile data and between 3 and 25 MB
    // on Wi-Fi. A file without a length needs both Wi-Fi and the explicit consent.
    it.each([
      ['1 MB.bin', 'mobile data', false, true],
      ['3 MB.bin', 'mobile data', false, false],
      ['3 MB.bin', 'Wi-Fi', false, true],
      ['25 MB.bin', 'Wi-Fi', false, false],
      ['no length.bin', 'mobile data', true, false],
      ['no length.bin', 'Wi-Fi', true, true],
      ['no length.bin', 'Wi-Fi', false, false],
    ])('such as %s is kept by itself on %s only if that is cheap', async (name, network, evenUnknown, isKept) => {
      vi.spyOn(CoreApp.instance, 'isWifi').mockReturnValue(network === 'Wi-Fi');
      const url = await site.checkAndFixPluginfileURL(sizes(name).fileurl);
      await pool().addToQueueIfNeeded(siteId, url, undefined, undefined, 0, true, evenUnknown);
      expect(await fetched()).toEqual(isKept ? [name] : []);
    });
  });

  describe('a package', () => {
    const component = 'mod_folder';
    // Returns a list that keeps filling as events arrive. Call it before the action to be watched,
    // and after any preparation whose events should not count.
    const statuses = (): string[] => {
      const seen: string[] = [];
      CoreEvents.on<{ status: string }>(CoreEvents.PACKAGE_STATUS_CHANGED, ({ status }) => seen.push(status), siteId);
      return seen;
    };
    // Turns the rejection of getFile into false. It answers true for folders as well, since
    // getFile finds those too.
    const exists = (path: string) =>
      CoreFile.instance.getFile(path).then(
        () => true,
        () => false,
      );

    it('lands in its folders as a whole, and leaves no trace when it is removed', async () => {
      const seen = statuses();
      const folder = await pool().getPackageDirPathByUrl(siteId, sizes('index.html').fileurl);
      const files = [
        siteFile(demo, SiteFolder.AWKWARD_NAMES, 'Übung.txt'),
        siteFile(demo, SiteFolder.AWKWARD_NAMES, 'deep file.txt', '/Übungen für März/第1章/'),
      ];
      const progress: number[] = [];
      // The ids 5 and "5" mean the same package, so the second call must join the first instead of
      // starting a run of its own. Two runs would show up as extra events in the list below.
      await Promise.all([
        pool().downloadPackage(siteId, files, component, 5, 'extra', folder, ({ loaded }) => progress.push(loaded)),
        pool().prefetchPackage(siteId, [], component, '5'),
      ]);

      expect(seen).toEqual(['downloading', 'downloaded']);
      expect(await pool().getPackageExtra(siteId, component, 5)).toBe('extra');
      expect(await exists(`${folder}/Übung.txt`)).toBe(true);
      expect(await exists(`${folder}/Übungen für März/第1章/deep file.txt`)).toBe(true);
      // Compares with a sorted copy, because sorting works in place. They are equal only if the
      // loaded amount did not go down at any time.
      expect(progress).toEqual([...progress].sort((a, b) => a - b));

      await pool().removeFilesByComponent(siteId, component, 5);
      expect(await CoreFile.instance.getDirectoryContents(pool().getFilepoolFolderPath(siteId))).toEqual([]);
    });

    it('is whole, also when another one takes the same file to its own folder', async () => {
      const folder = (name: string) => `${pool().getFilepoolFolderPath(siteId)}/${name}`;
      await pool().downloadUrl(siteId, sizes('empty.txt').fileurl);
      // "empty.txt" is already in the pool at its usual place, yet folder "one" needs its own
      // copy. "1 MB.bin" is wanted by both packages at once and must land in both folders.
      await Promise.all([
        pool().prefetchPackage(siteId, [sizes('empty.txt'), sizes('1 MB.bin')], component, 1, undefined, folder('one')),
        pool().prefetchPackage(siteId, [sizes('1 MB.bin')], component, 2, undefined, folder('two')),
      ]);
      expect(await exists(`${folder('one')}/empty.txt`)).toBe(true);
      expect(await exists(`${folder('one')}/1 MB.bin`)).toBe(true);
      expect(await exists(`${folder('two')}/1 MB.bin`)).toBe(true);
    });

    it('takes along all copies of its files, and packages that lose one say so', async () => {
      const folder = (name: string) => `${pool().getFilepoolFolderPath(siteId)}/${name}`;
      const file = sizes('empty.txt');
      await pool().downloadPackage(siteId, [file], component, 1, undefined, folder('one'));
      await pool().downloadPackage(siteId, [file], component, 2, undefined, folder('two'));
      // Adds a third copy at the pool's usual place. Removing package 1 must delete all three,
      // which leaves package 2 incomplete and therefore outdated.
      await pool().downloadUrl(siteId, file.fileurl, false, undefined, undefined, 5);

      await pool().removeFilesByComponent(siteId, component, 1);
      expect(await pool().getPackageStatus(siteId, component, 2)).toBe('outdated');
      expect(await CoreFile.instance.getDirectoryContents(pool().getFilepoolFolderPath(siteId))).toEqual([]);
    });

    it.each(['now', 'through the queue'])('gets the new version of a file opened before by itself, %s', async (way) => {
      const folder = `${pool().getFilepoolFolderPath(siteId)}/package`;
      const file = { ...siteFile(demo, SiteFolder.AWKWARD_NAMES, '100% sure.txt'), timemodified: 1 };
      const changed = { ...file, timemodified: 2 };
      const inPackage = `${folder}/${file.filename}`;
      await pool().downloadPackage(siteId, [file], component, 1, undefined, folder);
      // The marker text makes it visible whether the package's copy really gets replaced.
      await CoreFile.instance.writeFile(inPackage, 'The old version.');

      // After this the pool has the file with time 2, while the copy in the package is still the
      // one with time 1. The package must not take the newer record as proof that its own copy is
      // current.
      await pool().downloadUrl(siteId, file.fileurl, false, undefined, undefined, changed.timemodified);
      await pool().downloadOrPrefetchPackage(siteId, [changed], way !== 'now', component, 1, undefined, folder);
      expect(await CoreFile.instance.readFile(inPackage)).toBe('The name holds a percent sign and a blank.\n');

      const before = await fetched();
      await pool().downloadOrPrefetchPackage(siteId, [changed], way !== 'now', component, 1, undefined, folder);
      // A repeated run with the same time finds nothing to do, so the list of requests must not
      // grow.
      expect(await fetched()).toEqual(before);
    });

    it('goes back to what it was when a file fails', async () => {
      await pool().storePackageStatus(siteId, 'outdated', component, 9, 'kept');
      // Listens only after the starting status was stored, so the list begins with the download
      // itself. The package has to return to "outdated" and not to "notdownloaded".
      const seen = statuses();
      const files = [sizes('empty.txt'), sizes('missing.bin')];
      await expect(pool().downloadPackage(siteId, files, component, 9)).rejects.toMatchObject({ http_status: 404 });
      expect(seen).toEqual(['downloading', 'outdated']);
      expect(await pool().getPackageData(siteId, component, 9)).toMatchObject({ extra: 'kept', downloadTime: null });
      await expect(pool().downloadOrPrefetchFiles(siteId, files, true)).rejects.toThrow("couldn't be downloaded");
    });

    it('is whole without a picture that its text shows in vain', async () => {
      const { fileurl } = sizes('missing.bin');
      // An entry that has nothing but an address may fail without spoiling the rest. The missing
      // file must not leave a link either, so one file remains for the component.
      await pool().addFilesToQueue(siteId, [{ fileurl }, sizes('empty.txt')], component, 9);
      expect(await pool().getFilesByComponent(siteId, component, 9)).toHaveLength(1);
    });

    it('is not there when its data was deleted while it was fetched', async () => {
      const run = pool().fetchPackage(siteId, component, 9, async () => {
        await pool().downloadUrl(siteId, sizes('1 MB.bin').fileurl, false, component, 9);
        // Stores the status that a deletion would leave, in the middle of the run. The run must
        // not overwrite it with "downloaded" at its end, and the megabyte fetched just before must
        // no longer count for the component.
        await pool().storePackageStatus(siteId, 'notdownloaded', component, 9);
        return undefined;
      });
      await expect(run).rejects.toMatchObject({ name: 'CoreCanceledError' });
      expect(await pool().getPackageStatus(siteId, component, 9)).toBe('notdownloaded');
      expect(await pool().getFilesSizeByComponent(siteId, component, 9)).toBe(0);
    });

    it('can be started again after the app was closed in the middle of it', async () => {
      // The earlier status has to be remembered when "downloading" replaces it, because that is
      // what an interrupted package falls back to after the restart.
      await pool().storePackageStatus(siteId, 'downloaded', component, 9);
      await pool().storePackageStatus(siteId, 'downloading', component, 9);
      expect(await pool().getPackageStatus(siteId, component, 9)).toBe('downloading');
      await restartClient();
      expect(await pool().getPackageStatus(siteId, component, 9)).toBe('downloaded');
    });

    // The ways out of the folder are tried one by one: a path that climbs up, a name with a slash,
    // a name that is only two dots, and a name with a backslash, which some systems read as a
    // separator. The refusal must come before the first request.
    it.each([
      { filename: 'x.txt', filepath: '/../../other/' },
      { filename: '../x.txt', filepath: '/' },
      { filename: '..', filepath: '/' },
      { filename: '..\\x.txt', filepath: '/' },
    ])('keeps a file inside its folder: $filepath $filename', async (names) => {
      const file = { ...sizes('empty.txt'), ...names };
      const folder = `${pool().getFilepoolFolderPath(siteId)}/package`;
      await expect(pool().downloadPackage(siteId, [file], component, 1, undefined, folder)).rejects.toThrow();
      expect(await fetched()).toEqual([]);
    });
  });

  it('makes a style sheet work without a network', async () => {
    const picture = siteFile(demo, SiteFolder.RICH_PAGE, 'wide.png').fileurl;
    // The three places differ in quotes, in the letter case of "url" and in the kind of address.
    // The two full ones become local, the second despite its parameter, while the relative one
    // stays as it is.
    const css = `a { background: url("${picture}") } b { background: url('${picture}?x=1') } c { background: URL(image.png) }`;
    const sheet = `${demo.url}/webservice/pluginfile.php/1/theme/styles/main.css`;
    const treated = await pool().treatCSSCode(siteId, sheet, css, 'theme');

    const urls = CoreDomUtils.instance.extractUrlsFromCSS(treated);
    expect(urls.map((url) => CoreUrlUtils.instance.isLocalFileUrl(url))).toEqual([true, true, false]);
    expect((await fetch(urls[1])).headers.get('content-type')).toBe('image/png');
    expect(await CoreFile.instance.readFile(await pool().getFilePathByUrl(siteId, sheet))).toBe(treated);

    // This address begins with the whole address of the real picture and only adds a "2".
    // Replacing the picture's address as bare text would damage it, so each place must be replaced
    // as a unit, and one that cannot be fetched stays unchanged.
    const missing = `url(${picture}2)`;
    expect(await pool().treatCSSCode(siteId, sheet, `a { src: url(${picture}), ${missing} }`)).toContain(missing);
  });
});

describe('the id of a file', () => {
  setUpClient();
  const site = 'https://school.example/x';
  const file = '/25/mod_resource/content/3/Lecture%20notes.pdf';
  const id = (url: string): string => CoreFilepool.instance.getFileIdByUrl(site + url);

  it('is the same for every way to ask for the file, and holds no extension', () => {
    const plain = id(`/webservice/pluginfile.php${file}`);
    // The escaped blank is decoded and ".pdf" is dropped; 32 hexadecimal digits follow the name.
    expect(plain).toMatch(/^Lecture notes_[0-9a-f]{32}$/);
    for (const url of [
      `/webservice/pluginfile.php${file}?token=abc123&offline=1`,
      `/webservice/pluginfile.php${file}?token=&amp;forcedownload=1&offline=0&offline=1`,
      `/webservice/pluginfile.php${file}?preview=thumb`,
      `/tokenpluginfile.php/0a1b2c${file}?offline=1`,
    ]) {
      expect(id(url), url).toBe(plain);
    }
    // A parameter that does not merely concern access or presentation stays part of the id, so
    // another "rev" means another file.
    expect(id(`/webservice/pluginfile.php${file}?rev=2`)).not.toBe(plain);
  });

  it.each([
    ['/webservice/pluginfile.php?file=/25/a/b/0/My file.docx&token=1', 'My file'],
    ['/theme/image.php/classic/core/1600/f/pdf-24', 'default_1600_pdf-24'],
    ['/theme/image.php/classic/theme/1600/favicon', 'default__favicon'],
    ['/pluginfile.php/1/a/b/notes.pdf#part#2', 'notes_part_2'],
    ['/pluginfile.php/1/a/b/report.final', 'report.final'],
  ])('of %s begins with its name', (url, name) => {
    // Cuts off the underscore and the 32 digits, 33 characters in all, and leaves the readable
    // part. An ending such as ".final", which is no known extension, stays in the name.
    expect(id(url).slice(0, -33)).toBe(name);
  });

  it('fits on the disk, however long the name of the file is', async () => {
    const place = async (name: string): Promise<string> => {
      const path = await CoreFilepool.instance.getFilePath('site', id(`/pluginfile.php/1/a/b/${name}`), 'docx');
      return path.slice(path.lastIndexOf('/') + 1);
    };
    // The letter takes two bytes in UTF-8, so the name alone has 400 bytes, more than the 255 that
    // common file systems allow. It must be shortened with room for ".tmp", and two long names
    // that differ only at the end must still get different places.
    const name = 'Ж'.repeat(200);
    expect(new TextEncoder().encode(`${await place(name)}.tmp`).length).toBeLessThan(256);
    expect(await place(name)).not.toBe(await place(`${name}!`));
  });

  it('does not grow when a stored file is uploaded again under its name', () => {
    const first = id('/pluginfile.php/1/a/b/notes.pdf');
    // The name already ends in an underscore and 32 digits, so the id must come out unchanged
    // instead of getting a second set of digits.
    expect(id(`/pluginfile.php/1/a/b/${first}.pdf`)).toBe(first);
  });
});
