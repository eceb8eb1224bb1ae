import type { Type } from '@angular/core';
import type { Route } from '@angular/router';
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
