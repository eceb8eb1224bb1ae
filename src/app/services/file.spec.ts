/*
 * Checks path handling, reads, writes, moves and cleanup of the file service by running real
 * operations under `tmp` and reading the results back. Before each test in the first suite, the
 * emulator helper is loaded and then the temporary folder is cleared, so tests share no files.
 * Most expectations compare sizes, contents or whole listings rather than calls. The last suite
 * sets up an iOS client instead and only converts an address, so it needs neither step.
 */
import { TestBed } from '@angular/core/testing';
import { CoreEmulatorHelperProvider } from '@/core/emulator/emulator-helper';
import { CoreFile } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { setUpClient } from '@testing/client';
import { nativeApp } from '@testing/device';
import { CoreFileProvider } from './file';

/**
 * Sorted, so that expectations don't depend on the order in which the file system lists entries.
 */
const names = async (path: string): Promise<string[]> =>
  (await CoreFile.instance.getDirectoryContents(path)).map((entry) => entry.name).sort();

describe('CoreFile', () => {
  setUpClient();

  // A function, because the body of `describe` runs before any `beforeEach` has set up the
  // injector.
  const files = (): CoreFileProvider => CoreFile.instance;
  beforeEach(async () => {
    await TestBed.inject(CoreEmulatorHelperProvider).load();
    await files().clearTmpFolder();
  });

  it.each([
    ['notes.txt', '', 'notes.txt'],
    ['/notes.txt', '', 'notes.txt'],
    ['a/b/notes.txt', 'a/b', 'notes.txt'],
    ['a/b/', 'a/b', ''],
  ])('splits "%s" into folder "%s" and name "%s"', (path, directory, name) => {
    expect(files().getFileAndDirectoryFromPath(path)).toEqual({ directory, name });
  });

  it('knows what lies outside', () => {
    // Relative paths count as inside, the empty one included; an absolute address must begin with
    // the base path.
    const inside = ['', 'tmp/photo.jpg', `${files().getBasePathInstant()}tmp/photo.jpg`];
    const outside = ['file:///elsewhere/photo.jpg', 'FILE:///elsewhere/photo.jpg'];
    expect([...inside, ...outside].map((path) => files().isPathInAppFolder(path))).toEqual([
      true,
      true,
      true,
      false,
      false,
    ]);
  });

  it('creates what is missing on the way, and keeps what is there', async () => {
    // The doubled slash, the umlaut and the bare percent sign must all survive: decoding this name
    // as a URI component would throw.
    await files().writeFile('/tmp//a/b/Übung 100%.txt', 'first');
    await files().createFile('tmp/a/b/Übung 100%.txt');
    expect(await files().readFile('tmp/a/b/Übung 100%.txt')).toBe('first');
    // With `true` an existing file is an error, and code 12 is the file plugin's "path exists".
    await expect(files().createFile('tmp/a/b/Übung 100%.txt', true)).rejects.toMatchObject({ code: 12 });
    expect(await files().getDirectorySize('tmp')).toBe(5);
    await files().createDir('tmp/a/empty');
    expect(await files().getDirectorySize('tmp/a/empty')).toBe(0);
  });

  it('takes the address of an entry wherever it takes a path', async () => {
    const entry = await files().writeFile('tmp/作业 #1.json', '{"a":1}');
    const url = entry.toURL();
    expect(await files().readFile(url, CoreFileProvider.FORMATJSON)).toEqual({ a: 1 });
    await files().writeFile(url, '!', true);
    // The third argument appended: 7 bytes of JSON plus "!" make 8.
    expect(await files().getFileSize(url)).toBe(8);
    await files().moveFile(url, 'tmp/作业 #2.json');
    await files().copyExternalFile((await files().getFile('tmp/作业 #2.json')).toURL(), 'tmp/copies/ü.json');
    await files().removeExternalFile((await files().getFile('tmp/copies/ü.json')).toURL());
    expect([await names('tmp'), await names('tmp/copies')]).toEqual([['copies', '作业 #2.json'], []]);
  });

  it('finds a file whose name is given as in an address', async () => {
    await files().writeFile('tmp/ü b.txt', 'x');
    // No file has this literal name, so it is decoded to "ü b.txt".
    await files().copyFile('tmp/%C3%BC%20b.txt', 'tmp/c.txt');
    await files().removeFile('tmp/%C3%BC%20b.txt');
    expect(await names('tmp')).toEqual(['c.txt']);
    await expect(files().removeFile('tmp/missing.txt')).rejects.toMatchObject({ code: 1 });
  });

  // `null` parses without error, yet counts as a failure just like broken text.
  it.each(['null', '{broken'])('refuses to read %s as JSON', async (content) => {
    await files().writeFile('tmp/a.json', content);
    await expect(files().readFile('tmp/a.json', CoreFileProvider.FORMATJSON)).rejects.toThrow(
      'Error parsing JSON file: tmp/a.json',
    );
    // Rejects with a bare string, whereas `readFile` rejects with an error object that names the
    // path.
    await expect(files().readFileData(new Blob([content]), CoreFileProvider.FORMATJSON)).rejects.toBe(
      'Error parsing JSON file.',
    );
  });

  it('writes large data with progress, from any place on', async () => {
    const data = new Blob([new Uint8Array(2.5 * 1048576)]);
    const loaded: number[] = [];
    await files().writeFileDataInFile(data, 'tmp/a', (progress) => loaded.push(progress.loaded));
    await files().writeFileDataInFile(data, 'tmp/a', (progress) => loaded.push(progress.loaded), 2097152, true);
    // Progress comes per 1048576 bytes and counts from the start of the data. The second call
    // starts at 2097152, so its single chunk of 524288 reports 2621440 at once.
    expect(loaded).toEqual([1048576, 2097152, 2621440, 2621440]);
    expect(await files().getFileSize('tmp/a')).toBe(2621440 + 524288);
    await files().writeFileDataInFile(new Blob([]), 'tmp/a', (progress) => expect(progress.total).toBe(0));
    expect(await files().getFileSize('tmp/a')).toBe(0);
  });

  it('replaces text as it stands', async () => {
    await files().writeFile('tmp/a', 'axb a.b');
    // As a pattern, "a.b" would match "axb" first, and `$&` would expand to the match.
    await files().replaceInFile('tmp/a', 'a.b', "$&$'");
    expect(await files().readFile('tmp/a')).toBe("axb $&$'");
  });

  // The first case is decoded, gets a lowercase extension and skips two taken names, compared
  // without regard to case. "report.final" shows that an unknown ending stays part of the name
  // when a default extension is given.
  it.each([
    ['My%20Notes.PDF', undefined, 'My Notes(2).pdf'],
    ['Photo.JPG', undefined, 'Photo.jpg'],
    ['notes', 'txt', 'notes.txt'],
    ['report.final', 'txt', 'report.final.txt'],
    ['a#b?.txt', undefined, 'a_b_.txt'],
  ])('finds a free name for "%s"', async (name, extension, free) => {
    await files().writeFile('tmp/my notes.pdf', '');
    await files().writeFile('tmp/My Notes(1).pdf', '');
    expect(await files().getUniqueNameInFolder('tmp', name, extension)).toBe(free);
  });

  it('removes what is no longer used', async () => {
    const used = await files().writeFile('tmp/a', '');
    await files().writeFile('tmp/b', '');
    await files().writeFile('tmp/c/d', '');
    await files().removeUnusedFiles('tmp', [used]);
    // A folder that doesn't exist must not make the call reject.
    await files().removeUnusedFiles('tmp/missing', []);
    expect((await names('tmp')).includes('b')).toBe(false);
  });
});

describe('CoreFile on iOS', () => {
  setUpClient(nativeApp('ios'));

  it("gives back the platform's address of a file that the web view has loaded", () => {
    const converted = `${CoreConstants.CONFIG.ioswebviewscheme}://localhost/_app_file_/var/photo.jpg`;
    expect(CoreFile.instance.unconvertFileSrc(converted)).toBe('file:///var/photo.jpg');
  });
});
