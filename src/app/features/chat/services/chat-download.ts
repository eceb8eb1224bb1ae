/*
 * Reads the past sessions of a chat ahead, with their messages and people, and returns just the
 * files of its introduction. The reads count for themselves: apart from the ids by which people
 * are found, what they bring is dropped.
 */
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { introFilesOf } from '@/core/courses/services/activity-records';
import { CoreGroups } from '@/services/groups';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { AddonModChat } from './chat';
import { AddonModChatPeopleBook, peopleIn } from './chat-people';

/** Reads what was said in a chat before: its room needs the network. */
export async function downloadChat(
  cmId: number,
  courseId: number,
  options: Required<CoreReadOptions>,
): Promise<CoreWSFileRecord[]> {
  const chat = await AddonModChat.instance.getChat(courseId, cmId, options);
  if (AddonModChat.instance.areSessionsAvailable()) {
    const { defaultGroupId, groups } = await CoreGroups.instance.getActivityGroupInfo(cmId, options);
    const people = new AddonModChatPeopleBook(() => courseId);
    // The set keeps a default group that is also in the list from being read twice: 3 with 3 and 5
    // gives 3, 5, while 0 gives 0, 3, 5.
    for (const groupId of new Set([defaultGroupId, ...groups.map(({ id }) => id)])) {
      const sessions = await AddonModChat.instance.getSessions(chat.id, groupId, false, { cmId, ...options });
      // Sessions of one group are read side by side, the groups one after the other. One failed
      // read rejects the whole download.
      const read = sessions.map((session) =>
        AddonModChat.instance.getSessionMessages(chat.id, session, groupId, { cmId, ...options }),
      );
      const ids = sessions.flatMap(({ sessionusers }) => sessionusers.map(({ userid }) => userid));
      await people.find([...ids, ...(await Promise.all(read)).flatMap(peopleIn)], options);
    }
  }
  return introFilesOf(chat);
}
