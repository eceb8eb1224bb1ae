/*
 * Connects notes to the rest of the app: a route whose page loads when it is opened, the handlers
 * for courses, profiles and links, and a background job for what waits to be sent. Registering
 * happens in the constructor, so it is done once the module is created.
 */
import { NgModule, inject } from '@angular/core';
import { CoreContentLinksDelegate } from '@/core/content-links/services/delegate';
import { CoreCourseOptionsDelegate } from '@/core/courses/services/options-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreUserDelegate } from '@/core/user/services/user-delegate';
import { CoreCronDelegate } from '@/services/cron';
import { CoreNavigatorProvider } from '@/services/navigator';
import { outboxJob } from '@/services/sync/job';
import { noteLinks, notesOfPerson, notesOption } from './handlers';

const PATH = 'notes/:courseId';

/** What teachers write down about the people in their courses. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      { path: PATH, loadComponent: () => import('./pages/list/list').then((m) => m.AddonNotesListPage) },
    ]),
  ],
})
export class AddonNotesModule {
  constructor() {
    // The handlers push this name, not the path, so both must stay the same.
    inject(CoreNavigatorProvider).registerPages({ AddonNotesListPage: PATH });
    inject(CoreCourseOptionsDelegate).registerHandler(notesOption);
    inject(CoreUserDelegate).registerHandler(notesOfPerson);
    inject(CoreContentLinksDelegate).registerHandler(noteLinks);
    // The job gets a function, so the sync code is imported only when it is called.
    inject(CoreCronDelegate).register(
      outboxJob('AddonNotes', async () => (await import('./services/notes-sync')).AddonNotesSync.instance),
    );
  }
}
