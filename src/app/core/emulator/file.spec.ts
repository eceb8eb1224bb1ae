/*
 * Exercises the app's file layer through its device interface, on storage of the browser itself.
 * Before each test the folder "area" is emptied and made anew, and the tests keep their files in
 * it. They check a written file from two sides: through the methods that read and list, and
 * through its address, as a request, a tab or a frame loads it. Failures are mostly compared by
 * their numeric codes, which callers share with real devices.
 */
import { DeviceFile, FileError } from '@/device/file';
import { File } from '@/singletons/platform';
import { setUpClient } from '@testing/client';
import { eventually } from '@testing/eventually';
import { FileMock } from './file';

describe('the files of a browser', () => {
  setUpClient();

  let files: DeviceFile;
  let root: string;
  beforeEach(async () => {
    files = File.instance;
    root = await (files as FileMock).load();
    // Fails when there is no such folder yet, which is fine. If it fails for another reason, the
    // next line reports it, since createDir with false refuses a folder that exists.
    await files.removeRecursively(root, 'area').catch(() => undefined);
    await files.createDir(root, 'area', false);
  });

  // A function, because root gets its value only in beforeEach. It ends in a slash, so names
  // follow it directly.
  const area = (): string => `${root}area`;
  // Turns a failure into its code and a success into a text, so work that wrongly succeeds can't
  // pass for a failure.
  const code = (work: Promise<unknown>): Promise<unknown> =>
    work.then(
      () => 'no failure',
      (error: FileError) => error.code,
    );

  it.each(['ü.txt', '作业.txt', '100%.txt', '50%25.txt', 'a#b?c&d.txt', 'two words.txt', "it's (1) [x].txt"])(
    'keeps "%s" under an address that finds it again and loads it',
    async (name) => {
      const entry = await files.writeFile(area(), name, name);

      expect((await files.resolveLocalFilesystemUrl(entry.toURL())).fullPath).toBe(`/area/${name}`);
      // The same path joined by hand, with its name unescaped. Decoding it as it stands would turn
      // "50%25.txt" into "50%.txt", and "100%.txt" holds no valid escape at all.
      expect((await files.resolveLocalFilesystemUrl(`${area()}/${name}`)).fullPath).toBe(`/area/${name}`);
      expect(await (await fetch(entry.toURL())).text()).toBe(name);
      expect((await files.listDir(root, 'area')).map((found) => found.name)).toEqual([name]);

      await files.removeFile(area(), name);
      expect(await files.listDir(root, 'area')).toEqual([]);
    },
  );

  it('takes "%20" in a name for a blank, and no other escape', async () => {
    await files.createFile(area(), 'a%20b%41', false);
    expect((await files.listDir(root, 'area'))[0].name).toBe('a b%41');
    // The name as it was given finds the file too, since it is changed in the same way here as on
    // creation.
    await files.removeFile(area(), 'a%20b%41');
  });

  it('writes new files, replaces whole contents and appends', async () => {
    const read = (): Promise<string> => files.readAsText(area(), 'notes.txt');

    await files.writeFile(area(), 'notes.txt', 'a long first text');
    expect(await code(files.writeFile(area(), 'notes.txt', 'x'))).toBe(FileError.PATH_EXISTS_ERR);
    await files.writeFile(area(), 'notes.txt', 'short', { replace: true });
    // Without cutting off the old contents this would read "shortg first text".
    expect(await read()).toBe('short');
    await files.writeFile(area(), 'notes.txt', ' and more', { append: true });
    expect(await read()).toBe('short and more');
    await files.writeFile(area(), 'notes.txt', '', { replace: true });
    expect(await read()).toBe('');
    expect(await code(files.writeFile(area(), 'missing.txt', 'x', { append: true }))).toBe(FileError.NOT_FOUND_ERR);
  });

  it('writes a large file in pieces, and serves its parts to players', async () => {
    const size = 2.5 * 1024 * 1024;
    // 251 doesn't divide the piece size: 1048576 % 251 is 149. A piece written at the wrong place
    // would therefore change the values found at a position.
    const bytes = new Uint8Array(size).map((_, index) => index % 251);
    const pieces: number[] = [];
    const entry = await files.writeFile(area(), 'film.mp4', new Blob([bytes]), { onProgress: (n) => pieces.push(n) });
    expect(pieces).toEqual([1048576, 2097152, size]);

    // Gives the status, the range served, and the first two bytes followed by the length of the
    // body.
    const load = async (range: string): Promise<[number, string | null, number[]]> => {
      const response = await fetch(entry.toURL(), { headers: { range } });
      const body = new Uint8Array(await response.arrayBuffer());
      return [response.status, response.headers.get('content-range'), [...body.slice(0, 2), body.length]];
    };
    // Both ends of a range belong to it, so this is two bytes: 1000 % 251 = 247, then 248.
    expect(await load('bytes=1000-1001')).toEqual([206, `bytes 1000-1001/${size}`, [247, 248, 2]]);
    expect(await load(`bytes=${size - 2}-`)).toEqual([
      206,
      `bytes ${size - 2}-${size - 1}/${size}`,
      [...bytes.slice(-2), 2],
    ]);
    // Without a start, the number counts from the end: the last two bytes.
    expect(await load('bytes=-2')).toEqual([206, `bytes ${size - 2}-${size - 1}/${size}`, [...bytes.slice(-2), 2]]);
    // Positions start at 0, so size is one past the last byte and nothing can be served.
    expect((await load(`bytes=${size}-`))[0]).toBe(416);
    expect((await fetch(entry.toURL())).headers.get('content-type')).toBe('video/mp4');
  });

  // The second file has one byte for each letter. Its "Ü" is the single byte 220, which is not
  // valid UTF-8 before a "b", so one fixed encoding can't show both files.
  it.each([
    ['new.txt', new TextEncoder().encode('Übung für 作业')],
    ['old.txt', Uint8Array.from([...'Übung für'], (letter) => letter.charCodeAt(0))],
  ])('opens %s in a tab with the letters that were written', async (name, bytes) => {
    const entry = await files.writeFile(area(), name, new Blob([bytes]));
    const tab = window.open(entry.toURL());
    await eventually(() => expect(tab?.document.body?.textContent).toMatch(/^Übung für/));
    tab?.close();
  });

  it('never serves what lies beside the files, such as the databases', async () => {
    const storage = await navigator.storage.getDirectory();
    await storage.getFileHandle('secret', { create: true });
    expect((await fetch(`${root}../device/secret`)).status).toBe(404);
    // The browser resolves plain ".." before it sends a request. With the slash escaped, the dots
    // are no path segment of their own and arrive as written.
    expect((await fetch(`${root}%2e%2e%2fsecret`)).status).toBe(404);
    expect((await fetch(`${root}..%2Fsecret`)).status).toBe(404);
    await storage.removeEntry('secret');
  });

  // A tab reaches this page as its opener, a frame as its parent.
  const script = `<script>(opener || parent).postMessage({ origin }, '*')</script>`;
  it.each([
    ['page.html', script],
    ['page.xhtml', `<html xmlns="http://www.w3.org/1999/xhtml">${script}</html>`],
    ['picture.svg', `<svg xmlns="http://www.w3.org/2000/svg">${script}</svg>`],
  ])("gives %s no rights of the app, in a tab or a frame: it may be anybody's work", async (name, content) => {
    const entry = await files.writeFile(area(), name, new Blob([content]));
    // Object() lets "in" work on messages that are plain values, where it would throw otherwise.
    const origin = (): Promise<string> =>
      new Promise((resolve) =>
        addEventListener('message', ({ data }) => 'origin' in Object(data) && resolve(data.origin)),
      );
    const tab = window.open(entry.toURL());
    // The text "null" is how a page with an opaque origin names it; such a page can't reach the
    // app's storage.
    expect(await origin()).toBe('null');
    tab?.close();

    // The frame gets no sandbox attribute, so the limits have to come with the served file.
    const frame = document.createElement('iframe');
    frame.src = entry.toURL();
    document.body.append(frame);
    expect(await origin()).toBe('null');
    frame.remove();
  });

  it('finds nothing left to remove where others are faster', async () => {
    for (let round = 0; round < 20; round++) {
      await files.writeFile(area(), 'shared.png', 'of two pages');
      const codes = await Promise.all([1, 2, 3, 4].map(() => code(files.removeFile(area(), 'shared.png'))));
      // One call wins and the others get NOT_FOUND_ERR, which is 1. Sorting compares as text, so
      // the digits come first.
      expect(codes.toSorted()).toEqual([1, 1, 1, 'no failure']);
    }
  });

  it('copies and moves files and folders, into folders too', async () => {
    await files.createDir(area(), 'from', false);
    await files.createDir(area(), 'to', false);
    await files.writeFile(`${area()}/from`, 'ü.txt', 'new');
    // Longer than "new", so leftovers of it would show after the move.
    await files.writeFile(`${area()}/to`, 'ü.txt', 'a much longer old one');

    await files.copyFile(root, 'area/from/ü.txt', root, 'area/copy.txt');
    await files.moveFile(`${area()}/from`, 'ü.txt', area(), 'to/ü.txt');
    expect(await files.readAsText(`${area()}/to`, 'ü.txt')).toBe('new');
    expect(await files.listDir(area(), 'from')).toEqual([]);

    // Onto itself: the file must survive.
    await files.moveFile(area(), 'copy.txt', area(), 'copy.txt');
    // An empty new name keeps the old one, so this too is a copy onto itself.
    await files.copyFile(area(), 'copy.txt', area(), '');
    expect(await files.readAsText(area(), 'copy.txt')).toBe('new');

    expect(await code(files.moveDir(area(), 'to', `${area()}/to`, 'inside'))).toBe(FileError.INVALID_MODIFICATION_ERR);
    await files.moveDir(area(), 'to', `${area()}/from`, 'moved');
    expect(await files.readAsText(`${area()}/from/moved`, 'ü.txt')).toBe('new');
    expect(await code(files.checkDir(area(), 'to'))).toBe(FileError.NOT_FOUND_ERR);
  });

  it('leaves no empty file behind when the device is full', async () => {
    await files.writeFile(area(), 'essay.txt', 'mine');
    await files.writeFile(area(), 'old.txt', 'old');
    // Handles can still be created, which makes an empty file; only opening it for writing fails.
    vi.spyOn(FileSystemFileHandle.prototype, 'createWritable').mockRejectedValue(
      new DOMException('', 'QuotaExceededError'),
    );
    const failures = [
      code(files.copyFile(area(), 'essay.txt', area(), 'copy.txt')),
      code(files.copyFile(area(), 'essay.txt', area(), 'old.txt')),
      code(files.writeFile(area(), 'new.txt', 'new', { replace: true })),
    ];
    expect(await Promise.all(failures)).toEqual(failures.map(() => FileError.QUOTA_EXCEEDED_ERR));
    vi.restoreAllMocks();
    // Cleaning up must remove just the files that the failed calls created: old.txt was a target
    // too, but existed before.
    expect((await files.listDir(root, 'area')).map(({ name }) => name).sort()).toEqual(['essay.txt', 'old.txt']);
    expect(await files.readAsText(area(), 'old.txt')).toBe('old');
  });

  it('tells why it fails by the codes of the device', async () => {
    await files.createDir(area(), 'folder', false);
    await files.createFile(area(), 'folder/file', false);

    expect(await code(files.readAsText(area(), 'missing'))).toBe(FileError.NOT_FOUND_ERR);
    // A missing parent folder is not created along the way.
    expect(await code(files.createFile(area(), 'missing/file', true))).toBe(FileError.NOT_FOUND_ERR);
    expect(await code(files.createFile(area(), '..', true))).toBe(FileError.ENCODING_ERR);
    expect(await code(files.createDir(area(), 'folder', false))).toBe(FileError.PATH_EXISTS_ERR);
    expect(await code(files.createFile(area(), 'folder', true))).toBe(FileError.TYPE_MISMATCH_ERR);
    // Only an empty folder can be removed like this; removeRecursively takes the contents too.
    expect(await code(files.removeDir(area(), 'folder'))).toBe(FileError.INVALID_MODIFICATION_ERR);
    await expect(files.checkFile(area(), 'folder')).rejects.toMatchObject({ code: 13, message: 'input is not a file' });
    await expect(files.resolveDirectoryUrl(`${area()}/folder/file`)).rejects.toMatchObject({
      code: 13,
      message: 'input is not a directory',
    });
    // With true, a folder that exists is returned instead of refused as above.
    expect((await files.createDir(area(), 'folder', true)).fullPath).toBe('/area/folder');
  });

  it('reads bytes, binary text and data addresses', async () => {
    await files.writeFile(area(), 'b.png', new Uint8Array([0, 200, 255]).buffer);
    // One character for each byte, 200 being c8. Read as UTF-8, the bytes 200 and 255 would be
    // lost.
    expect(await files.readAsBinaryString(area(), 'b.png')).toBe('\u0000\u00c8\u00ff');
    expect(await files.readAsDataURL(area(), 'b.png')).toBe('data:image/png;base64,AMj/');
    expect([...new Uint8Array(await files.readAsArrayBuffer(area(), 'b.png'))]).toEqual([0, 200, 255]);
  });
});
