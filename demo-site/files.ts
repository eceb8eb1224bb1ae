/*
 * Holds a site's files in memory, works out their addresses and finds them again by address. A
 * `FileStore` fills itself from the people, courses and activities of its world, which must
 * therefore be in place before it is built. Files are kept under their decoded address with the
 * item number they were added with. For some activity files the public address shows a revision
 * instead: `fileUrl` puts it in and `find` turns it back into 0.
 */
import { createHash } from 'node:crypto';
import type { Content } from './content.ts';
import { bytes, pattern } from './content.ts';
import { missingRecord } from './errors.ts';
import { landscape, logo, portrait } from './pictures.ts';
import type { Activity, Course, SchoolFile } from './school/courses.ts';
import type { Person } from './school/people.ts';
import { activitiesIn, context, SYSTEM_CONTEXT } from './school/school.ts';
import type { World } from './world.ts';

/** Where the files of one text or activity lie. */
export interface FileArea {
  readonly contextId: number;
  readonly component: string;
  readonly area: string;
  /** Stands in the address only when there is one. */
  readonly itemId?: number;
}

export interface StoredFile extends FileArea {
  /** Folders begin and end with "/". */
  readonly path: string;
  readonly name: string;
  readonly type: string;
  readonly changed: number;
  /**
   * A function, so that drawn pictures need not be made until somebody reads them.
   */
  readonly content: () => Content;
  /** Stands in the address in place of the item: it rises with each change. */
  readonly revision?: () => number;
  readonly withoutLength?: true;
  readonly named?: true;
  readonly author?: string;
  readonly license?: string;
}

const TYPES: Readonly<Record<string, string>> = {
  txt: 'text/plain',
  html: 'text/html',
  htm: 'text/html',
  xhtml: 'application/xhtml+xml',
  xml: 'text/xml',
  woff: 'font/woff',
  woff2: 'font/woff2',
  h5p: 'application/zip',
  css: 'text/css',
  js: 'text/javascript',
  json: 'application/json',
  csv: 'text/csv',
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  svg: 'image/svg+xml',
  pdf: 'application/pdf',
  zip: 'application/zip',
  wav: 'audio/wav',
  mp3: 'audio/mp3',
  ogg: 'audio/ogg',
  m4a: 'audio/mp4',
  webm: 'video/webm',
  mp4: 'video/mp4',
  docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
};

export function typeOf(name: string): string {
  // Only the part after the last dot counts, in lower case: `Map.PNG` is `image/png`. A name
  // without a dot is `document/unknown`.
  return TYPES[/\.([^.]+)$/.exec(name.toLowerCase())?.[1] ?? ''] ?? 'document/unknown';
}

function encoded(names: readonly (string | number)[]): string {
  return names.map((name) => `/${encodeURIComponent(name)}`).join('');
}

export function areaPath({ contextId, component, area, itemId }: FileArea): string {
  return encoded([contextId, component, area, ...(itemId === undefined ? [] : [itemId])]);
}

/** The part of a file's address that follows "pluginfile.php". */
export function filePath(file: StoredFile): string {
  // Splitting at "/" leaves empty parts at both ends, which are dropped: "/" adds nothing to the
  // address and "/a/b/" adds "/a/b".
  return areaPath(file) + encoded([...file.path.split('/').filter(Boolean), file.name]);
}

export function fileUrl(root: string, file: StoredFile): string {
  return `${root}/webservice/pluginfile.php${filePath({ ...file, itemId: file.revision?.() ?? file.itemId })}`;
}

/** Types whose files carry their revision in the address; the site itself takes any number there. */
const REVISED = /^(\/\d+\/mod_(?:page|resource|folder|imscp)\/content\/)\d+/;

/** The bytes of a file, with the site's address where its text names it. */
export function contentOf(root: string, file: StoredFile): Content {
  // Filling in the address can change the length, so the size of a `named` file must be taken from
  // this result, as `fileRecord` does, and not from the stored bytes.
  const content = file.content();
  if (!file.named) return content;
  const text = Buffer.concat([...content.read(0, content.size)]).toString();
  return bytes(text.replaceAll('{site}', root).replaceAll('{place}', areaPath(file).slice(1)));
}

