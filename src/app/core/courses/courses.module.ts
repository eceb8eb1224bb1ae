import { NgModule, inject } from '@angular/core';
import { CoreContentLinksDelegate } from '@/core/content-links/services/delegate';
import { CoreLoginHelperProvider } from '@/core/login/services/helper';
import { CoreInit } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { idParam } from '@/singletons/params';
import { Network } from '@/singletons/platform';
import { initCoreCourseDB } from './services/course-status';
import { moduleLinks } from './services/module-links';

const helper = async () => (await import('./services/course-helper')).CoreCourseHelper.instance;

/** Part of the first download, so it holds only what must be there before a site opens. */
@NgModule({})
export class CoreCoursesModule {
  constructor() {
    initCoreCourseDB();
    inject(CoreContentLinksDelegate).registerHandler(moduleLinks);
    inject(CoreLoginHelperProvider).setCourseOpener(async ({ courseId, ...params }) =>
      (await helper()).getAndOpenCourse(idParam(courseId), params),
    );

    const resumeDownloads = async (): Promise<void> => {
      await CoreInit.instance.firstScreenShown;
      await (await helper()).resumeDownloads();
    };
    CoreEvents.on(CoreEvents.LOGIN, () => void resumeDownloads());
    Network.instance.onChange().subscribe(() => void resumeDownloads());
  }
}
