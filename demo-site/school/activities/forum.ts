import type { ActivityPlan } from '../courses.ts';

/** One of each kind. What stands in them: `school/discussions.ts`. */
export const forums = (now: number): ActivityPlan[] => [
  {
    type: 'forum',
    name: 'Talk at the pier',
    intro: '<p>Questions, finds and plans for the weekend.</p>',
    groupMode: 2,
    completion: 2,
    doneWhen: 'submitted',
    settings: { kind: 'general', assessed: 1, ratingScale: 10, studentsRate: true },
    changed: now - 40 * 86400,
  },
  {
    type: 'forum',
    name: 'News from the boats',
    intro: '<p>What your teachers want you to know.</p>',
    settings: { kind: 'news' },
  },
  {
    type: 'forum',
    name: 'Which boat shall we paint first?',
    intro: '<p>We have paint for one. <strong>Say which, and why.</strong></p>',
    settings: { kind: 'single', due: now + 3 * 86400, cutoff: now + 10 * 86400 },
  },
  {
    type: 'forum',
    name: 'My question to the sea',
    intro: '<p>One question from each of you.</p>',
    settings: { kind: 'eachuser', maxFiles: 0 },
  },
  {
    type: 'forum',
    name: 'Guess the sound',
    intro: '<p>Answer first; then you see what the others heard.</p>',
    settings: { kind: 'qanda' },
  },
  {
    type: 'forum',
    name: 'Log book',
    intro: '<p>A few lines for every day at sea.</p>',
    settings: { kind: 'blog', cutoff: now - 2 * 86400 },
  },
];
