import { Injectable } from '@angular/core';
import { translatedError } from '@/classes/translated-error';
import { CoreOutbox, CoreOutboxChange, CoreOutboxEntry } from '@/services/sync/outbox';
import { CoreSites, CoreSync } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type { AddonMessagesConversation, AddonMessagesMessage } from './messages-records';

/** With whom: in a group its number, else the other one. */
export interface AddonMessagesPlace {
  conversationId?: number;
  userId?: number;
}

/** What the list shows of a conversation that so far exists only on the device. */
export type AddonMessagesPartner = Pick<AddonMessagesConversation, 'type' | 'name' | 'imageurl' | 'isfavourite'>;

/** A message that the site doesn't have yet. */
export interface AddonMessagesUnsentMessage extends AddonMessagesPlace {
  /** HTML */
  text: string;
  conversation: AddonMessagesPartner;
}

export const MESSAGES_OUTBOX = new CoreOutbox<AddonMessagesUnsentMessage>('AddonMessages');

/** A message that waits, as a conversation shows it. */
export interface AddonMessagesPendingMessage extends AddonMessagesMessage {
  pending: true;
  /** Tells it apart from all others, also once the site has it. */
  key: string;
  /** Why the site refused it. */
  refusal?: string;
  /** It was sent, but no answer has come yet: the site may have it. These with the same words are others. */
  known?: readonly number[];
}

/** An offline message as the list of conversations reads it. */
export interface AddonMessagesOfflineMessage extends AddonMessagesPlace {
  /** HTML */
  text: string;
  /** In milliseconds. */
  timecreated: number;
  conversation: AddonMessagesPartner;
}

/** What is sent in one go, in its order. A person keeps the same one when the conversation gets a number. */
export function itemOf({ conversationId, userId }: AddonMessagesPlace): string {
  return userId ? `user#${userId}` : `conversation#${conversationId}`;
}

let written = 0;

/** @param key Of an earlier try with the same message. */
export function messageChange(
  message: AddonMessagesUnsentMessage,
  key = `${Date.now()}-${++written}`,
): CoreOutboxChange<AddonMessagesUnsentMessage> & { key: string } {
  const about = { place: message.conversation.name, written: [message.text] };
  return { item: itemOf(message), key, data: message, about };
}

/** What was written and the site lacks. Sites are the current one by default. */
@Injectable({ providedIn: 'root' })
export class AddonMessagesOfflineProvider {
  /** What waits in a conversation, the oldest first. */
  async getPendingMessages(place: AddonMessagesPlace, siteId?: string): Promise<AddonMessagesPendingMessage[]> {
    const me = (await CoreSites.instance.getSite(siteId)).getUserId();
    return (await this.getEntries(place, siteId)).map((entry) => readPending(entry, me));
  }

  /** What of a conversation waits, each to be synchronised by itself. */
  async getItems(place: AddonMessagesPlace, siteId?: string): Promise<string[]> {
    return [...new Set((await this.getEntries(place, siteId)).map(({ item }) => item))];
  }

  /** The last one that waits in each conversation. */
  async getLastMessages(siteId?: string): Promise<AddonMessagesOfflineMessage[]> {
    const last = new Map<string, AddonMessagesOfflineMessage>();
    for (const { item, data, time } of await MESSAGES_OUTBOX.list(undefined, siteId)) {
      last.set(item, { ...data, timecreated: time });
    }
    return [...last.values()];
  }

  /** The user takes a message back. Fails when it has gone already: others have read it, or will. */
  async deleteMessage(place: AddonMessagesPlace, key: string, siteId?: string): Promise<void> {
    for (const item of await this.getItems(place, siteId)) {
      // One that is being sent can't be held back.
      await CoreSync.instance.waitForSync(MESSAGES_OUTBOX.name, item, siteId);
    }
    const entry = (await this.getEntries(place, siteId)).find((one) => one.key === key);
    if (!entry) {
      throw translatedError('addon.messages.alreadysent');
    }
    await MESSAGES_OUTBOX.remove(entry, siteId);
  }

  private async getEntries(
    { conversationId, userId }: AddonMessagesPlace,
    siteId?: string,
  ): Promise<CoreOutboxEntry<AddonMessagesUnsentMessage>[]> {
    return (await MESSAGES_OUTBOX.list(undefined, siteId)).filter(
      // Who wrote before the app knew both may have named only one of them.
      ({ data }) => (userId && data.userId === userId) || (conversationId && data.conversationId === conversationId),
    );
  }
}

export class AddonMessagesOffline extends makeSingleton(AddonMessagesOfflineProvider) {}

function readPending(
  { id, key = '', data, time, refusal, maybeSent, known }: CoreOutboxEntry<AddonMessagesUnsentMessage>,
  me: number,
): AddonMessagesPendingMessage {
  // Below all that a site gives.
  const waiting = { id: -id, key, useridfrom: me, text: data.text, timecreated: time, pending: true, refusal } as const;
  return maybeSent ? { ...waiting, known } : waiting;
}
