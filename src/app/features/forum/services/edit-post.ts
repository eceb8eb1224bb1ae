import { CoreFileUploader } from '@/services/file-uploader';
import { wordsOf } from '@/services/sync/content-marks';
import { makeSure } from '@/services/sync/lost-answer';
import { CoreDomUtils, CoreTextUtils } from '@/singletons/companions';
import { openModal } from '@/singletons/modal';
import { Translate } from '@/singletons/platform';
import { AddonModForum, AddonModForumProvider } from './forum';
import type { AddonModForumEditedPost, AddonModForumPost, AddonModForumRecord } from './forum-records';

/**
 * Lets the user change a post that is on the site. When the site doesn't take it, the form comes back with what was
 * written.
 *
 * @param show Shows what was changed, under the overlay.
 */
export async function editPost(
  postId: number,
  forum: AddonModForumRecord | undefined,
  componentId: number,
  show: () => Promise<unknown>,
): Promise<void> {
  const component = AddonModForumProvider.COMPONENT;
  const loading = await CoreDomUtils.instance.showModalLoading();
  let post;
  try {
    // What is on the screen has gone through the site's filters: saving that would cost the other languages.
    post = await AddonModForum.instance.getPostToEdit(postId);
  } catch (error) {
    void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.mod_forum.errorgetpost', true);
    return;
  } finally {
    void loading.dismiss();
  }

  const original: AddonModForumEditedPost = {
    id: postId,
    subject: CoreTextUtils.instance.cleanTags(post.subject, true),
    message: post.message,
    files: post.attachments,
  };
  for (let data: AddonModForumEditedPost | undefined = original; ;) {
    data = await openForm({ post: data, original, component, componentId, forum });
    if (!data) {
      return;
    }
    const sending = await CoreDomUtils.instance.showModalLoading('core.sending', true);
    try {
      const options = { component, componentId };
      const attachmentsId = await CoreFileUploader.instance.uploadChangedFiles(data.files, original.files, options);
      const { subject, message } = data;
      await makeSure(AddonModForum.instance.updatePost(postId, subject, message ?? '', attachmentsId), async () => {
        const now = await AddonModForum.instance.getPostToEdit(postId);
        return stateOf(now) !== stateOf(post) && wordsOf(now.message) === wordsOf(message ?? '');
      });
      void CoreFileUploader.instance.clearTmpFiles(data.files);
      await show();
      return;
    } catch (error) {
      await sending.dismiss();
      await (
        await CoreDomUtils.instance.showErrorModalDefault(error, 'addon.mod_forum.errorpost', true)
      )?.onDidDismiss();
    } finally {
      void sending.dismiss();
    }
  }
}

function stateOf({ subject, message, attachments }: AddonModForumPost): string {
  return JSON.stringify([subject, message, attachments.length]);
}

async function openForm(componentProps: Record<string, unknown>): Promise<AddonModForumEditedPost | undefined> {
  const { AddonModForumEditPostPage } = await import('../pages/edit-post/edit-post');
  return openModal(AddonModForumEditPostPage, componentProps, Translate.instance.instant('addon.mod_forum.yourreply'));
}
