/*
 * Converts a feedback comment between the plugin record and the flat fields of the grading form.
 * On the way out file addresses in the HTML are turned back into placeholders, and on the way in
 * they are filled in again, both with the plugin's own embedded files.
 */
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { readForm } from '@/services/utils/dom/forms';
import { replacePluginfileUrls, restorePluginfileUrls } from '@/services/utils/text/plugin-files';
import type { AddonModAssignPlugin } from '../services/assign-records';
import type { AddonModAssignFeedbackData } from '../services/feedback-delegate';
import { embeddedFilesOf, textOf, withText } from '../services/plugin-records';

// What the site's grading form takes of a comment, and the way back from it.

/** The editor's field. */
export const COMMENT_FIELD = 'assignfeedbackcomments_editor';
const TEXT = `${COMMENT_FIELD}[text]`;

export function commentData(plugin: AddonModAssignPlugin, html = textOf(plugin)): AddonModAssignFeedbackData {
  return {
    [TEXT]: restorePluginfileUrls(html, embeddedFilesOf(plugin) as CoreWSFileRecord[]),
    [`${COMMENT_FIELD}[format]`]: '1',
  };
}

export function readComment(plugin: AddonModAssignPlugin, form: HTMLFormElement): AddonModAssignFeedbackData {
  // The empty string matters: undefined would trigger the default of `html` and send the stored
  // comment again.
  return commentData(plugin, readForm(form)[COMMENT_FIELD] ?? '');
}

export function applyComment(plugin: AddonModAssignPlugin, data: AddonModAssignFeedbackData): AddonModAssignPlugin {
  // Only a missing field leaves the plugin alone; an empty string is a comment that was cleared,
  // and is applied.
  return data[TEXT] === undefined
    ? plugin
    : withText(plugin, 'comments', replacePluginfileUrls(data[TEXT], embeddedFilesOf(plugin) as CoreWSFileRecord[]));
}
