/*
 * Answers the calls for browsing files, for measuring a person's private area and for copying
 * drafts into it. Browsing splits in two: private files are read straight from the caller's own
 * area, while site files lead down from courses to folder activities to their content, each level
 * giving the context number for the next call. Both ways end in inFolder, which turns a flat list
 * of stored files into the entries of one folder. Private files are reached through privateFiles,
 * so the samples are in place before anything is listed, counted or named.
 */
import { SiteError } from '../errors.ts';
import { fileUrl, freeName } from '../files.ts';
import type { StoredFile } from '../files.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { int, optional, text } from '../schema.ts';
import type { Person } from '../school/people.ts';
import { pdfFile, picture, textFile } from '../school/samples.ts';
import { activitiesIn, context } from '../school/school.ts';
import { show } from '../texts.ts';
import { memory } from '../world.ts';

/**
 * The draft area is reached from the same key, by spreading it and replacing area and itemId.
 */
function privateArea(person: Person) {
  return { contextId: context.person(person.id), component: 'user', area: 'private', itemId: 0 };
}

/** What the student has put aside. */
const prepared = memory((world) => {
  // The samples go to the student account alone, and a world without one fails here.
  const area = privateArea(world.accounts.find('student')!);
  for (const file of [
    textFile('To do.txt', 'Boots!\n'),
    pdfFile('Report.pdf', 'Report', ['Limpets: 512'], '/School/'),
    picture('Heron.png', 62, '/School/Pictures/'),
  ]) {
    world.files.add(area, file);
  }
  return area;
});

function privateFiles({ world, person }: Call): StoredFile[] {
  prepared(world);
  return world.files.list(privateArea(person));
}

/** An entry of a list: the six values that lead to it, and what it is. */
interface Entry {
  readonly contextid: number;
  /**
   * Null together with filearea, itemid and filepath where an entry leads on to another context,
   * such as a course; contextid alone then tells where to go.
   */
  readonly component: string | null;
  readonly filearea: string | null;
  readonly itemid: number | null;
  readonly filepath: string | null;
  readonly filename: string;
  readonly isdir: boolean;
  readonly url: string | null;
  readonly timemodified: number;
  readonly filesize?: number;
}

/** The files and folders that lie directly in a folder. */
function inFolder({ root }: Call, files: readonly StoredFile[], path: string): Entry[] {
  const common = ({ contextId, component, area, itemId = 0, changed }: StoredFile) => ({
    contextid: contextId,
    component,
    filearea: area,
    itemid: itemId,
    timemodified: changed,
  });
  const folders = new Map<string, Entry>();
  for (const file of files) {
    // With path "/School/", a file in "/School/Pictures/" leaves "Pictures/" and so gives
    // "Pictures". A file directly in the folder leaves an empty string and is skipped here, to be
    // picked up by own below. The path must end in a slash, as the stored ones do.
    const inner = file.path.startsWith(path) && file.path.slice(path.length).split('/')[0];
    if (!inner) continue;
    const entry = { ...common(file), filepath: `${path}${inner}/`, filename: inner, isdir: true, url: null };
    // Keyed by name, so many files below one folder give one entry, with the time of the last of
    // them in the list.
    folders.set(inner, entry);
  }
  const own = files
    .filter((file) => file.path === path)
    .map((file) => ({
      ...common(file),
      filepath: file.path,
      filename: file.name,
      isdir: false,
      url: fileUrl(root, file),
      filesize: file.content().size,
    }));
  return [...folders.values(), ...own];
}

/** The site's own files: courses, in them their folders. */
function siteFiles(call: Call, contextId: number, path: string): Entry[] {
  const { world, person } = call;
  const folder = { component: null, filearea: null, itemid: null, filepath: null, isdir: true, url: null };
  if (!contextId) {
    return world.school.coursesOf(person).map((course) => ({
      ...folder,
      contextid: context.course(course.id),
      filename: show(call, course.fullname),
      timemodified: course.startdate,
    }));
  }
  if (!world.school.mayReadContext(person, contextId))
    throw new SiteError('nopermissions', 'You can’t see these files');
  // Numbers above 20,000 belong to activities, whose files are listed; the ones left below are
  // courses at 10,000 plus their id, so 10,003 lists the folders of course 3.
  if (contextId > 20_000) {
    return inFolder(
      call,
      world.files.in(contextId).filter(({ area }) => area === 'content'),
      path || '/',
    );
  }
  return activitiesIn(world.school.course(contextId - 10_000))
    .filter((activity) => activity.type === 'folder' && world.school.mayOpen(person, activity))
    .map((activity) => ({
      ...folder,
      contextid: context.activity(activity.id),
      filename: show(call, activity.name),
      timemodified: activity.changed,
    }));
}

define(
  'core_files_get_files',
  {
    contextid: int,
    component: text,
    filearea: text,
    itemid: int,
    filepath: text,
    filename: text,
    contextlevel: optional(text, ''),
    instanceid: optional(int, 0),
  },
  ({ contextid, component, filearea, filepath, contextlevel, instanceid }, call) => {
    const own = context.person(call.person.id);
    const isPrivate = component === 'user' && filearea === 'private';
    // The private area is named either by its own context number or by -1 with the level "user"
    // and the caller's id. The files themselves are then taken from the caller, not from these
    // numbers.
    if (
      isPrivate &&
      !(contextid === own || (contextid === -1 && contextlevel === 'user' && instanceid === call.person.id))
    ) {
      throw new SiteError('nopermissions', 'You can’t see the files of others');
    }
    const files = isPrivate
      ? inFolder(call, privateFiles(call), filepath || '/')
      : siteFiles(call, Math.max(0, contextid), filepath);
    return { parents: [], files };
  },
);

define('core_user_get_private_files_info', { userid: optional(int, 0) }, ({ userid }, call) => {
  if (userid && userid !== call.person.id) throw new SiteError('nopermissions', 'You can’t see the files of others');
  const files = privateFiles(call);
  const size = files.reduce((sum, file) => sum + file.content().size, 0);
  return {
    filecount: files.length,
    foldercount: new Set(files.map(({ path }) => path)).size,
    filesize: size,
    filesizewithoutreferences: size,
    warnings: [],
  };
});

define('core_user_add_user_private_files', { draftid: int }, ({ draftid }, call) => {
  const { world, person } = call;
  const drafts = world.files.list({ ...privateArea(person), area: 'draft', itemId: draftid });
  for (const file of drafts) {
    // Worked out again for each draft, because the one added before may have taken a name. Only
    // names in the same folder count, so equal names in different folders do not clash.
    const taken = new Set(privateFiles(call).flatMap(({ path, name }) => (path === file.path ? [name] : [])));
    world.files.add(privateArea(person), { ...file, name: freeName(file.name, taken) }, file.changed);
  }
  return null;
});
