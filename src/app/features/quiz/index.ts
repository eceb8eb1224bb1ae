export { AddonModQuizAccessRuleDelegate } from './services/access-rule-delegate';
export type { AddonModQuizAccessRuleHandler } from './services/access-rule-delegate';
export type { AddonModQuizPreflightData, AddonModQuizQuiz } from './services/quiz-records';
