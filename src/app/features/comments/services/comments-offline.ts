import { Injectable } from '@angular/core';
import { CoreOutbox, CoreOutboxEntry } from '@/services/sync/outbox';
import { CoreTextUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { CoreCommentsItem, commentsItemKey } from './comments-item';

/** A new comment, or the number of one that goes. An empty one: what was written before is given up. */
export type CoreCommentsChange = { add: string } | { delete: number };

export const COMMENTS_OUTBOX = new CoreOutbox<CoreCommentsChange>('CoreComments');

/** An item has one at most: who adds another goes on with its text. */
export const NEW_COMMENT = 'new';

/** The comment that waits to be sent. */
export interface CoreCommentsUnsentComment {
  content: string;
  /** Why the site refused it. */
  refusal?: string;
}

/** What the user did to the comments of items, and the site doesn't know yet. */
@Injectable({ providedIn: 'root' })
export class CoreCommentsOfflineProvider {
  async getComment(item: CoreCommentsItem, siteId?: string): Promise<CoreCommentsUnsentComment | undefined> {
    const entry = await COMMENTS_OUTBOX.get(commentsItemKey(item), NEW_COMMENT, siteId);
    return entry && 'add' in entry.data && entry.data.add
      ? { content: entry.data.add, refusal: entry.refusal }
      : undefined;
  }

  /** The comments that go once the site can be reached; with the reason, where it refused. */
  async getDeletedComments(item: CoreCommentsItem, siteId?: string): Promise<Map<number, string | undefined>> {
    const entries = await COMMENTS_OUTBOX.list(commentsItemKey(item), siteId);
    return new Map(entries.flatMap(({ data, refusal }) => ('delete' in data ? [[data.delete, refusal]] : [])));
  }

  /** Keeps a comment after all. False when it is gone by now. */
  async undoDeleteComment(item: CoreCommentsItem, commentId: number, siteId?: string): Promise<boolean> {
    const entry = await COMMENTS_OUTBOX.get(commentsItemKey(item), deletionOf(commentId), siteId);
    if (entry) {
      await COMMENTS_OUTBOX.remove(entry, siteId);
    }
    return !!entry;
  }
}

export class CoreCommentsOffline extends makeSingleton(CoreCommentsOfflineProvider) {}

export function additionTo(item: CoreCommentsItem, content: string) {
  const about = {
    cmId: item.contextLevel === 'module' ? item.instanceId : undefined,
    written: content ? [CoreTextUtils.instance.plainToHtml(content)] : [],
  };
  return { item: commentsItemKey(item), key: NEW_COMMENT, data: { add: content }, about };
}

export function deletionFrom(item: CoreCommentsItem, commentId: number) {
  return {
    item: commentsItemKey(item),
    key: deletionOf(commentId),
    data: { delete: commentId },
    about: { written: [] },
  };
}

function deletionOf(commentId: number): string {
  return `delete${commentId}`;
}

export type CoreCommentsEntry = CoreOutboxEntry<CoreCommentsChange>;
