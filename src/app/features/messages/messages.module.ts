/*
 * Connects messages to the rest of the app when the module is constructed. It names the pages for
 * the navigator and hands one handler each to the main menu, the settings, the profiles and the
 * links, and a job to the cron delegate. The handlers decide for themselves whether they are
 * enabled, so registering depends on no site.
 */
import { NgModule, inject } from '@angular/core';
import { CoreContentLinksDelegate } from '@/core/content-links/services/delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreMainMenuDelegate } from '@/core/mainmenu/services/mainmenu-delegate';
import { CoreSettingsDelegate } from '@/core/settings/services/settings-delegate';
import { CoreUserDelegate } from '@/core/user/services/user-delegate';
import { CoreCronDelegate } from '@/services/cron';
import { CoreNavigatorProvider } from '@/services/navigator';
import { messageToPerson, messagesLinks, messagesMenu, messagesSettings, messagesSync } from './handlers';
import { MESSAGES_ROUTES } from './messages-routes';

/** What people write to each other. */
@NgModule({ imports: [CoreMainMenuRoutingModule.forChild(MESSAGES_ROUTES)] })
export class AddonMessagesModule {
  constructor() {
    // Each path has to be one from MESSAGES_ROUTES: pushing AddonMessagesDiscussionPage leads to
    // 'conversation'.
    inject(CoreNavigatorProvider).registerPages({
      AddonMessagesGroupConversationsPage: 'messages',
      AddonMessagesDiscussionPage: 'conversation',
      AddonMessagesContactsPage: 'message-contacts',
      AddonMessagesSearchPage: 'message-search',
      AddonMessagesIndexPage: 'message-index',
      AddonMessagesSettingsPage: 'message-settings',
    });
    inject(CoreMainMenuDelegate).registerHandler(messagesMenu);
    inject(CoreSettingsDelegate).registerHandler(messagesSettings);
    inject(CoreUserDelegate).registerHandler(messageToPerson);
    inject(CoreContentLinksDelegate).registerHandler(messagesLinks);
    // Without this job, waiting messages wouldn't be sent by the regular synchronisation.
    inject(CoreCronDelegate).register(messagesSync);
  }
}
