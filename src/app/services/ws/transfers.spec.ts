import { CoreCanceledError } from '@/classes/errors';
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

  const upload = (
    name: string,
    onProgress?: CoreWSProgressCallback,
    signal?: AbortSignal,
  ): ReturnType<typeof CoreWS.instance.uploadFile> =>
    CoreWS.instance.uploadFile(
      `transfers/${name}`,
      { fileName: name },
      { siteUrl: demo.url, wsToken: token },
      onProgress,
      signal,
    );
  const download = (
    path: string,
    addExtension?: boolean,
    onProgress?: CoreWSProgressCallback,
    signal?: AbortSignal,
  ): Promise<CoreWSDownloadResult> =>
    CoreWS.instance.downloadFile(url, `transfers/${path}`, addExtension, onProgress, signal);
  const names = async (): Promise<string[]> =>
    (await CoreFile.instance.getDirectoryContents('transfers')).map(({ name }) => name).sort();

  it('arrive whole, and tell how far they are', async () => {
    const sent: number[] = [];
    await expect(upload('essay.txt', ({ loaded }) => sent.push(loaded))).resolves.toMatchObject({
      filename: 'essay.txt',
      filearea: 'draft',
    });
    expect(sent.at(-1)).toBeGreaterThanOrEqual(SIZE);

    const received: number[] = [];
    const entry = await download('copy', true, ({ loaded }) => received.push(loaded));
    expect(entry).toMatchObject({ path: 'transfers/copy.txt', extension: 'txt' });
    expect(received.at(-1)).toBe(SIZE);
    expect((await entry.file()).size).toBe(SIZE);
  });

  it.each([
    ['report.pdf', 'copy', 'copy.pdf'],
    ['report.docx', 'copy.gdoc', 'copy.docx'],
    ['data.json', 'copy.gdoc', 'copy.gdoc'],
    ['data.json', 'copy', 'copy.json'],
    ['report.pdf', 'copy.txt', 'copy.txt'],
  ])('%s, stored as %s, becomes %s', async (source, path, expected) => {
    await CoreFile.instance.writeFile(`transfers/${source}`, 'x');
    const { itemid, filename } = await upload(source);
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
    expect(await names()).toEqual(['copy.txt', 'essay.txt']);
  });

  it('can be stopped', async () => {
    await demo.control({ faults: [{ kind: 'silence', times: 0 }] });
    const stop = new AbortController();
    const transfers = [
      upload('essay.txt', undefined, stop.signal),
      download('copy.txt', false, undefined, stop.signal),
    ];
    await eventually(async () => expect((await demo.requests()).length).toBeGreaterThanOrEqual(4));
    stop.abort();
    await expect(transfers[0]).rejects.toBeInstanceOf(CoreCanceledError);
    await expect(transfers[1]).rejects.toMatchObject({ code: 4 });

    const atOnce = new AbortController();
    const early = upload('essay.txt', undefined, atOnce.signal);
    atOnce.abort();
    await expect(early).rejects.toBeInstanceOf(CoreCanceledError);
  });

  it('are never reported as uploaded when the site stored nothing', async () => {
    await demo.control({ settings: { uploads: false } });
    await expect(upload('essay.txt')).rejects.toHaveProperty('errorcode');
    await demo.control({ faults: [{ kind: 'html', path: 'upload' }] });
    await expect(upload('essay.txt')).rejects.toThrow("doesn't understand");
  });
});
