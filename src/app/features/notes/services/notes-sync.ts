/*
 * Sends what waits in the outbox of notes to the site, where an entry is either an addition or a
 * deletion, told apart by whether its data has `add`. The queue itself is run by the base class;
 * the overrides here supply the request, the search for a note that arrived earlier, the text of a
 * warning and the data of the event. The item of an entry is the course id as a string, which is
 * why it goes through `Number` before it is used. Taking back an unsent note goes through the same
 * outbox, after any sync of that course.
 */
import { Injectable } from '@angular/core';
import { CoreWSError, CoreWSErrorSource } from '@/classes/errors';
import { CoreCourses } from '@/core/courses/services/courses';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import type { CoreSyncResult } from '@/services/sync/feature-sync';
import { CoreOutboxEntry, CoreUnsendableError } from '@/services/sync/outbox';
import { CoreOutboxSync } from '@/services/sync/outbox-sync';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites, CoreTextUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { AddonNotes } from './notes';
import { AddonNotesChange, NOTES_OUTBOX } from './notes-offline';

/** Sends the notes of a course that were written and deleted. */
@Injectable({ providedIn: 'root' })
export class AddonNotesSyncProvider extends CoreOutboxSync<AddonNotesChange> {
  /** Notes of a course were sent or refused while nobody asked for it. Carries its `courseId`. */
  static readonly AUTO_SYNCED = 'addon_notes_auto_synced';

  constructor() {
    super(NOTES_OUTBOX, 'AddonNotes', AddonNotesSyncProvider.AUTO_SYNCED);
  }

  syncNotes(courseId: number, siteId?: string): Promise<CoreSyncResult> {
    return this.syncNow(courseId, siteId);
  }

  /** Takes back a new note. Where only the answer was lost the site may have it: then it goes there too. */
  async discardNote(unsentId: number, courseId: number, siteId = CoreSites.instance.getCurrentSiteId()): Promise<void> {
    // A running sync may be sending this very note. The outbox is read only after it, so an entry
    // that was sent meanwhile is no longer taken for an unsent one.
    await this.waitForSync(courseId, siteId);
    const entry = (await this.outbox.list(courseId, siteId)).find(({ id }) => id === unsentId);
    if (!entry || !('add' in entry.data)) {
      return;
    }
    // Only an entry that may have reached the site is looked for there. For the others `noteId`
    // stays undefined, and removing the entry is all that happens.
    const noteId = entry.maybeSent ? await this.findEarlier({ ...entry, earlier: [entry] }, siteId) : undefined;
    // The search comes first: if it throws, the entry is still in the outbox and can be taken back
    // again.
    await this.outbox.remove(entry, siteId);
    if (noteId) {
      await AddonNotes.instance.deleteNote({ id: noteId, userid: entry.data.add.userId }, courseId, siteId);
    }
  }

  protected getEventData(item: string): object {
    return { courseId: Number(item) };
  }

  protected async send({ item, data }: CoreOutboxEntry<AddonNotesChange>, siteId: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    if ('add' in data) {
      const { userId, publishState, text } = data.add;
      const note = {
        userid: userId,
        publishstate: publishState,
        courseid: Number(item),
        text: CoreTextUtils.instance.plainToHtml(text),
        format: 1,
      };
      const [reply] = await site.write<{ noteid: number; errormessage?: string }[]>('core_notes_create_notes', {
        notes: [note],
      });
      // A refusal comes inside an answer that otherwise looks like a success, with -1 in place of
      // the new id. Without this check the note would count as sent.
      if (reply?.noteid === -1) {
        // The site gives no code with it, and would say so again.
        throw new CoreUnsendableError(reply.errormessage);
      }
      return;
    }

    // The answer may be null, which counts as no warnings. Of the warnings that remain after
    // `badid` is dropped, the first becomes the error.
    const warnings = await site.write<CoreWSErrorSource[] | null>('core_notes_delete_notes', { notes: [data.delete] });
    // It may be gone already.
    const [refusal] = (warnings ?? []).filter(({ warningcode }) => warningcode !== 'badid');
    if (refusal) {
      throw new CoreWSError(refusal);
    }
  }

  /**
   * Finds notes on the site that equal an unsent one: same person, same publish state, written by
   * the user of this site, and the same text apart from tags and white space. A deletion has
   * nothing to compare and gives an empty list.
   */
  protected override async findSame(
    { item, data }: CoreOutboxEntry<AddonNotesChange>,
    options: CoreReadOptions,
  ): Promise<number[]> {
    if (!('add' in data)) {
      return [];
    }
    const { userId, publishState, text } = data.add;
    const notes = await AddonNotes.instance.getNotes(Number(item), userId, options);
    const author = (await CoreSites.instance.getSite(options.siteId)).getUserId();
    const words = withoutSpace(CoreTextUtils.instance.plainToHtml(text));
    return notes[publishState]
      .filter(({ usermodified, content }) => usermodified === author && withoutSpace(content) === words)
      .map(({ id }) => id);
  }

  protected override async getWarning(
    { item }: CoreOutboxEntry<AddonNotesChange>,
    error: string,
    siteId: string,
  ): Promise<string> {
    // The name only makes the warning readable. If the course can't be read, its id stands in the
    // text instead.
    const course = await ignoreErrors(CoreCourses.instance.getCourse(Number(item), { siteId }));
    return Translate.instance.instant('addon.notes.warningnotenotsent', { course: course?.fullname ?? item, error });
  }
}

export class AddonNotesSync extends makeSingleton(AddonNotesSyncProvider) {}

/** The site cleans texts in its own way. */
function withoutSpace(html: string): string {
  // Both texts of a comparison must pass through here. "Well done" and "Well  done" with a line
  // break after it both end as "Welldone".
  return CoreTextUtils.instance.cleanTags(html, true).replace(/\s+/g, '');
}
