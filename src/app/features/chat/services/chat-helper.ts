import { Injectable } from '@angular/core';
import { idOf, nameOf } from '@/components/user-avatar/user-record';
import type { CoreUserLike } from '@/components/user-avatar/user-record';
import { CoreTimeUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type { AddonModChatMessage, AddonModChatNotice, AddonModChatRow } from './chat-records';

/** Gives the person with an id; the id as a name when nobody knows more. */
export type AddonModChatPeople = (id: number) => CoreUserLike;

/** How messages stand on the screen. */
@Injectable({ providedIn: 'root' })
export class AddonModChatHelperProvider {
  /**
   * Puts new messages behind those that are shown, the oldest first, each once. Rows that stay the same stay the same
   * objects: a long talk isn't drawn again for every word.
   */
  formatMessages(
    messages: readonly AddonModChatMessage[],
    currentUserId: number,
    people: AddonModChatPeople,
    shown: readonly AddonModChatRow[] = [],
  ): readonly AddonModChatRow[] {
    const known = new Set(shown.map(({ id }) => id));
    const added = messages
      .filter((message) => !known.has(message.id))
      .map((message) => this.toRow(message, currentUserId, people, shown.length > 0))
      // What is between two others is nothing to look at.
      .filter(({ special, notice }) => !special || notice);
    if (!added.length) {
      return shown;
    }
    // One that was written earlier can still come later: then its neighbours change too.
    const first = added.reduce((earliest, row) => (compare(row, earliest) < 0 ? row : earliest));
    const kept = shown.findLastIndex((row) => compare(row, first) < 0);
    const start = Math.max(0, kept);
    const rest = [...shown.slice(start), ...added].sort(compare);
    return [...shown.slice(0, start), ...place(rest, shown[start - 1])];
  }

  private toRow(
    message: AddonModChatMessage,
    currentUserId: number,
    people: AddonModChatPeople,
    isNew: boolean,
  ): AddonModChatRow {
    const user = people(message.userid);
    return {
      ...message,
      user: { ...user, id: idOf(user) },
      userfullname: nameOf(user),
      time: CoreTimeUtils.instance.userDate(message.timestamp * 1000, 'core.strftimetime'),
      special: message.system || !!message.beep,
      notice: noticeOf(message, currentUserId, people),
      showDate: false,
      showUserData: false,
      showTail: false,
      isNew,
    };
  }
}

export class AddonModChatHelper extends makeSingleton(AddonModChatHelperProvider) {}

/** In the same second, the site's own count decides. */
function compare(a: AddonModChatMessage, b: AddonModChatMessage): number {
  return a.timestamp - b.timestamp || a.id - b.id;
}

/** Says of each row how it stands between its neighbours. */
function place(rows: readonly AddonModChatRow[], before?: AddonModChatRow): AddonModChatRow[] {
  return rows.map((row, index) => {
    const previous = rows[index - 1] ?? before;
    const next = rows[index + 1];
    const showDate = !previous || dayOf(previous) !== dayOf(row);
    const placed = {
      ...row,
      showDate,
      date: showDate ? CoreTimeUtils.instance.userDate(row.timestamp * 1000, 'core.strftimedayshort') : undefined,
      showUserData: !row.special && !isRun(previous, row),
      showTail: !row.special && !isRun(row, next),
    };
    const isSame = (['showDate', 'showUserData', 'showTail'] as const).every((name) => row[name] === placed[name]);
    return isSame ? row : placed;
  });
}

function isRun(first?: AddonModChatRow, second?: AddonModChatRow): boolean {
  return (
    !!first &&
    !!second &&
    !first.special &&
    !second.special &&
    first.userid === second.userid &&
    dayOf(first) === dayOf(second)
  );
}

function dayOf({ timestamp }: AddonModChatMessage): number {
  return new Date(timestamp * 1000).setHours(0, 0, 0, 0);
}

/** None for a beep between two others. */
function noticeOf(
  { system, message, beep, userid }: AddonModChatMessage,
  currentUserId: number,
  people: AddonModChatPeople,
): AddonModChatNotice | undefined {
  const name = nameOf(people(userid));
  const say = (color: AddonModChatNotice['color'], icon: string, text: string, who = name): AddonModChatNotice => ({
    color,
    icon,
    text: `addon.mod_chat.${text}`,
    name: who,
  });
  if (system) {
    const notices: Record<string, AddonModChatNotice> = {
      enter: say('success', 'fa-sign-in', 'messageenter'),
      exit: say('danger', 'fa-sign-out', 'messageexit'),
    };
    return notices[message.trim()];
  }
  if (beep === 'all') {
    return say('primary', 'notifications', 'messagebeepseveryone');
  }
  if (beep && userid === currentUserId) {
    return say('light', 'notifications', 'messageyoubeep', nameOf(people(Number(beep))));
  }
  return Number(beep) === currentUserId ? say('primary', 'notifications', 'messagebeepsyou') : undefined;
}