/** A file as the web services describe it. */
export function fileRecord(root: string, file: StoredFile) {
  return {
    filename: file.name,
    filepath: file.path,
    filesize: contentOf(root, file).size,
    fileurl: fileUrl(root, file),
    timemodified: file.changed,
    mimetype: file.type,
    isexternalfile: false,
  };
}

/**
 * Shared by all stores in the process, so a picture is drawn once for each key. A key must hold
 * everything the drawing depends on, such as `person3-100` for person and size.
 */
const pictures = new Map<string, Content>();

function drawn(key: string, make: () => Buffer): () => Content {
  return () => {
    let content = pictures.get(key);
    if (!content) pictures.set(key, (content = bytes(make())));
    return content;
  };
}

/** All files of a site, found by their address. */
export class FileStore {
  /** By the number of their place, then by their address. */
  private readonly places = new Map<number, Map<string, StoredFile>>();
  /**
   * Counted for a whole place and not for one file. A place that is missing here stands at 1, so
   * its first change makes it 2.
   */
  private readonly revisions = new Map<number, number>();
  private readonly world: World;

  constructor(world: World) {
    this.world = world;
    for (const person of world.accounts.people) if (person.hasPicture) this.addPortrait(person);
    for (const course of world.school.courses) {
      this.addPictures(course);
      activitiesIn(course).forEach((activity) => this.addFilesOf(activity));
    }
    const sign = bytes(logo(world.settings.siteName));
    this.add(
      { contextId: SYSTEM_CONTEXT, component: 'core_admin', area: 'logo', itemId: 0 },
      { path: '/', name: 'logo.svg', content: () => sign },
    );
  }

  private addPictures(course: Course): void {
    const place = { contextId: context.course(course.id), component: 'course' };
    if (course.hasPicture) {
      const content = drawn(`course${course.id}`, () => landscape(course.id));
      this.add({ ...place, area: 'overviewfiles' }, { path: '/', name: 'course.png', content });
    }
    for (const { id, summary } of course.sections) {
      // Every picture named in a summary gets a file, so its link leads somewhere. Pictures of one
      // section share one drawing, since the key holds only the section's number.
      for (const [, name] of summary.matchAll(/@@PLUGINFILE@@\/([\w.]+\.png)/g)) {
        const content = drawn(`section${id}`, () => landscape(id));
        this.add({ ...place, area: 'section', itemId: id }, { path: '/', name, content });
      }
    }
  }

  private addFilesOf(activity: Activity): void {
    const place = { contextId: context.activity(activity.id), component: `mod_${activity.type}` };
    for (const file of activity.introFiles) this.add({ ...place, area: 'intro' }, file, activity.changed);
    const { content } = activity.settings;
    if (activity.type === 'page' && typeof content === 'string') {
      const html = bytes(content.replaceAll('@@PLUGINFILE@@/', ''));
      const index = { path: '/', name: 'index.html', content: () => html, named: true } as const;
      this.add({ ...place, area: 'content', itemId: 0 }, index, activity.changed);
    }
    for (const file of activity.files) {
      this.add({ ...place, area: file.area ?? 'content', itemId: file.itemId ?? 0 }, file, activity.changed);
    }
  }

  add(
    area: FileArea,
    file: SchoolFile,
    changed = this.world.now(),
    more: Pick<StoredFile, 'author' | 'license'> = {},
  ): StoredFile {
    const revision = REVISED.test(areaPath(area)) ? () => this.revisionOf(area.contextId) : undefined;
    // The order matters: `area` comes after `file`, so a stored file that is added again takes on
    // its new place and drops the old one.
    const stored = { ...file, ...more, ...area, type: file.type ?? typeOf(file.name), changed, revision };
    this.put(stored);
    return stored;
  }

