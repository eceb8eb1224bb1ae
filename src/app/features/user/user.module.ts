/*
 * Hooks the people screens into the app: importing the module adds their routes to those of the
 * main menu, and creating it registers page names and the handlers for course options, links and
 * tags.
 */
import { NgModule, inject } from '@angular/core';
import { CoreContentLinksDelegate } from '@/core/content-links/services/delegate';
import { CoreCourseOptionsDelegate } from '@/core/courses/services/options-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreTagAreaDelegate } from '@/core/tag/services/tag-area-delegate';
import { CoreNavigatorProvider } from '@/services/navigator';
import { participantsLinks, profileLinks } from './handlers/links';
import { participantsOption } from './handlers/participants-option';
import { userTagArea } from './handlers/tag-area';
import { USER_ROUTES } from './user-routes';

/** People: their profiles, and who takes part in a course. */
@NgModule({ imports: [CoreMainMenuRoutingModule.forChild(USER_ROUTES)] })
export class CoreUserModule {
  constructor() {
    // These paths repeat those in `USER_ROUTES` and must change together with them, or opening a
    // page by its name would lead to an address without a route.
    inject(CoreNavigatorProvider).registerPages({
      CoreUserProfilePage: 'user/:userId',
      CoreUserAboutPage: 'user/:userId/about',
      CoreUserParticipantsPage: 'participants/:courseId',
    });
    inject(CoreCourseOptionsDelegate).registerHandler(participantsOption);
    inject(CoreContentLinksDelegate).registerHandler(profileLinks);
    inject(CoreContentLinksDelegate).registerHandler(participantsLinks);
    inject(CoreTagAreaDelegate).registerHandler(userTagArea);
  }
}
