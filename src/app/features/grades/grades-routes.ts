/*
 * Maps the gradebook's paths to pages that load on demand. The list of courses and the table at
 * `grade-table` are split views with detail routes of their own, while `course-grades` has plain
 * ones.
 */
import type { Route, Routes } from '@angular/router';
import { splitViewRoute } from '@/components/split-view/routes';

const grade = (path: string): Route => ({
  path,
  loadComponent: () => import('./pages/grade/grade').then((m) => m.CoreGradesGradePage),
});

/** The table of a course, and over it one of its items. */
const course = (path: string): Route[] => [
  { path, loadComponent: () => import('./pages/course/course').then((m) => m.CoreGradesCoursePage) },
  grade(`${path}/item/:gradeId`),
];

/**
 * The pair from `course` is used twice, so both prefixes accept `/item/:gradeId` after the course.
 */
export const GRADES_ROUTES: Routes = [
  splitViewRoute(
    {
      path: 'grades',
      loadComponent: () => import('./pages/courses/courses').then((m) => m.CoreGradesCoursesPage),
    },
    course('course/:courseId'),
  ),
  ...course('course-grades/:courseId'),
  splitViewRoute(
    {
      path: 'grade-table/:courseId',
      loadComponent: () => import('./pages/course-split/course-split').then((m) => m.CoreGradesCourseSplitPage),
    },
    [grade('item/:gradeId')],
  ),
];
