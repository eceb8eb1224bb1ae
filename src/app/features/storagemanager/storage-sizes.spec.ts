/*
 * Checks measuring and deleting together, with files downloaded from a demo site. One file belongs
 * to a folder of the course, another is filed under an id outside it. The first must be counted
 * and deleted with the course, the second must be neither.
 */
import { CoreFilepool } from '@/services/filepool';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { SiteFolder, siteFile } from '@testing/site-files';
import { TestBed } from '@angular/core/testing';
import { CoreEmulatorHelperProvider } from '@/core/emulator/emulator-helper';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourseHelper } from '@/core/courses/services/course-helper';
import { CoreCourseModulePrefetch } from '@/core/courses/services/module-prefetch-delegate';
import { initCoreCourseDB } from '@/core/courses/services/course-status';
import { CoreSites } from '@/singletons/companions';
import { measureSections, sumOfSizes } from './storage-sizes';

const FILES_COURSE = 10;

describe('what a course takes on the device', () => {
  setUpClient();

  it('is measured by its activities, and freed without touching another course', async () => {
    initCoreCourseDB();
    await TestBed.inject(CoreEmulatorHelperProvider).load();
    const demo = demoSite();
    const { token, privatetoken } = await demo.signIn();
    const siteId = await CoreSites.instance.newSite(demo.url, token, privatetoken);
    // Gives folders a handler, so that their files are found when the course is measured.
    CoreCourseModulePrefetch.instance.registerHandler({
      name: 'Folder',
      modName: 'folder',
      component: 'folder',
      isEnabled: () => true,
    });
    // Downloads a file, files it under the given id and returns what that id now takes up. Without
    // an id the file belongs to the folder it comes from.
    const store = async (folder: number, name: string, id: number = folder): Promise<number> => {
      const { fileurl } = siteFile(demo, folder, name);
      await CoreFilepool.instance.downloadUrl(siteId, fileurl, false, 'folder', id);
      return CoreFilepool.instance.getFilesSizeByComponent(siteId, 'folder', id);
    };
    const first = await store(SiteFolder.SMALL_FILES, 'small 001.bin');
    // Comes from the same folder but is filed under 999999, so it shows whether sizes go by the id
    // and not by the origin of the file.
    const other = await store(SiteFolder.SMALL_FILES, 'small 002.bin', 999_999);
    await CoreCourse.instance.setCourseStatus(FILES_COURSE, 'downloaded');
    expect(first).toBeGreaterThan(0);

    const sections = await measureSections(FILES_COURSE);
    // Equal to `first` alone: had the second file been counted, the sum would be `first + other`.
    expect(sumOfSizes(sections)).toBe(first);
    expect(await CoreCourse.instance.getStoredCourses()).toEqual(new Map([[FILES_COURSE, 'downloaded']]));

    await CoreCourseHelper.instance.deleteCourseFiles(FILES_COURSE);
    expect(sumOfSizes(await measureSections(FILES_COURSE))).toBe(0);
    expect(await CoreFilepool.instance.getFilesSizeByComponent(siteId, 'folder', 999_999)).toBe(other);
    // Deleting also removes the stored status, so the course no longer appears among the stored
    // ones.
    expect(await CoreCourse.instance.getStoredCourses()).toEqual(new Map());
  });
});
