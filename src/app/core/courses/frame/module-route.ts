import type { Type } from '@angular/core';
import type { Route } from '@angular/router';
import { splitViewRoute } from '@/components/split-view/routes';
import type { CoreCourseModuleScreen } from './resource-frame';

/**
 * The page of an activity, with the screen of its type inside the common frame.
 *
 * @param path Ends in ":cmId", the number of the module.
 */
export function moduleRoute(path: string, screen: () => Promise<Type<CoreCourseModuleScreen>>): Route {
  return {
    path,
    loadComponent: () => import('./module-frame-page').then((m) => m.CoreCourseModuleFramePage),
    resolve: { component: screen },
  };
}

/** The same for a screen that is a list: its `CoreSplitViewComponent` opens pages beside it. */
export function moduleSplitRoute(path: string, screen: () => Promise<Type<CoreCourseModuleScreen>>): Route {
  return splitViewRoute({
    ...moduleRoute(path, screen),
    loadComponent: () => import('./module-split-page').then((m) => m.CoreCourseModuleSplitPage),
  });
}
