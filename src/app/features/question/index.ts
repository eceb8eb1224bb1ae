export { CoreQuestionHost } from './components/question-host';
export { CoreQuestionPartComponent } from './components/question-part';
export { CoreQuestionBehaviourDelegate } from './services/behaviour-delegate';
export type { CoreQuestionBehaviourHandler } from './services/behaviour-delegate';
export { CoreQuestionComponent } from './components/question/question';
export { CoreQuestion, CoreQuestionProvider } from './services/question';
export { CoreQuestionDelegate } from './services/question-delegate';
export type { CoreQuestionHandler, CoreQuestionSending } from './services/question-delegate';
export { CoreQuestionHelper, CoreQuestionHelperProvider } from './services/question-helper';
export { CoreQuestionOffline, CoreQuestionOfflineProvider } from './services/question-offline';
export type {
  CoreQuestionAnswers,
  CoreQuestionBehaviourButton,
  CoreQuestionField,
  CoreQuestionRecord,
  CoreQuestionRefusal,
  CoreQuestionSequenceChecks,
} from './services/records';
