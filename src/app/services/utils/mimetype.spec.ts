/*
 * Pins down, mostly by tables, how a file's extension, type, icon, description and HTML are found.
 * The lookups differ in what they forgive: file names match in upper case too, while types and
 * bare extensions do not. Embedding also writes what it found to the file object that it is given.
 */
import type { DeviceFileEntry } from '@/device/file';
import { CoreMimetypeUtils } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import type { CoreEmbeddableFile } from './mimetype';

const hash = '0123456789abcdef0123456789abcdef';

describe('file types', () => {
  setUpClient();
  // Asked for at each use, because this body runs before the tests and their set-up hooks do.
  const types = () => CoreMimetypeUtils.instance;

  // Only the last part counts, so a.tar.gz gives gz. Plain objects inherit a member named
  // `constructor`, which must not pass for a known extension.
  it.each([
    ['notes', undefined, 'unknown'],
    ['photo.JPG', 'jpg', 'jpeg'],
    ['a.tar.gz', 'gz', 'archive'],
    ['clip.mp3?forcedownload=1', 'mp3', 'mp3'],
    ['archive.zip#frag', 'zip', 'archive'],
    [`report.pdf_${hash}`, 'pdf', 'pdf'],
    ['page.php', 'php', 'sourcecode'],
    ['file.', undefined, 'unknown'],
    ['.htaccess', undefined, 'unknown'],
    ['x.constructor', undefined, 'unknown'],
  ])('of the name %s', (name, extension, icon) => {
    expect(types().getFileExtension(name)).toBe(extension);
    expect(types().getFileIcon(name)).toBe(`assets/img/files/${icon}-64.png`);
  });

  // A fragment is harmless after a query, as in image.png?x=1#y, but file.pdf#page=2 gives no
  // extension here, unlike archive.zip#frag as a file name.
  it.each([
    ['https://s/File.PDF?forcedownload=1', 'pdf'],
    ['https://s/image.png?x=1#y', 'png'],
    ['https://s/file.pdf#page=2', undefined],
    ['https://s/pluginfile.php/5/user/icon/f1', undefined],
    ['https://s.example/a.c++', undefined],
  ])('of the address %s', (url, extension) => {
    expect(types().guessExtensionFromUrl(url)).toBe(extension);
  });

  // The 7 of release.7 is no known extension and stays, while a query or hash goes together with
  // the extension before it.
  it('removes only extensions that it knows', () => {
    const paths = ['dir/file.pdf?x=1', 'x.tar.gz', 'release.7', 'a', `a.PDF_${hash}`];
    expect(paths.map((path) => types().removeExtension(path))).toEqual(['dir/file', 'x.tar', 'release.7', 'a', 'a']);
  });

  // The address decides only if its extension fits the type: a.mp3 gives mp3, but a.ogg falls back
  // to m2a. A forced download says nothing of the content, so there the address alone counts.
  it.each([
    ['audio/mpeg', undefined, 'm2a'],
    ['audio/mpeg', 'https://s/a.mp3', 'mp3'],
    ['audio/mpeg', 'https://s/a.ogg', 'm2a'],
    ['image/jpeg; charset=x', undefined, 'jpeg'],
    ['IMAGE/JPEG', undefined, undefined],
    ['application/forcedownload', 'https://s/a.docx', 'docx'],
    ['application/x-forcedownload', undefined, undefined],
    [undefined, undefined, undefined],
  ])('gives a file of type %s at %s an extension', (mimetype, url, extension) => {
    expect(types().getExtension(mimetype, url)).toBe(extension);
  });

  it('knows types, groups and pictures', () => {
    expect(types().getExtensions('text/plain; charset=utf-8')).toHaveLength(42);
    expect(types().getMimeType('.mp4#t=5')).toBe('video/mp4');
    expect(types().getMimeType('.MP4')).toBeUndefined();
    expect(types().getMimetypeType('audio/mpeg')).toBe('audio');
    expect(types().getMimetypeIcon('application/octet-stream')).toBe('assets/img/files/unknown-64.png');
    expect(types().getMimetypeIcon('audio/mpeg')).toBe('assets/img/files/audio-64.png');
    expect(types().getExtensionIcon('PNG')).toBe('assets/img/files/unknown-64.png');
    expect(['mp3', 'svg', 'tif', 'ico', 'm2a'].filter((one) => types().canBeEmbedded(one))).toEqual(['mp3', 'svg']);
    expect(types().getGroupMimeInfo('web_image')).toEqual({
      extensions: ['bm', 'bmp', 'gif', 'jpe', 'jpeg', 'jpg', 'png', 'svg', 'svgz', 'x-png'],
      mimetypes: ['image/bmp', 'image/gif', 'image/jpeg', 'image/png', 'image/svg+xml'],
    });
    expect(types().getGroupMimeInfo('sourcecode', 'extensions')).toEqual([]);
    expect(types().getTranslatedGroupName('media_source')).toBe('media_source');
  });

  // A text is taken as a type and comes back unchanged if no description is found. In an object
  // the type goes before the name, so song.mp3 as text/plain is a text file.
  it.each([
    ['application/epub+zip', 'EPUB ebook'],
    [{ filename: 'photo.JPG' }, 'Image (JPEG)'],
    [{ filename: 'song.mp3', mimetype: 'text/plain' }, 'Text file'],
    ['text/plain; charset=utf-8', 'text/plain; charset=utf-8'],
    [{ filename: 'x.abcdef' }, ''],
    ['', ''],
  ])('describes %j', (file, description) => {
    expect(types().getMimetypeDescription(file)).toBe(description);
  });

  it('shows files with the elements of the web view', () => {
    const song: CoreEmbeddableFile = { filename: 'a "b".mp3', mimetype: 'audio/mp3', fileurl: 'https://s/a?x&y' };
    expect(types().getEmbeddedHtml(song)).toBe(
      '<audio controls title="a &quot;b&quot;.mp3" src="https://s/a?x&amp;y">' +
        '<source src="https://s/a?x&amp;y" type="audio/mp3"></audio>',
    );
    expect(song.embedType).toBe('audio');

    // The first extension of this type is one that browsers don't play.
    expect(types().getEmbeddedHtml({ filename: 'song.mp3', mimetype: 'audio/mpeg' })).toBe('');

    // The entry has no type, so it is derived from the name and written back to the same object.
    const entry = { name: 'photo.png', isFile: true, toURL: () => 'file:///photo.png' } as DeviceFileEntry;
    expect(types().getEmbeddedHtml(entry)).toBe('<img src="file:///photo.png">');
    expect(entry).toMatchObject({ mimetype: 'image/png', embedType: 'image' });
  });
});