  private put(file: StoredFile): void {
    const place = this.places.get(file.contextId) ?? new Map<string, StoredFile>();
    // The key is decoded because `find` is given decoded addresses. A file with the same address
    // replaces the earlier one.
    this.places.set(file.contextId, place.set(decodeURIComponent(filePath(file)), file));
  }

  addPortrait(person: Person): void {
    const area = { contextId: context.person(person.id), component: 'user', area: 'icon' };
    for (const [name, size] of [
      ['f1.png', 100],
      ['f2.png', 35],
      ['f3.png', 512],
    ] as const) {
      this.add(area, {
        path: '/',
        name,
        content: drawn(`person${person.id}-${size}`, () => portrait(person.id, size)),
      });
    }
  }

  remove(file: StoredFile): void {
    this.places.get(file.contextId)?.delete(decodeURIComponent(filePath(file)));
  }

  revisionOf(contextId: number): number {
    return this.revisions.get(contextId) ?? 1;
  }

  /** An area with the number that stands in the addresses of its files now. */
  current(area: FileArea): FileArea {
    return REVISED.test(areaPath(area)) ? { ...area, itemId: this.revisionOf(area.contextId) } : area;
  }

  /** Other bytes, a later date. */
  change(path: string): void {
    const file = this.find(path);
    // The date rises even if the clock has stood still: a file of 1000 changed at 1000 gets 1001.
    // The size stays the same, so the date is what makes the `etag` differ.
    const changed = Math.max(this.world.now(), file.changed + 1);
    const content = pattern(file.content().size, changed);
    this.put({ ...file, changed, content: () => content });
    this.revisions.set(file.contextId, this.revisionOf(file.contextId) + 1);
  }

  /** By the decoded address after "pluginfile.php". */
  find(path: string): StoredFile {
    // For `/21000/mod_folder/content/7/a.txt` the place is 21000 and the key looked up has 0
    // instead of 7. Older revisions in an address therefore still lead to the present file.
    const file = this.places.get(Number(path.split('/')[1]))?.get(path.replace(REVISED, (_, place) => `${place}0`));
    if (!file) throw missingRecord('the file');
    return file;
  }

  /** All files of a place, whatever their area. */
  in(contextId: number): StoredFile[] {
    return [...(this.places.get(contextId)?.values() ?? [])];
  }

  list(area: FileArea): StoredFile[] {
    // Compares the item number that was stored, not the revision shown in addresses. An area
    // without a number matches only files without one.
    return this.in(area.contextId).filter(
      (file) => file.component === area.component && file.area === area.area && file.itemId === area.itemId,
    );
  }

  /** Moves the files of a person's draft to the place they were written for. */
  adoptDraft(person: Person, draftId: number, area: FileArea): StoredFile[] {
    const draft = this.list({
      contextId: context.person(person.id),
      component: 'user',
      area: 'draft',
      itemId: draftId,
    });
    // The old files go first, so one that the person took out of the draft disappears here too. An
    // empty draft therefore clears the area.
    for (const old of this.list(area)) this.remove(old);
    // The file is passed a second time to keep its author and license. The entries in the draft
    // area stay where they are.
    return draft.map((file) => this.add(area, file, file.changed, file));
  }
}

export function etag(file: StoredFile): string {
  return `"${createHash('md5')
    .update(`${filePath(file)}|${file.changed}|${file.content().size}`)
    .digest('hex')}"`;
}

/** "a.txt" becomes "a (1).txt" when there is one already. */
export function freeName(name: string, taken: ReadonlySet<string>): string {
  // The ending starts at the last dot: `a.tar.gz` splits into `a.tar` and `.gz`. Both parts may be
  // empty, so the pattern matches any name.
  const [, stem, ending] = /^(.*?)(\.[^.]*)?$/s.exec(name)!;
  let free = name;
  // With `a.txt` and `a (1).txt` both taken, the result is `a (2).txt`; the number is put after
  // the original stem each time.
  for (let count = 1; taken.has(free); count++) free = `${stem} (${count})${ending ?? ''}`;
  return free;
}
