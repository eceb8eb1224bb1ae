/*
 * Reads the folders of a course and turns the flat list of files in a module into a tree.
 * `getEntries` fetches the module's contents and hands them to `makeTree`; `findLevel` walks such
 * a tree down to one level. The two agree on `path`, which begins and ends with a slash.
 */
import { Injectable } from '@angular/core';
import { CoreActivityRecord, CoreActivityRecords } from '@/core/courses/services/activity-records';
import { CoreCourse } from '@/core/courses/services/course';
import type { CoreCourseModuleContent } from '@/core/courses/services/records';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { makeSingleton } from '@/singletons/singleton';

export interface AddonModFolderSubfolder {
  type: 'folder';
  name: string;
  /** Where it lies in the whole folder: "/Maps/Details/". */
  path: string;
  contents: AddonModFolderEntry[];
}

/** What one level of a folder holds. */
export type AddonModFolderEntry = AddonModFolderSubfolder | CoreCourseModuleContent;

/** Folders of courses. */
@Injectable({ providedIn: 'root' })
export class AddonModFolderProvider {
  private readonly folders = new CoreActivityRecords<CoreActivityRecord>(
    'mod_folder_get_folders_by_courses',
    'folders',
  );

  getFolder(courseId: number, cmId: number, options?: CoreReadOptions): Promise<CoreActivityRecord> {
    return this.folders.get(courseId, cmId, options);
  }

  /** What the whole folder holds, as a tree. */
  async getEntries(courseId: number, cmId: number, options?: CoreReadOptions): Promise<AddonModFolderEntry[]> {
    const { contents } = await CoreCourse.instance.getModule(cmId, courseId, { component: 'mod_folder', ...options });
    return this.makeTree(contents ?? []);
  }

  /** Folders first, each level sorted as people sort: "Week 2" comes before "Week 10". */
  makeTree(files: readonly CoreCourseModuleContent[]): AddonModFolderEntry[] {
    const root: AddonModFolderEntry[] = [];
    // Each path leads to the very array that its folder holds as `contents`, so a push into a
    // level fills the tree.
    const levels = new Map([['/', root]]);
    const levelOf = (path: string): AddonModFolderEntry[] => {
      const known = levels.get(path);
      if (known) {
        return known;
      }
      // "/Maps/Details/" gives the parent "/Maps/" and the name "Details". The path gets shorter
      // with each call until it is "/", which is known from the start and ends the recursion.
      const [, parent, name] = /^(.*\/)([^/]+)\/$/.exec(path) ?? [];
      const folder: AddonModFolderSubfolder = { type: 'folder', name, path, contents: [] };
      levels.set(path, folder.contents);
      levelOf(parent).push(folder);
      return folder.contents;
    };
    // "Maps" and "/Maps/" both become "/Maps/", and a missing path becomes "/".
    files.forEach((file) => levelOf(`/${file.filepath ?? ''}/`.replace(/\/+/g, '/')).push(file));
    levels.forEach((entries) => entries.sort(compareEntries));
    return root;
  }

  /** The entries of a subfolder; nothing when it is gone. */
  findLevel(entries: readonly AddonModFolderEntry[], path: string): readonly AddonModFolderEntry[] {
    const folders = entries.filter((entry): entry is AddonModFolderSubfolder => entry.type === 'folder');
    // The slash at the end keeps "/Map/" from matching "/Maps/".
    const next = folders.find((folder) => path.startsWith(folder.path));
    if (!next) {
      return path === '/' || !path ? entries : [];
    }
    return next.path === path ? next.contents : this.findLevel(next.contents, path);
  }
}

export class AddonModFolder extends makeSingleton(AddonModFolderProvider) {}

const names = new Intl.Collator(undefined, { numeric: true });

function compareEntries(one: AddonModFolderEntry, other: AddonModFolderEntry): number {
  const isFolder = (entry: AddonModFolderEntry): number => (entry.type === 'folder' ? 1 : 0);
  // A folder against a file gives 0 - 1 = -1, which puts the folder first; two of a kind give 0,
  // and the names decide.
  return isFolder(other) - isFolder(one) || names.compare(nameOf(one), nameOf(other));
}

function nameOf(entry: AddonModFolderEntry): string {
  return entry.type === 'folder' ? entry.name : (entry.filename ?? '');
}
