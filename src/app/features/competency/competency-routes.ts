/*
 * Lists the pages about competencies and learning plans with their paths. Each page's code is
 * imported when its route is first opened, and the two lists are wrapped by splitViewRoute().
 */
import type { Routes } from '@angular/router';
import { splitViewRoute } from '@/components/split-view/routes';

/**
 * The module repeats these paths under page names. Whoever changes a path or the name of a
 * parameter has to change it there too.
 */
export const COMPETENCY_ROUTES: Routes = [
  splitViewRoute({
    path: 'learning-plans',
    loadComponent: () => import('./pages/plan-list/plan-list').then((m) => m.AddonCompetencyPlanListPage),
  }),
  {
    path: 'learning-plan/:planId',
    loadComponent: () => import('./pages/plan/plan').then((m) => m.AddonCompetencyPlanPage),
  },
  splitViewRoute({
    path: 'competencies',
    loadComponent: () => import('./pages/competencies/competencies').then((m) => m.AddonCompetencyCompetenciesPage),
  }),
  {
    path: 'competency/:competencyId',
    loadComponent: () => import('./pages/competency/competency').then((m) => m.AddonCompetencyCompetencyPage),
  },
  {
    path: 'competency-summary/:competencyId',
    loadComponent: () =>
      import('./pages/competency-summary/competency-summary').then((m) => m.AddonCompetencyCompetencySummaryPage),
  },
  {
    path: 'course-competencies/:courseId',
    loadComponent: () =>
      import('./pages/course-competencies/course-competencies').then((m) => m.AddonCompetencyCourseCompetenciesPage),
  },
];
