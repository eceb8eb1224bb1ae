/*
 * Connects the chat feature to the app: its routes, the names under which other code opens its
 * pages, and its handlers for course modules. The routes load their pages on demand, while the
 * constructor registers names and handlers as soon as Angular creates the module.
 * AddonModChatIndexComponent relies on these names when it pushes the room or the sessions.
 */
import { NgModule, inject } from '@angular/core';
import { splitViewRoute } from '@/components/split-view/routes';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourseModuleDelegate } from '@/core/courses/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@/core/courses/services/module-prefetch-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreNavigatorProvider } from '@/services/navigator';
import { chatDownload, chatRow, indexScreen } from './handlers';

/** Rooms in which people of a course talk to each other. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      moduleRoute('chat/:cmId', indexScreen),
      {
        path: 'chat-room/:chatId',
        // The dynamic import keeps the page out of this module's own code until somebody opens the
        // route.
        loadComponent: () => import('./pages/chat/chat').then((m) => m.AddonModChatChatPage),
      },
      splitViewRoute({
        path: 'chat-sessions/:chatId',
        loadComponent: () => import('./pages/sessions/sessions').then((m) => m.AddonModChatSessionsPage),
      }),
      {
        path: 'chat-session/:chatId/:groupId/:sessionStart/:sessionEnd',
        loadComponent: () =>
          import('./pages/session-messages/session-messages').then((m) => m.AddonModChatSessionMessagesPage),
      },
    ]),
  ],
})
export class AddonModChatModule {
  constructor() {
    // Each path repeats one of the routes above, parameters included; if one is changed alone, the
    // name leads to a path that no route matches.
    inject(CoreNavigatorProvider).registerPages({
      AddonModChatIndexPage: 'chat/:cmId',
      AddonModChatChatPage: 'chat-room/:chatId',
      AddonModChatSessionsPage: 'chat-sessions/:chatId',
      AddonModChatSessionMessagesPage: 'chat-session/:chatId/:groupId/:sessionStart/:sessionEnd',
    });
    inject(CoreCourseModuleDelegate).registerHandler(chatRow);
    inject(CoreCourseModulePrefetchDelegate).registerHandler(chatDownload);
  }
}
