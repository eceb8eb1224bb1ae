/*
 * Checks a label from end to end against a demo site: downloading its course must also fetch the
 * picture in its text, and a link to it must open the course. The steps build on each other, as
 * the label found after the download provides both the picture and the number in the link.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { CoreContentLinks } from '@/core/content-links/services/delegate';
import { CoreContentLinksHelper } from '@/core/content-links/services/helper';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourseHelper } from '@/core/courses/services/course-helper';
import { initCoreCourseDB } from '@/core/courses/services/course-status';
import { moduleLinks } from '@/core/courses/services/module-links';
import { CoreFilepool } from '@/services/filepool';
import { CoreNavigator } from '@/singletons/companions';
import { setUpClient, withFeatures } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { AddonModLabelModule } from './label.module';

/**
 * Used for the download and again in the address expected at the end.
 */
const COURSE = 2;

@Component({ template: '' })
class CoursePage {}

describe('a label', () => {
  // Empty pages suffice, as only the address is checked.
  setUpClient(
    withFeatures(AddonModLabelModule),
    ...providePages([
      { path: 'home', component: CoursePage },
      { path: 'home/course/:courseId', component: CoursePage },
    ]),
  );

  beforeEach(() => initCoreCourseDB());

  it('has its pictures on the device with its course, and links to it lead there', async () => {
    const site = await signIn(demoSite());
    await CoreCourseHelper.instance.downloadCourse(COURSE);
    const modules = (await CoreCourse.instance.getSections(COURSE)).flatMap((section) => section.modules);
    const label = modules.find(({ modname }) => modname === 'label')!;
    // The first file in the label's text stands for its pictures.
    const [picture] = CoreFilepool.instance.extractDownloadableFilesFromHtml(label.description ?? '');
    // Asked repeatedly, since the file may arrive after `downloadCourse` has resolved.
    await eventually(async () =>
      expect(await CoreFilepool.instance.getFileStateByUrl(site.getId(), picture)).toBe('downloaded'),
    );

    // The test registers the link handler and the course page itself, and must do so before the
    // link is handled.
    CoreContentLinks.instance.registerHandler(moduleLinks);
    CoreNavigator.instance.registerPages({ CoreCourseSectionPage: 'course/:courseId' });
    await openPages('/home');
    await CoreContentLinksHelper.instance.handleLink(`${site.getURL()}/mod/label/view.php?id=${label.id}`);
    // The course opens below the page that was open, hence `/home` in front.
    await eventually(() => expect(TestBed.inject(Router).url).toBe(`/home/course/${COURSE}`));
  });
});
