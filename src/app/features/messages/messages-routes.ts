/*
 * Maps the paths of the messages feature to pages whose code is loaded when a route is first used.
 * Pages with a list go through splitViewRoute, while the conversation and the settings are plain
 * routes. The module registers page names for these same paths, so a path has to be changed in
 * both places.
 */
import type { Route, Routes } from '@angular/router';
import { splitViewRoute } from '@/components/split-view/routes';

const discussion: Route = {
  path: 'conversation',
  loadComponent: () => import('./pages/discussion/discussion').then((m) => m.AddonMessagesDiscussionPage),
};

/**
 * 'messages' serves sites with conversations and 'message-index' those without: the menu entry and
 * the links choose between them.
 */
export const MESSAGES_ROUTES: Routes = [
  discussion,
  splitViewRoute({
    path: 'messages',
    loadComponent: () =>
      import('./pages/group-conversations/group-conversations').then((m) => m.AddonMessagesGroupConversationsPage),
  }),
  splitViewRoute({
    path: 'message-contacts',
    loadComponent: () => import('./pages/contacts/contacts').then((m) => m.AddonMessagesContactsPage),
  }),
  splitViewRoute({
    path: 'message-search',
    loadComponent: () => import('./pages/search/search').then((m) => m.AddonMessagesSearchPage),
  }),
  splitViewRoute({
    path: 'message-index',
    loadComponent: () => import('./pages/index/index').then((m) => m.AddonMessagesIndexPage),
  }),
  {
    path: 'message-settings',
    loadComponent: () => import('./pages/settings/settings').then((m) => m.AddonMessagesSettingsPage),
  },
];
