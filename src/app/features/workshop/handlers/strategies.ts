/*
 * Lists the built-in assessment strategies, each with its strategy name, its parts and a loader
 * for its component. The components are imported only when getComponent is called, so the list
 * itself brings in none of their code.
 */
import type { AddonWorkshopAssessmentStrategyHandler } from '../services/strategy-delegate';

// The ways to assess that the app knows by itself.

export const strategyHandlers: readonly AddonWorkshopAssessmentStrategyHandler[] = [
  {
    name: 'AddonModWorkshopAssessmentStrategyAccumulative',
    strategyName: 'accumulative',
    isEnabled: () => true,
    parts: ['grade', 'peercomment'],
    // Gives the class itself rather than the module. A failed import rejects the returned promise,
    // so it reaches whoever asked for the component.
    getComponent: async () =>
      (await import('../strategies/accumulative')).AddonModWorkshopAssessmentStrategyAccumulativeComponent,
  },
  {
    name: 'AddonModWorkshopAssessmentStrategyComments',
    strategyName: 'comments',
    isEnabled: () => true,
    parts: ['peercomment'],
    getComponent: async () =>
      (await import('../strategies/comments')).AddonModWorkshopAssessmentStrategyCommentsComponent,
  },
  {
    name: 'AddonModWorkshopAssessmentStrategyNumErrors',
    strategyName: 'numerrors',
    isEnabled: () => true,
    parts: ['grade', 'peercomment'],
    getComponent: async () =>
      (await import('../strategies/numerrors')).AddonModWorkshopAssessmentStrategyNumerrorsComponent,
  },
  {
    name: 'AddonModWorkshopAssessmentStrategyRubric',
    strategyName: 'rubric',
    isEnabled: () => true,
    parts: ['chosenlevelid'],
    getComponent: async () => (await import('../strategies/rubric')).AddonModWorkshopAssessmentStrategyRubricComponent,
  },
];
