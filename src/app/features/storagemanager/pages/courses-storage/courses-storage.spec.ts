/*
 * Tests the page that lists all courses with data on the device, with real downloads from a demo
 * site. Each test first brings about a state through the services, then creates the page and looks
 * for its buttons by their accessible names.
 */
import { CoreFilepool } from '@/services/filepool';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { signIn } from '@testing/signed-in';
import { SiteFolder, siteFile } from '@testing/site-files';
import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { CoreCourse } from '@/core/courses/services/course';
import { initCoreCourseDB } from '@/core/courses/services/course-status';
import { CoreCourseModulePrefetch } from '@/core/courses/services/module-prefetch-delegate';
import { AddonStorageManagerCoursesStoragePage } from './courses-storage';

const FILES_COURSE = 10;

describe('the storage of all courses', () => {
  setUpClient();

  it('lists a course of which only a part is on the device, also when the rest fails to come', async () => {
    initCoreCourseDB();
    const demo = demoSite();
    const site = await signIn(demo);
    // A minimal handler, so that the files of folders are counted for their course.
    CoreCourseModulePrefetch.instance.registerHandler({
      name: 'Folder',
      modName: 'folder',
      component: 'folder',
      isEnabled: () => true,
    });
    await CoreCourse.instance.getSections(FILES_COURSE);
    // Just one file of the folder is fetched, so the course has a size without being there as a
    // whole.
    const { fileurl } = siteFile(demo, SiteFolder.SMALL_FILES, 'small 001.bin');
    await CoreFilepool.instance.downloadUrl(site.getId(), fileurl, false, 'folder', SiteFolder.SMALL_FILES);
    await CoreCourse.instance.setCourseStatus(FILES_COURSE, 'downloading');

    const fixture = TestBed.createComponent(AddonStorageManagerCoursesStoragePage);
    // No router shows the page here, so the test itself makes the call that starts loading.
    fixture.componentInstance.ionViewWillEnter();

    // The lookahead leaves out the button for all downloaded courses, whose name begins the same
    // way.
    const free = page.getByRole('button', { name: /^Delete stored data for (?!all)/ });
    await expect.element(free).toBeDisabled();
    // The page listens for changes of status. This one makes it load again because the course was
    // listed as downloading; the course stays in the list since its size is above 0.
    await CoreCourse.instance.setCourseStatus(FILES_COURSE, 'notdownloaded');
    await expect.element(free).toBeEnabled();
    // It was never downloaded as a whole.
    await expect.element(page.getByRole('button', { name: /for all downloaded courses/ })).toBeDisabled();
  });

  it('lists also a course that the user is no longer in', async () => {
    initCoreCourseDB();
    const demo = demoSite();
    await signIn(demo);
    await CoreCourse.instance.getSections(FILES_COURSE);
    await CoreCourse.instance.setCourseStatus(FILES_COURSE, 'downloaded');
    // Changes the enrolment only after the course was stored, so the list of the user's courses no
    // longer accounts for it and the page has to find it by its stored status.
    await demo.control({ enrolment: { username: 'student', course: FILES_COURSE } });

    const fixture = TestBed.createComponent(AddonStorageManagerCoursesStoragePage);
    fixture.componentInstance.ionViewWillEnter();
    await expect.element(page.getByRole('button', { name: /^Delete stored data for Archive/ })).toBeEnabled();
  });
});
