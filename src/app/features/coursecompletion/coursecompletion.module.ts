/*
 * Makes the completion report reachable: by a route, by a page name for the navigator, and through
 * three handlers for course options, user profiles and links. Creating the module registers the
 * names and handlers, while the code of the page is loaded when the route is first opened.
 */
import { NgModule, inject } from '@angular/core';
import { CoreContentLinksDelegate } from '@/core/content-links/services/delegate';
import { CoreCourseOptionsDelegate } from '@/core/courses/services/options-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreUserDelegate } from '@/core/user/services/user-delegate';
import { CoreNavigatorProvider } from '@/services/navigator';
import { completionLinks, completionOfPerson, completionOption } from './handlers';

/** How far people have got in a course. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      {
        path: 'course-completion/:courseId',
        loadComponent: () => import('./pages/report/report').then((m) => m.AddonCourseCompletionReportPage),
      },
    ]),
  ],
})
export class AddonCourseCompletionModule {
  constructor() {
    // The name has to equal `PAGE` in the handlers, and the path repeats the route above.
    inject(CoreNavigatorProvider).registerPages({
      AddonCourseCompletionReportPage: 'course-completion/:courseId',
    });
    inject(CoreCourseOptionsDelegate).registerHandler(completionOption);
    inject(CoreUserDelegate).registerHandler(completionOfPerson);
    inject(CoreContentLinksDelegate).registerHandler(completionLinks);
  }
}
