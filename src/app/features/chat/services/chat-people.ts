import type { CoreUserLike } from '@/components/user-avatar/user-record';
import { CoreUser } from '@/features/user';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { Translate } from '@/singletons/platform';
import type { AddonModChatUser } from './chat-records';

/** The people of a chat, also those who have left the room, the course or the school. */
export class AddonModChatPeopleBook {
  private readonly known = new Map<number, CoreUserLike>();

  constructor(private readonly courseId: () => number) {}

  /** Who isn't found has the id as a name. */
  readonly get = (id: number): CoreUserLike => this.known.get(id) ?? { id, fullname: String(id) };

  /** For the past, where an id says nothing: nobody can ask who that is. */
  readonly getFormer = (id: number): CoreUserLike =>
    this.known.get(id) ?? { id, fullname: Translate.instance.instant('addon.mod_chat.formerparticipant') };

  has(id: number): boolean {
    return this.known.has(id);
  }

  /** Those who left since are still named in what they said. */
  add(users: readonly AddonModChatUser[]): void {
    users.forEach((user) => this.known.set(user.id, user));
  }

  /** Looks up those who aren't known yet. Never fails. */
  async find(ids: readonly number[], options?: CoreReadOptions): Promise<void> {
    const missing = [...new Set(ids)].filter((id) => id > 0 && !this.known.has(id));
    await Promise.all(
      missing.map(async (id) => {
        const user = await ignoreErrors(CoreUser.instance.findUser(id, this.courseId(), options));
        if (user) {
          this.known.set(id, user);
        }
      }),
    );
  }
}

/** Everybody whose name a message needs. */
export function peopleIn(messages: readonly { userid: number; beep: string }[]): number[] {
  return messages.flatMap(({ userid, beep }) => [userid, Number(beep) || 0]);
}
