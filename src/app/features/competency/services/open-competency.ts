import { CoreNavigator } from '@/singletons/companions';

/** A learning plan, or a course and one of its people: the signed-in user when nobody is named. */
export type AddonCompetencyPlace = { planId: number } | { courseId: number; userId?: number };

/** Opens a competency of a plan or a course: with the others beside it where there is room for both. */
export function openCompetencyOf(place: AddonCompetencyPlace, competencyId: number): void {
  const hasRoom = matchMedia('(min-width: 768px)').matches;
  const page = hasRoom ? 'AddonCompetencyCompetenciesPage' : 'AddonCompetencyCompetencyPage';
  void CoreNavigator.instance.push(page, { ...place, competencyId });
}
