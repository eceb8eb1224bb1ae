export { AddonModAssignFeedbackDelegate } from './services/feedback-delegate';
export type { AddonModAssignFeedbackData, AddonModAssignFeedbackHandler } from './services/feedback-delegate';
export { AddonModAssignSubmissionDelegate } from './services/submission-delegate';
export type {
  AddonModAssignPluginInput,
  AddonModAssignSubmissionEditor,
  AddonModAssignSubmissionHandler,
} from './services/submission-delegate';
export type { AddonModAssignPlugin } from './services/assign-records';
