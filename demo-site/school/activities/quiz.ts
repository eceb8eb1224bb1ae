import type { ActivityPlan } from '../courses.ts';

export const quizzes = (now: number): ActivityPlan[] => [
  {
    type: 'quiz',
    name: 'Tides and currents',
    intro: '<p>All kinds of questions. Two attempts.</p>',
    completion: 2,
    doneWhen: 'graded',
    settings: { due: now + 6 * 86400 },
  },
];
