import { Injectable } from '@angular/core';
import { CoreActivityAnswers } from '@/core/courses/services/activity-answers';
import { CoreActivityRecords } from '@/core/courses/services/activity-records';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type { AddonModChatMessage, AddonModChatRecord, AddonModChatSession, AddonModChatUser } from './chat-records';

/** A message as the site gives it: from the room, or from a session of the past. */
type WSMessage = Omit<AddonModChatMessage, 'system' | 'beep'> &
  ({ system: boolean | number } | { issystem: boolean | number });

type OfModule = CoreReadOptions & { cmId: number };

/** Chats on the site: being in a room, and what was said in it before. Nothing waits on the device. */
@Injectable({ providedIn: 'root' })
export class AddonModChatProvider {
  static readonly COMPONENT = 'mod_chat';
  /** So often an open room asks for new messages, in milliseconds. */
  static readonly POLL_INTERVAL = 4000;

  private readonly chats = new CoreActivityRecords<AddonModChatRecord>('mod_chat_get_chats_by_courses', 'chats');
  private readonly answers = new CoreActivityAnswers(AddonModChatProvider.COMPONENT);

  getChat(courseId: number, cmId: number, options?: CoreReadOptions): Promise<AddonModChatRecord> {
    return this.chats.get(courseId, cmId, options);
  }

  // In the room. The site forgets who is silent for long: then these fail with "notlogged", and one has to enter again.

  /** Enters a room, and gives the key to all that one does there. */
  async loginUser(chatId: number): Promise<string> {
    const { chatsid } = await this.ask<{ chatsid: string }>('mod_chat_login_user', { chatid: chatId });
    return chatsid;
  }

  /** Who is there now. */
  getChatUsers(sessionId: string): Promise<{ users: AddonModChatUser[] }> {
    return this.ask('mod_chat_get_chat_users', { chatsid: sessionId });
  }

  /** What was said after a time, the oldest first. */
  async getLatestMessages(sessionId: string, since: number): Promise<AddonModChatMessage[]> {
    const { messages } = await this.ask<{ messages: WSMessage[] }>('mod_chat_get_chat_latest_messages', {
      chatsid: sessionId,
      chatlasttime: since,
    });
    return messages.map(readMessage);
  }

  /** Says something, or beeps somebody. */
  async sendMessage(sessionId: string, text: string, beep = ''): Promise<void> {
    const site = await CoreSites.instance.getSite();
    await site.write('mod_chat_send_chat_message', { chatsid: sessionId, messagetext: text, beepid: beep });
  }

  // Past sessions

  areSessionsAvailable(): boolean {
    const site = CoreSites.instance.getCurrentSite();
    return !!site?.wsAvailable('mod_chat_get_sessions') && site.wsAvailable('mod_chat_get_session_messages');
  }

  /** The latest first. `showAll`: also those that the site counts as incomplete. */
  async getSessions(
    chatId: number,
    groupId: number,
    showAll: boolean,
    options: OfModule,
  ): Promise<AddonModChatSession[]> {
    const { sessions } = await this.answers.read<{ sessions: AddonModChatSession[] }>(
      'mod_chat_get_sessions',
      { chatid: chatId, groupid: groupId, showall: showAll },
      options,
    );
    return sessions.toSorted((a, b) => b.sessionstart - a.sessionstart);
  }

  /** What was said in a session, the oldest first. */
  async getSessionMessages(
    chatId: number,
    { sessionstart, sessionend }: Pick<AddonModChatSession, 'sessionstart' | 'sessionend'>,
    groupId: number,
    options: OfModule,
  ): Promise<AddonModChatMessage[]> {
    const { messages } = await this.answers.read<{ messages: WSMessage[] }>(
      'mod_chat_get_session_messages',
      { chatid: chatId, sessionstart, sessionend, groupid: groupId },
      options,
    );
    return messages.map(readMessage);
  }

  /** For what would be of no use a moment later. */
  private async ask<Reply>(method: string, args: Record<string, unknown>): Promise<Reply> {
    const site = await CoreSites.instance.getSite();
    return site.write<Reply>(method, args, { changesNothing: true });
  }
}

export class AddonModChat extends makeSingleton(AddonModChatProvider) {}

function readMessage({ id, userid, message, timestamp, ...more }: WSMessage): AddonModChatMessage {
  const system = !!('system' in more ? more.system : more.issystem);
  const [, beep = ''] = (!system && /^beep (all|\d+)$/.exec(message.trim())) || [];
  return { id, userid, message, timestamp, system, beep };
}
