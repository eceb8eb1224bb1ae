import { Injectable } from '@angular/core';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import type { CoreOutboxEntry } from '@/services/sync/outbox';
import { CoreOutboxSync } from '@/services/sync/outbox-sync';
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { AddonMessages, AddonMessagesProvider } from './messages';
import { AddonMessagesOlder } from './messages-older';
import { AddonMessagesPlace, AddonMessagesUnsentMessage, MESSAGES_OUTBOX } from './messages-offline';
import type { AddonMessagesMessage, AddonMessagesNewMessageData } from './messages-records';
import { isNewer, markOf, wordsOf } from './shown-messages';

/** What `SENT_EVENT` carries: the site has a message that was written here. */
export interface AddonMessagesSentData extends AddonMessagesPlace {
  /** That of the waiting message. */
  key: string;
  /** As the site has it. */
  message: AddonMessagesMessage;
}

/** Milliseconds without a word after which a conversation may have gone on elsewhere. */
const PAUSE = 10_000;

/** Setting of a site: the last message that it took from this device, by conversation: its mark, and its key here. */
const LAST_SENT = 'AddonMessagesLastSent:';

/** Sends messages, each once and in their order. */
@Injectable({ providedIn: 'root' })
export class AddonMessagesSyncProvider extends CoreOutboxSync<AddonMessagesUnsentMessage> {
  /** Something was sent or refused that nobody waited for. */
  static readonly AUTO_SYNCED = 'addon_messages_auto_synced';
  /** Carries an `AddonMessagesSentData`. */
  static readonly SENT_EVENT = 'addon_messages_sent';

  constructor() {
    super(MESSAGES_OUTBOX, MESSAGES_OUTBOX.name, AddonMessagesSyncProvider.AUTO_SYNCED);
  }

  protected getEventData(item: string): object {
    return { item };
  }

  protected async send(entry: CoreOutboxEntry<AddonMessagesUnsentMessage>, siteId: string): Promise<void> {
    const { conversationId, userId, text } = entry.data;
    const sent = conversationId
      ? { conversationId, message: await AddonMessages.instance.sendToConversation(conversationId, text, siteId) }
      : await AddonMessages.instance.sendToUser(userId ?? 0, text, siteId);
    await this.tell(entry, sent.message, sent.conversationId, siteId);
  }

  /**
   * The mark of the newest message before this one. Nobody waits for that question before each message: while one talks,
   * the device knows it. What was written long ago is sent by itself.
   */
  protected override async findSame(
    { data, time }: CoreOutboxEntry<AddonMessagesUnsentMessage>,
    { siteId = '' }: CoreReadOptions,
  ): Promise<readonly number[]> {
    const isTalking = Math.abs(Date.now() - time) < PAUSE && (await this.hasConversations(siteId));
    const readingStrategy = isTalking ? ReadingStrategy.PreferCache : ReadingStrategy.OnlyNetwork;
    const { messages } = await this.readNewest(data, { siteId, readingStrategy });
    return messages.length ? [Math.max(...messages.map(markOf))] : [];
  }

  /** Looks for the same words by the user at the end of the conversation, later than all that was there before. */
  protected override async hasArrived(
    entry: CoreOutboxEntry<AddonMessagesUnsentMessage>,
    siteId: string,
  ): Promise<boolean> {
    const site = await CoreSites.instance.getSite(siteId);
    const [lastMark, lastKey] = String(await site.getLocalSiteConfig(LAST_SENT + entry.item, 0)).split(' ');
    if (lastKey === entry.key) {
      // The app was closed before the entry was gone.
      return true;
    }
    const options = { siteId, readingStrategy: ReadingStrategy.OnlyNetwork };
    const { messages, conversationId } = await this.readNewest(entry.data, options);
    const before = [...entry.known, Number(lastMark)];
    // Of several, the one that was sent first.
    const found = messages.findLast(
      (message) =>
        message.useridfrom === site.getUserId() &&
        isNewer(message, before) &&
        wordsOf(message.text) === wordsOf(entry.data.text),
    );
    if (found) {
      await this.tell(entry, found, conversationId, siteId);
    }
    return !!found;
  }

  protected override async getWarning(
    { data }: CoreOutboxEntry<AddonMessagesUnsentMessage>,
    reason: string,
  ): Promise<string> {
    return Translate.instance.instant('addon.messages.warningmessagenotsent', {
      conversation: data.conversation.name,
      error: reason,
    });
  }

  private async readNewest(
    { conversationId, userId = 0 }: AddonMessagesUnsentMessage,
    options: CoreReadOptions,
  ): Promise<{ messages: AddonMessagesMessage[]; conversationId?: number }> {
    if (!(await this.hasConversations(options.siteId))) {
      return AddonMessagesOlder.instance.getDiscussion(userId, 0, options);
    }
    const id = conversationId ?? (await AddonMessages.instance.getConversationWith(userId, options))?.id;
    if (!id) {
      return { messages: [] };
    }
    const { messages } = await AddonMessages.instance.getConversationMessages(id, { ...options, excludePending: true });
    return { messages, conversationId: id };
  }

  private async hasConversations(siteId?: string): Promise<boolean> {
    return (await CoreSites.instance.getSite(siteId)).wsAvailable('core_message_get_conversations');
  }

  private async tell(
    { item, key = '', data }: CoreOutboxEntry<AddonMessagesUnsentMessage>,
    message: AddonMessagesMessage,
    conversationId: number | undefined,
    siteId: string,
  ): Promise<void> {
    // Before the entry goes: who says the same twice has said it twice.
    const site = await CoreSites.instance.getSite(siteId);
    await site.setLocalSiteConfig(LAST_SENT + item, `${markOf(message)} ${key}`);
    const sent: AddonMessagesSentData = { key, message, conversationId, userId: data.userId };
    CoreEvents.trigger(AddonMessagesSyncProvider.SENT_EVENT, sent, siteId);
    const news: AddonMessagesNewMessageData = { message, conversationId, userId: data.userId };
    CoreEvents.trigger(AddonMessagesProvider.NEW_MESSAGE_EVENT, news, siteId);
  }
}

export class AddonMessagesSync extends makeSingleton(AddonMessagesSyncProvider) {}
