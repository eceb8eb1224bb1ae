import { markFiles, wordsOf } from '@/services/sync/content-marks';
import { CoreTextUtils } from '@/singletons/companions';
import type { AddonModForumOfflineEdit } from './forum-offline';
import type { AddonModForumPost } from './forum-records';

// A post can be changed by its author and by teachers. What one of them does must not undo what the other has just done.

/** Tells one version of a post from another, as `getPostToEdit` gives them. */
export async function versionOf({ subject, message, attachments }: AddonModForumPost): Promise<string> {
  return JSON.stringify([subject, message, await markFiles(attachments)]);
}

export function hasWords(post: AddonModForumPost, written: { subject: string; message: string }): boolean {
  return (
    wordsOf(post.subject) === wordsOf(CoreTextUtils.instance.escapeHTML(written.subject)) &&
    wordsOf(post.message) === wordsOf(written.message)
  );
}

/** Whether the site has got a change, of which only the answer was lost. */
export async function hasEdit(post: AddonModForumPost, edit: AddonModForumOfflineEdit): Promise<boolean> {
  return hasWords(post, edit) && (await versionOf(post)) !== edit.basedOn;
}

/** Whether the post isn't the one any more that the user has changed. */
export async function isChangedByOthers(post: AddonModForumPost, edit: AddonModForumOfflineEdit): Promise<boolean> {
  const { basedOn, sentBefore } = edit;
  return (await versionOf(post)) !== basedOn && !(sentBefore && hasWords(post, sentBefore));
}
