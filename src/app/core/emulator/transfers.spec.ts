/*
 * Moves real files between a demo site and the browser's storage and compares names, content,
 * progress and errors. Each test begins without the folder "area", without faults at the site and
 * with a new sign-in. Downloads mostly run through one helper that creates the target first and
 * passes on its address, so a name is escaped on the way and must come out unchanged in the
 * listing. The archive tests build on that helper and unpack what it fetched.
 */
import { FileTransferError } from '@/device/file-transfer';
import { CoreFile } from '@/singletons/companions';
import { File, FileTransfer, Zip } from '@/singletons/platform';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { SiteFolder, expectPattern, siteFile } from '@testing/site-files';
import { FileMock } from './file';

describe('between the site and the files of the browser', () => {
  setUpClient();

  const site = demoSite();
  let token: string;
  beforeEach(async () => {
    // The root's address becomes the base of the relative paths that the tests use.
    CoreFile.instance.setHTMLBasePath(await (File.instance as FileMock).load());
    // The folder may not exist yet, so a failure to remove it is no failure of the test.
    await CoreFile.instance.removeDir('area').catch(() => undefined);
    // Clears here and not at the end of a test, so that faults left by one that failed halfway
    // can't disturb the sign-in below.
    await site.control({ clearFaults: true });
    ({ token } = await site.signIn());
  });

  // Reads the token when called, so it works only inside a test, after the sign-in.
  const urlOf = (folder: number, name: string, path?: string): string =>
    `${siteFile(site, folder, name, path).fileurl}?token=${token}`;

  async function download(url: string, path: string): Promise<Blob> {
    // The file has to exist before the transfer, since its entry supplies the address to write to.
    const target = await CoreFile.instance.createFile(path);
    await FileTransfer.instance.create().download(url, target.toURL());
    return (await CoreFile.instance.getFile(path)).file();
  }

  // Each name breaks when it is escaped too little or decoded too often: "#" and "?" would cut an
  // address short, "100% sure" is no valid escape, and "%41.txt" would turn into "A.txt".
  it.each(['Übung.txt', '作业.txt', '100% sure.txt', 'chapter #2.txt', 'why? & how+.txt', '%41.txt'])(
    'downloads "%s" into a file of that name',
    async (name) => {
      const content = await download(urlOf(SiteFolder.AWKWARD_NAMES, name), `area/${name}`);
      expect(content.size).toBeGreaterThan(10);
      expect((await CoreFile.instance.getDirectoryContents('area')).map((entry) => entry.name)).toEqual([name]);
    },
  );

  it('downloads a large file whole, and tells how far it is', async () => {
    const transfer = FileTransfer.instance.create();
    const loaded: number[] = [];
    transfer.onProgress((progress) => loaded.push(progress.loaded));
    const target = await CoreFile.instance.createFile('area/large.bin');
    const entry = await transfer.download(urlOf(SiteFolder.SIZES, '25 MB.bin'), target.toURL());

    await expectPattern(await entry.file(), 25 * 1024 * 1024, 3);
    // The last report must be the whole size, 26214400 bytes.
    expect(loaded.at(-1)).toBe(25 * 1024 * 1024);
  });

  it('tells why a download fails', async () => {
    // Turns the expected rejection into a value. Both handlers sit in one then(), so the error of
    // expect.fail() isn't caught by the second and still fails the test.
    const failure = (url: string): Promise<FileTransferError> =>
      download(url, 'area/file').then(
        () => expect.fail('it should fail'),
        (error) => error,
      );

    // The error has to name the address exactly as it was asked for, and a JSON answer arrives as
    // an object in body.
    const refused = urlOf(SiteFolder.SIZES, 'empty.txt').replace(token, 'wrong');
    expect(await failure(refused)).toMatchObject({
      code: -1,
      source: refused,
      http_status: 403,
      body: { errorcode: 'invalidtoken' },
    });
    const page = `${site.url}/demo-of-nothing`;
    // An answer that isn't JSON stays plain text in body.
    expect(await failure(page)).toMatchObject({ code: -1, http_status: 404, body: 'Not Found', exception: '' });

    await site.control({ faults: [{ kind: 'cut', path: '/21002/' }] });
    // A connection that breaks off counts as having no status, which is told as 0.
    expect(await failure(urlOf(SiteFolder.SIZES, '1 MB.bin'))).toMatchObject({ code: -1, http_status: 0 });

    const transfer = FileTransfer.instance.create();
    const target = (await CoreFile.instance.createFile('area/aborted')).toURL();
    // The site keeps silent, so the transfer is still running when it is aborted after 100 ms.
    await site.control({ faults: [{ kind: 'silence', path: '/21002/' }] });
    const download1 = transfer.download(urlOf(SiteFolder.SIZES, '1 MB.bin'), target);
    setTimeout(() => transfer.abort(), 100);
    await expect(download1).rejects.toMatchObject({ code: FileTransferError.ABORT_ERR, http_status: 0 });
  });

  it('sends a name and password in the address as a header', async () => {
    const asked = vi.spyOn(window, 'fetch');
    const url = urlOf(SiteFolder.SIZES, 'empty.txt');
    // fetch() refuses an address that holds a name and password. They must move to the header, and
    // the address asked for must be the one without them.
    await download(url.replace('://', '://someone:pass@'), 'area/file');
    const headers = { Authorization: `Basic ${btoa('someone:pass')}` };
    expect(asked).toHaveBeenCalledWith(url, expect.objectContaining({ headers }));
    vi.restoreAllMocks();
  });

  it('says by a name that callers know that the storage is full', async () => {
    // The prototype is shared by the whole page, so the real method is kept and put back in the
    // finally block, even when the expectation fails.
    const write = FileSystemFileHandle.prototype.createWritable;
    FileSystemFileHandle.prototype.createWritable = async () => {
      throw new DOMException('full', 'QuotaExceededError');
    };
    try {
      await expect(download(urlOf(SiteFolder.SIZES, '1 MB.bin'), 'area/file')).rejects.toMatchObject({
        exception: 'EDQUOT',
      });
    } finally {
      FileSystemFileHandle.prototype.createWritable = write;
    }
  });

  it('uploads a file under its name, whatever its letters, with the fields beside it', async () => {
    await CoreFile.instance.writeFile('area/作业.txt', 'my answer');
    const transfer = FileTransfer.instance.create();
    const progress: number[] = [];
    transfer.onProgress(({ loaded }) => progress.push(loaded));

    const result = await transfer.upload('area/作业.txt', `${site.url}/webservice/upload.php`, {
      fileKey: 'file',
      fileName: '作业.txt',
      httpMethod: 'post',
      headers: { 'Content-Type': 'text/plain', Connection: 'close' },
      params: { token, filearea: 'draft', itemid: 0 },
    });
    // "my answer" has 9 bytes; bytesSent counts the file alone.
    expect(result).toMatchObject({ bytesSent: 9, responseCode: 200 });
    expect(result.headers['content-type']).toContain('application/json');
    expect(JSON.parse(result.response)[0]).toMatchObject({ filename: '作业.txt' });
    // Progress counts the whole request body, with the fields and the separators around the file,
    // and so ends above 9.
    expect(progress.at(-1)).toBeGreaterThan(9);
  });

  describe('an archive', () => {
    // Mixes both forms of address: the archive's comes escaped from toURL(), the target is the
    // base path with a plain name behind it, blank and umlaut included.
    async function unzip(name: string, onProgress?: (loaded: number, total: number) => void): Promise<number> {
      await download(urlOf(SiteFolder.ARCHIVES, name), 'area/Übung 1.zip');
      const archive = await CoreFile.instance.getFile('area/Übung 1.zip');
      const target = `${CoreFile.instance.getBasePathInstant()}area/Übung 1`;
      return Zip.instance.unzip(archive.toURL(), target, ({ loaded, total }) => onProgress?.(loaded, total));
    }
    // Sorted, so that the tests don't depend on the order in which the storage lists its entries.
    const names = async (path: string): Promise<string[]> =>
      (await CoreFile.instance.getDirectoryContents(path)).map((entry) => entry.name).sort();

    it('is unpacked with all its folders', async () => {
      const progress: string[] = [];
      expect(await unzip('package.zip', (loaded, total) => progress.push(`${loaded}/${total}`))).toBe(0);
      // Progress counts entries of the archive, not bytes: one report for each of the six.
      expect(progress).toEqual(['1/6', '2/6', '3/6', '4/6', '5/6', '6/6']);
      expect(await names('area/Übung 1')).toEqual(['data', 'index.html', 'style']);
      expect(await names('area/Übung 1/data')).toEqual(['empty', 'level 1', '作.txt']);
      expect(await CoreFile.instance.readFile('area/Übung 1/data/level 1/level 2/Tiefe Wörter.txt')).toBe('nested');
    });

    it('lands in the folder that was asked for, also when its name looks escaped', async () => {
      await download(urlOf(SiteFolder.ARCHIVES, 'package.zip'), 'area/package.zip');
      await CoreFile.instance.unzipFile('area/package.zip', 'area/50%25 off');
      // Decoding the target's name would have made the folder "50% off".
      expect(await names('area')).toEqual(['50%25 off', 'package.zip']);
      expect(await names('area/50%25 off')).toEqual(['data', 'index.html', 'style']);
    });

    it('without content leaves no trace', async () => {
      expect(await unzip('empty.zip')).toBe(0);
      // Success, yet the target folder was not even created; only the archive lies there.
      expect(await names('area')).toEqual(['Übung 1.zip']);
    });

    it('that is broken, or climbs out of its folder, is refused before anything is written', async () => {
      // A refused archive is answered with -1 and not with a rejection, so the listing below has
      // to show that nothing was unpacked.
      expect(await unzip('broken.zip')).toBe(-1);
      expect(await unzip('climbing.zip')).toBe(-1);
      expect(await names('area')).toEqual(['Übung 1.zip']);
    });
  });
});
