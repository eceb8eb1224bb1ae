export type { AddonWorkshopAssessmentStrategyHandler } from './services/strategy-delegate';
export { AddonModWorkshopStrategyForm } from './strategies/form';
