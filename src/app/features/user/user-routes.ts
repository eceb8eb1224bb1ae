/*
 * Maps the addresses of people's screens to pages whose code loads when first opened. The profile
 * route serves twice: on its own, and inside the split view of a course's participants.
 */
import type { Route, Routes } from '@angular/router';
import { splitViewRoute } from '@/components/split-view/routes';

const profile: Route = {
  path: 'user/:userId',
  loadComponent: () => import('./pages/profile/profile').then((m) => m.CoreUserProfilePage),
};

export const USER_ROUTES: Routes = [
  profile,
  {
    path: 'user/:userId/about',
    loadComponent: () => import('./pages/about/about').then((m) => m.CoreUserAboutPage),
  },
  splitViewRoute(
    {
      path: 'participants/:courseId',
      loadComponent: () => import('./pages/participants/participants').then((m) => m.CoreUserParticipantsPage),
    },
    [profile],
  ),
];
