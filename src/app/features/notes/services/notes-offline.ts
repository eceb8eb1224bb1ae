import { Injectable } from '@angular/core';
import { CoreOutbox, CoreOutboxChange } from '@/services/sync/outbox';
import { CoreTextUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type { AddonNotesPublishState } from './notes';

export interface AddonNotesNewNote {
  /** The person whom it is about. */
  userId: number;
  publishState: AddonNotesPublishState;
  /** As it was typed. */
  text: string;
}

/** A new note, or the number of one that goes and of the person whom it is about. */
export type AddonNotesChange = { add: AddonNotesNewNote } | { delete: number; userId?: number };

/** A new note that the site doesn't have yet. */
export interface AddonNotesUnsentNote extends AddonNotesNewNote {
  /** Its number in the outbox. */
  id: number;
  /** Why the site refused it. */
  refusal?: string;
}

export const NOTES_OUTBOX = new CoreOutbox<AddonNotesChange>('AddonNotes');

/** What the user did to the notes of courses, and the site doesn't know yet. */
@Injectable({ providedIn: 'root' })
export class AddonNotesOfflineProvider {
  saveNote(
    userId: number,
    courseId: number,
    publishState: AddonNotesPublishState,
    noteText: string,
    siteId?: string,
  ): Promise<void> {
    return NOTES_OUTBOX.put(additionTo(courseId, { userId, publishState, text: noteText }), siteId);
  }

  /** In the order in which they were written. */
  async getNotes(courseId: number, userId?: number, siteId?: string): Promise<AddonNotesUnsentNote[]> {
    return (await NOTES_OUTBOX.list(courseId, siteId)).flatMap(({ id, data, refusal }) =>
      'add' in data && (!userId || data.add.userId === userId) ? [{ ...data.add, id, refusal }] : [],
    );
  }

  markNoteDeleted(noteId: number, courseId: number, siteId?: string): Promise<void> {
    return NOTES_OUTBOX.put(deletionFrom(courseId, noteId), siteId);
  }

  /** The notes that go once the site can be reached; with the reason, where it refused. */
  async getDeletedNotes(courseId: number, siteId?: string): Promise<Map<number, string | undefined>> {
    const entries = await NOTES_OUTBOX.list(courseId, siteId);
    return new Map(entries.flatMap(({ data, refusal }) => ('delete' in data ? [[data.delete, refusal]] : [])));
  }

  /** Keeps a note after all. */
  async undoDeleteNote(noteId: number, siteId?: string): Promise<void> {
    const entries = await NOTES_OUTBOX.list(undefined, siteId);
    const deletion = entries.find(({ data }) => 'delete' in data && data.delete === noteId);
    if (deletion) {
      await NOTES_OUTBOX.remove(deletion, siteId);
    }
  }

  async hasOfflineData(courseId: number, userId?: number, siteId?: string): Promise<boolean> {
    const about = (await NOTES_OUTBOX.list(courseId, siteId)).map(
      ({ data }) => ('add' in data ? data.add : data).userId,
    );
    return about.some((id) => !userId || id === undefined || id === userId);
  }
}

export class AddonNotesOffline extends makeSingleton(AddonNotesOfflineProvider) {}

export function additionTo(courseId: number, note: AddonNotesNewNote): CoreOutboxChange<AddonNotesChange> {
  const about = { courseId, written: [CoreTextUtils.instance.plainToHtml(note.text)] };
  return { item: courseId, data: { add: note }, about };
}

export function deletionFrom(courseId: number, noteId: number, userId?: number): CoreOutboxChange<AddonNotesChange> {
  return { item: courseId, key: `delete${noteId}`, data: { delete: noteId, userId }, about: { courseId, written: [] } };
}
