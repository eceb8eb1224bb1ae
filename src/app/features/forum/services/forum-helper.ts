import { Injectable } from '@angular/core';
import { translatedError } from '@/classes/translated-error';
import { CoreFileUploader } from '@/services/file-uploader';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreTextUtils, CoreTimeUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModForum } from './forum';
import { AddonModForumStoredEdit, AddonModForumStoredReply, writtenIn } from './forum-offline';
import type {
  AddonModForumAccessInformation,
  AddonModForumAuthor,
  AddonModForumDiscussion,
  AddonModForumPlace,
  AddonModForumPost,
  AddonModForumPostData,
  AddonModForumRecord,
  AddonModForumUnsentPost,
} from './forum-records';

/** The arrangements of a discussion's posts. */
export type AddonModForumArrangement = 'flat-oldest' | 'flat-newest' | 'nested';

/** Rules that several screens of a forum share. */
@Injectable({ providedIn: 'root' })
export class AddonModForumHelperProvider {
  /** Looks through the forum's list: the site can't be asked for one discussion. */
  async getDiscussionById(
    forum: AddonModForumPlace,
    discussionId: number,
    options?: CoreReadOptions,
  ): Promise<AddonModForumDiscussion> {
    for (let page = 0, more = true; more; page++) {
      const { discussions, canLoadMore } = await AddonModForum.instance.getDiscussions(forum, 1, page, options);
      const found = discussions.find(({ discussion }) => discussion === discussionId);
      if (found) {
        return found;
      }
      more = canLoadMore;
    }
    throw translatedError('core.course.errorgetmodule');
  }

  /** Whether the user changed what a form first showed. A field that is empty again counts as untouched. */
  hasPostDataChanged(post: AddonModForumPostData, original: AddonModForumPostData): boolean {
    return (
      post.subject !== original.subject ||
      (post.message ?? '') !== (original.message ?? '') ||
      CoreFileUploader.instance.areFileListDifferent(post.files, original.files)
    );
  }

  /** Whether a post has a subject and a text. */
  canSend({ subject, message }: AddonModForumPostData): boolean {
    return !!subject.trim() && !!message && !CoreTextUtils.instance.htmlIsBlank(message);
  }

  /** Until when one can write, where that is limited. Plain text. */
  getAvailabilityMessage(
    { duedate = 0, cutoffdate = 0 }: AddonModForumRecord,
    { cancanoverridecutoff }: AddonModForumAccessInformation = {},
  ): string {
    const now = CoreTimeUtils.instance.timestamp();
    const say = (key: string, time: number): string =>
      Translate.instance.instant(`addon.mod_forum.${key}`, { $a: CoreTimeUtils.instance.userDate(time * 1000) });
    if (cutoffdate && cutoffdate < now && !cancanoverridecutoff) {
      return say('closed', cutoffdate);
    }
    const due = duedate ? [say(duedate < now ? 'duepassed' : 'due', duedate)] : [];
    return [...due, ...(cutoffdate > now ? [say('closes', cutoffdate)] : [])].join(' ');
  }

  /** What waits on the device, for `addUnsent`. The id of a reply is the answered post's, below 0. */
  toPost(
    { data, filesId, refusal }: AddonModForumStoredReply | AddonModForumStoredEdit,
    attachments: AddonModForumPost['attachments'],
  ): AddonModForumUnsentPost {
    const { subject, message } = writtenIn(data);
    // It was typed as plain text.
    const text = { subject: CoreTextUtils.instance.escapeHTML(subject), message, refusal };
    if ('edit' in data) {
      return { id: data.edit.postId, isEdited: true, ...text, ...(filesId && { attachments }) };
    }
    const { postId, isPrivate } = data.reply;
    return { id: -postId, parentid: postId, isprivatereply: isPrivate, ...text, attachments };
  }

  /** The posts of a discussion with what the user has written since. That outlives the posts that it belongs to. */
  addUnsent(
    posts: readonly AddonModForumPost[],
    unsent: readonly AddonModForumUnsentPost[],
    author: AddonModForumAuthor,
  ): AddonModForumPost[] {
    const all = new Map(posts.map((post) => [post.id, post]));
    for (const post of unsent) {
      all.set(post.id, { ...(all.get(post.id) ?? emptyPost(author)), ...post });
    }
    return [...all.values()];
  }

  /** Somebody may delete a post while the user answers it: that must not take the text away. */
  keepAnswered(posts: readonly AddonModForumPost[], answered?: AddonModForumPost): readonly AddonModForumPost[] {
    if (!answered || posts.some(({ id }) => id === answered.id)) {
      return posts;
    }
    const capabilities = { reply: false, edit: false, delete: false };
    return [...posts, { ...answered, isGone: true, capabilities }];
  }

  /** The posts below the first one, as they are to be shown. Unsent replies are the newest. */
  arrange(posts: readonly AddonModForumPost[], arrangement: AddonModForumArrangement): AddonModForumPost[] {
    const age = (post: AddonModForumPost): number => post.timecreated || Infinity;
    const sorted = posts.toSorted((a, b) => (age(a) === age(b) ? 0 : age(a) - age(b)));
    const replies = sorted.filter(({ parentid }) => parentid);
    if (arrangement !== 'nested') {
      return arrangement === 'flat-oldest' ? replies : replies.reverse();
    }
    const nodes = new Map(sorted.map((post) => [post.id, { ...post, children: [] as AddonModForumPost[] }]));
    const top: AddonModForumPost[] = [];
    for (const node of nodes.values()) {
      const parent = nodes.get(node.parentid);
      if (node.parentid) {
        // The answered post may be hidden from the user.
        (parent?.parentid ? parent.children : top).push(node);
      }
    }
    return top;
  }
}

function emptyPost(author: AddonModForumAuthor): AddonModForumPost {
  return {
    id: 0,
    // Answers something that nobody can see.
    parentid: -1,
    subject: '',
    replysubject: '',
    message: '',
    author,
    timecreated: 0,
    unread: false,
    isprivatereply: false,
    capabilities: { reply: false, edit: false, delete: false },
    attachments: [],
    tags: [],
  };
}

export class AddonModForumHelper extends makeSingleton(AddonModForumHelperProvider) {}
