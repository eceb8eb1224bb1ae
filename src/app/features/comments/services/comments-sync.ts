/*
 * Carries the outbox of comments to the site, on top of the general CoreOutboxSync. An entry holds
 * either the text of a new comment or the number of one to delete, and send() turns it into calls
 * to the site. As a comment may have arrived without the app hearing of it, findSame() looks for
 * it among the user's own. After a run that changed or refused something, listeners learn that the
 * item's comments are different.
 */
import { Injectable } from '@angular/core';
import { CoreWSError, CoreWSErrorSource } from '@/classes/errors';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import type { CoreSyncResult } from '@/services/sync/feature-sync';
import { CoreOutboxSync } from '@/services/sync/outbox-sync';
import { CoreSites, CoreTextUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { CoreComments, CoreCommentsProvider } from './comments';
import { CoreCommentsItem, commentsItemKey, readCommentsItemKey, toSiteItem } from './comments-item';
import { COMMENTS_OUTBOX, CoreCommentsChange, CoreCommentsEntry, NEW_COMMENT, additionTo } from './comments-offline';

/** Sends what was written and deleted. */
@Injectable({ providedIn: 'root' })
export class CoreCommentsSyncProvider extends CoreOutboxSync<CoreCommentsChange> {
  /** Comments of an item were sent or refused while nobody asked for it. Carries the `CoreCommentsItem`. */
  static readonly AUTO_SYNCED = 'core_comments_auto_synced';
  /** Under this name the form blocks the item whose comment it edits. */
  static readonly COMPONENT = 'CoreComments';

  constructor() {
    // The add page takes its block under the same COMPONENT name, with the item's key. If the
    // names differed, the block wouldn't hold back this synchronisation.
    super(COMMENTS_OUTBOX, CoreCommentsSyncProvider.COMPONENT, CoreCommentsSyncProvider.AUTO_SYNCED);
  }

  /** Gives up the new comment. It may have arrived without an answer: then it goes there too. */
  async discardComment(item: CoreCommentsItem, siteId: string): Promise<void> {
    const key = commentsItemKey(item);
    // If the entry can't be taken back but still exists, it is replaced by an empty addition under
    // the same key. Sending that deletes an earlier arrival and adds nothing.
    if (!(await this.takeBack(key, NEW_COMMENT, siteId)) && (await this.outbox.get(key, NEW_COMMENT, siteId))) {
      const nothing = additionTo(item, '');
      await this.outbox.put(nothing, siteId);
      await this.sendNow(nothing, siteId);
    }
  }

  protected getEventData(item: string): object {
    // Outbox entries know their item by key; listeners get the item itself.
    return readCommentsItemKey(item);
  }

  protected async send(entry: CoreCommentsEntry, siteId: string): Promise<void> {
    const { item, data } = entry;
    const site = await CoreSites.instance.getSite(siteId);
    if ('add' in data) {
      // With text "Hi" and an earlier comment 41, 41 is deleted and "Hi" is added. With empty text
      // the work ends after the deletion.
      const earlier = await this.findEarlier(entry, siteId);
      if (earlier) {
        // Comments can't be changed.
        await site.write('core_comment_delete_comments', { comments: [earlier] });
      }
      if (data.add) {
        const comment = { ...toSiteItem(readCommentsItemKey(item)), content: data.add };
        await site.write('core_comment_add_comments', { comments: [comment] });
      }
      return;
    }
    const warnings = await site.write<CoreWSErrorSource[] | null>('core_comment_delete_comments', {
      comments: [data.delete],
    });
    // A comment the site can't find is already gone, which is what was wanted, so that warning
    // doesn't fail the entry. The first other warning does. An answer of null counts as no
    // warnings.
    const [refusal] = (warnings ?? []).filter(({ warningcode }) => warningcode !== 'commentnotfound');
    if (refusal) {
      throw new CoreWSError(refusal);
    }
  }

  /** The latest comments tell. */
  protected override async findSame({ item, data }: CoreCommentsEntry, options: CoreReadOptions): Promise<number[]> {
    // Deletions and given-up comments have no text to look for.
    if (!('add' in data) || !data.add) {
      return [];
    }
    const { comments } = await CoreComments.instance.getComments(readCommentsItemKey(item), 0, options);
    const userId = (await CoreSites.instance.getSite(options.siteId)).getUserId();
    // Both sides lose their white space: "Good\n work" and "Good work" both become "Goodwork".
    // Several comments can match, and all their numbers are returned.
    const text = withoutSpace(data.add);
    const wordsOf = (html: string): string => withoutSpace(CoreTextUtils.instance.decodeHTMLEntities(html));
    return comments.filter(({ userid, content }) => userid === userId && wordsOf(content) === text).map(({ id }) => id);
  }

  protected override async synchronise(item: string, siteId: string): Promise<CoreSyncResult> {
    const result = await super.synchronise(item, siteId);
    // Warnings count as well: a refused entry changes what is to be shown, even if the site took
    // nothing.
    if (result.updated || result.warnings.length) {
      CoreEvents.trigger(CoreCommentsProvider.COMMENTS_CHANGED, readCommentsItemKey(item), siteId);
    }
    return result;
  }

  protected override async getWarning({ data }: CoreCommentsEntry, reason: string): Promise<string> {
    // For a deletion or an empty addition the reason stands alone, since no written comment was
    // left unsent.
    return 'add' in data && data.add
      ? Translate.instance.instant('core.comments.warningcommentsnotsent', { error: reason })
      : reason;
  }
}

export class CoreCommentsSync extends makeSingleton(CoreCommentsSyncProvider) {}

/** The site makes paragraphs and line breaks of its own. */
function withoutSpace(text: string): string {
  return text.replace(/\s+/g, '');
}
