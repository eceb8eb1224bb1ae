/*
 * Sends files to a demo site and back through CoreWS, and checks both the outcomes and what is
 * left in the device's file area. Before each test an essay is written and uploaded, and the
 * shared address then points at the site's copy, so downloads depend on that first upload. The
 * helpers read the shared site, token and address when they are called, so a test may change the
 * address first. Failures are arranged through the demo site's controls.
 */
import { FileTransferError } from '@/device/file-transfer';
import type { CoreWSDownloadResult, CoreWSProgressCallback } from '@/services/ws';
import { CoreEmulatorHelperProvider } from '@/core/emulator/emulator-helper';
import { CoreFile, CoreWS } from '@/singletons/companions';
import { TestBed } from '@angular/core/testing';
import { setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';

const SIZE = 3_000_000;

describe('files on their way', () => {
  setUpClient();

  let demo: DemoSite;
  let token: string;
  let url: string;

  beforeEach(async () => {
    await TestBed.inject(CoreEmulatorHelperProvider).load();
    demo = demoSite();
    ({ token } = await demo.signIn());
    await CoreFile.instance.writeFile('transfers/essay.txt', 'a'.repeat(SIZE));
    const { contextid, itemid, filename } = await upload('essay.txt');
    url = `${demo.url}/webservice/pluginfile.php/${contextid}/user/draft/${itemid}/${filename}?token=${token}`;
  });

  afterEach(() => CoreFile.instance.removeDir('transfers'));

  const upload = (name: string, onProgress?: CoreWSProgressCallback): ReturnType<typeof CoreWS.instance.uploadFile> =>
    CoreWS.instance.uploadFile(
      `transfers/${name}`,
      { fileName: name },
      { siteUrl: demo.url, wsToken: token },
      onProgress,
    );
  const download = (
    path: string,
    addExtension?: boolean,
    onProgress?: CoreWSProgressCallback,
  ): Promise<CoreWSDownloadResult> => CoreWS.instance.downloadFile(url, `transfers/${path}`, addExtension, onProgress);
  const names = async (): Promise<string[]> =>
    (await CoreFile.instance.getDirectoryContents('transfers')).map(({ name }) => name).sort();

  it('arrive whole, and tell how far they are', async () => {
    const sent: number[] = [];
    await expect(upload('essay.txt', ({ loaded }) => sent.push(loaded))).resolves.toMatchObject({
      filename: 'essay.txt',
      filearea: 'draft',
    });
    // An upload carries form fields besides the file, so its count may pass SIZE; the download
    // below must end on exactly SIZE.
    expect(sent.at(-1)).toBeGreaterThanOrEqual(SIZE);

    const received: number[] = [];
    const entry = await download('copy', true, ({ loaded }) => received.push(loaded));
    expect(entry).toMatchObject({ path: 'transfers/copy.txt', extension: 'txt' });
    expect(received.at(-1)).toBe(SIZE);
    expect((await entry.file()).size).toBe(SIZE);
  });

  // The stored name wins unless its extension is missing or doubtful: "copy.txt" stays although a
  // PDF arrives, while "copy.gdoc" becomes "copy.docx". JSON doesn't replace even a doubtful
  // extension, and "copy.ipynb" must not get its ending twice.
  it.each([
    ['report.pdf', 'copy', 'copy.pdf'],
    ['report.docx', 'copy.gdoc', 'copy.docx'],
    ['data.json', 'copy.gdoc', 'copy.gdoc'],
    ['data.json', 'copy', 'copy.json'],
    ['report.pdf', 'copy.txt', 'copy.txt'],
    ['notebook.ipynb', 'copy', 'copy.ipynb'],
    ['notebook.ipynb', 'copy.ipynb', 'copy.ipynb'],
  ])('%s, stored as %s, becomes %s', async (source, path, expected) => {
    await CoreFile.instance.writeFile(`transfers/${source}`, 'x');
    const { itemid, filename } = await upload(source);
    // Swaps the last two path segments, draft item and file name, and keeps the context and token
    // of the essay's address.
    url = url.replace(/[^/]+\/[^/]+\?/, `${itemid}/${filename}?`);
    expect(await download(path, true)).toMatchObject({
      path: `transfers/${expected}`,
      extension: expected.split('.')[1],
    });
  });

  it('leave the stored copy alone when they break off', async () => {
    await CoreFile.instance.writeFile('transfers/copy.txt', 'old');
    await demo.control({ faults: [{ kind: 'cut', path: 'pluginfile', times: 0 }] });
    await expect(download('copy.txt')).rejects.toMatchObject({ code: expect.any(Number) });
    expect(await CoreFile.instance.readFile('transfers/copy.txt')).toBe('old');
    // The partial download is written to "copy.txt.tmp", which would be listed here if the failure
    // had not removed it.
    expect(await names()).toEqual(['copy.txt', 'essay.txt']);
  });

  it('break off when the site has fallen silent', async () => {
    await demo.control({ faults: [{ kind: 'silence', times: 0 }], clearRequests: true });
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    try {
      // Settling both together handles each rejection at once. The fake timers must be in place by
      // now, since each transfer sets its silence timer as it starts.
      const outcomes = Promise.allSettled([upload('essay.txt'), download('copy.txt')]);
      // Time may move only once both transfers are under way; the setup's own requests were
      // cleared above.
      await eventually(async () => expect(await demo.requests()).toHaveLength(2));
      vi.advanceTimersByTime(120_000);
      // An upload turns the connection error into a translated message, whereas a download passes
      // it on with its code.
      expect(await outcomes).toMatchObject([
        { reason: { message: expect.stringContaining("isn't responding") } },
        { reason: { code: FileTransferError.CONNECTION_ERR } },
      ]);
    } finally {
      vi.useRealTimers();
    }
  });

  it('are never reported as uploaded when the site stored nothing', async () => {
    await demo.control({ settings: { uploads: false } });
    await expect(upload('essay.txt')).rejects.toHaveProperty('errorcode');
    await demo.control({ faults: [{ kind: 'html', path: 'upload' }] });
    await expect(upload('essay.txt')).rejects.toThrow("doesn't understand");
    await demo.control({ faults: [{ kind: 'status', status: 413, path: 'upload' }] });
    await expect(upload('essay.txt')).rejects.toThrow('too large');
  });
});
