/*
 * Lists the kinds of submission and feedback as plain objects, one for each plugin type, in the
 * shape that the two delegates' handler types demand. The functions that deal with input are
 * imported directly and are there at once, while the components arrive by dynamic import when
 * getComponent is called. A kind without input of its own leaves those functions out.
 */
import { applyComment, commentData, readComment } from '../plugins/feedback-inputs';
import { applyFiles, applyOnlineText } from '../plugins/submission-inputs';
import type { AddonModAssignFeedbackHandler } from '../services/feedback-delegate';
import type { AddonModAssignSubmissionHandler } from '../services/submission-delegate';

// The kinds of submissions and feedback that the app knows by itself.

export const submissionHandlers: readonly AddonModAssignSubmissionHandler[] = [
  {
    name: 'AddonModAssignSubmissionOnlineText',
    type: 'onlinetext',
    title: 'addon.mod_assign_submission_onlinetext.pluginname',
    isEnabled: () => true,
    canEdit: true,
    applyInput: applyOnlineText,
    // The import runs on the first call; later calls get the module that is already loaded.
    getComponent: async () =>
      (await import('../plugins/submission-online-text')).AddonModAssignSubmissionOnlineTextComponent,
  },
  {
    name: 'AddonModAssignSubmissionFile',
    type: 'file',
    title: 'addon.mod_assign_submission_file.pluginname',
    isEnabled: () => true,
    canEdit: true,
    applyInput: applyFiles,
    getComponent: async () => (await import('../plugins/submission-file')).AddonModAssignSubmissionFileComponent,
  },
  {
    name: 'AddonModAssignSubmissionComments',
    type: 'comments',
    title: 'addon.mod_assign_submission_comments.pluginname',
    isEnabled: () => true,
    // Comments are written on their own page: they never keep anybody from editing the rest.
    canEdit: true,
    // There is no applyInput above, because this kind adds nothing to what the edit form saves.
    getComponent: async () =>
      (await import('../plugins/submission-comments')).AddonModAssignSubmissionCommentsComponent,
  },
];

/**
 * Comments are the one kind here with form functions; the other two can only be looked at.
 */
export const feedbackHandlers: readonly AddonModAssignFeedbackHandler[] = [
  {
    name: 'AddonModAssignFeedbackComments',
    type: 'comments',
    title: 'addon.mod_assign_feedback_comments.pluginname',
    isEnabled: () => true,
    readForm: readComment,
    // Hands on the plugin alone and drops further arguments.
    getData: (plugin) => commentData(plugin),
    applyData: applyComment,
    // Ignores whether it is for editing: the same component serves both cases.
    getComponent: async () => (await import('../plugins/feedback-comments')).AddonModAssignFeedbackCommentsComponent,
  },
  {
    name: 'AddonModAssignFeedbackFile',
    type: 'file',
    title: 'addon.mod_assign_feedback_file.pluginname',
    isEnabled: () => true,
    // When editing, the answer is undefined and the module isn't even loaded.
    getComponent: async (_, edit) =>
      edit ? undefined : (await import('../plugins/feedback-file')).AddonModAssignFeedbackFileComponent,
  },
  {
    name: 'AddonModAssignFeedbackEditpdf',
    type: 'editpdf',
    title: 'addon.mod_assign_feedback_editpdf.pluginname',
    isEnabled: () => true,
    // Comes from the same module as the file feedback, so loading either brings both.
    getComponent: async (_, edit) =>
      edit ? undefined : (await import('../plugins/feedback-file')).AddonModAssignFeedbackEditpdfComponent,
  },
];
