import type { CoreContentLinksHandler, CorePageStack } from '@/core/content-links/services/delegate';
import { entryWithBadge } from '@/core/mainmenu/services/entry-with-badge';
import type { CoreMainMenuHandler } from '@/core/mainmenu/services/mainmenu-delegate';
import type { CoreSettingsHandler } from '@/core/settings/services/settings-delegate';
import type { CoreUserProfileHandler } from '@/core/user/services/user-delegate';
import { outboxJob } from '@/services/sync/job';
import { CoreNavigator, CoreSites } from '@/singletons/companions';

// There from the start of every session. What they do arrives when it is first asked for.

const hasConversations = (): boolean => CoreSites.instance.wsAvailableInCurrentSite('core_message_get_conversations');

/** Whether the current site has messages. */
const isEnabled = (): boolean =>
  !!CoreSites.instance.getCurrentSite()?.canUseAdvancedFeature('messaging') &&
  (hasConversations() || CoreSites.instance.wsAvailableInCurrentSite('core_message_get_messages'));

/** Its badge counts what is unread, and who waits for an answer. */
export const messagesMenu: CoreMainMenuHandler = {
  name: 'AddonMessages',
  priority: 800,
  isEnabled,
  getDisplayData: entryWithBadge(
    () => ({
      icon: 'chatbubbles',
      title: 'addon.messages.messages',
      page: hasConversations() ? 'messages' : 'message-index',
      class: 'addon-messages-handler',
    }),
    async () => (await import('./services/unread')).AddonMessagesUnread.instance,
  ),
};

/** Among the preferences of the site. */
export const messagesSettings: CoreSettingsHandler = {
  name: 'AddonMessages',
  priority: 600,
  isEnabled: () =>
    isEnabled() && CoreSites.instance.wsAvailableInCurrentSite('core_message_get_user_message_preferences'),
  getDisplayData: () => ({
    icon: 'chatbubbles',
    title: 'addon.messages.messages',
    page: 'AddonMessagesSettingsPage',
    class: 'addon-messages-settings-handler',
  }),
};

/** On profiles: write to the person. Newer sites let everybody write to themselves, too. */
export const messageToPerson: CoreUserProfileHandler = {
  name: 'AddonMessages:sendMessage',
  group: 'communication',
  priority: 1000,
  isEnabled,
  appliesTo: ({ id }) =>
    id !== CoreSites.instance.getCurrentSiteUserId() ||
    CoreSites.instance.wsAvailableInCurrentSite('core_message_get_self_conversation'),
  getDisplayData: () => ({
    title: 'addon.messages.sendmessage',
    icon: 'chatbubbles',
    class: 'addon-messages-send-message-handler',
    action: (_event, { id }) => CoreNavigator.instance.push('AddonMessagesDiscussionPage', { userId: id }),
  }),
};

/** What leads to a conversation, or to those who would like to be contacts: notifications do. */
export const messagesLinks: CoreContentLinksHandler = {
  name: 'AddonMessages',
  handles: (url) => /\/message\/(index\.php|pendingcontactrequests\.php|\?|$)/.test(url),
  isEnabled: async (siteId) => {
    const site = await CoreSites.instance.getSite(siteId);
    return site.canUseAdvancedFeature('messaging') && !site.isFeatureDisabled('CoreMainMenuDelegate_AddonMessages');
  },
  getActions: (_siteIds, url, { convid, id, user2 }) => [
    {
      action: (siteId, pages) => {
        const userId = Number(id ?? user2) || undefined;
        const conversationId = Number(convid) || undefined;
        if (userId || conversationId) {
          return pages.push('AddonMessagesDiscussionPage', { conversationId, userId });
        }
        return url.includes('pendingcontactrequests')
          ? pages.push('AddonMessagesContactsPage', { tab: 'requests' })
          : openList(siteId, pages);
      },
    },
  ],
};

async function openList(siteId: string | undefined, pages: CorePageStack): Promise<void> {
  const site = await CoreSites.instance.getSite(siteId);
  const hasConversationsThere = site.wsAvailable('core_message_get_conversations');
  await pages.push(hasConversationsThere ? 'AddonMessagesGroupConversationsPage' : 'AddonMessagesIndexPage');
}

/** Sends what was written without a network. */
export const messagesSync = outboxJob(
  'AddonMessages',
  async () => (await import('./services/messages-sync')).AddonMessagesSync.instance,
);
