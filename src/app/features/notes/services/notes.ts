import { Injectable } from '@angular/core';
import { CoreReadOptions, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { additionTo, deletionFrom } from './notes-offline';
import { AddonNotesSync } from './notes-sync';

/** Who can read a note: its author, those who teach the course, or all teachers of the site. */
export type AddonNotesPublishState = 'personal' | 'course' | 'site';

export interface AddonNotesNote {
  id: number;
  /** The person whom it is about. */
  userid: number;
  /** HTML. */
  content: string;
  /** In seconds; missing until the site has it. */
  lastmodified?: number;
  /** Its author. */
  usermodified: number;
}

export type AddonNotesOfCourse = Record<AddonNotesPublishState, AddonNotesNote[]>;

type Reply = Partial<Record<`${AddonNotesPublishState}notes`, AddonNotesNote[]>>;

/** The notes of courses. */
@Injectable({ providedIn: 'root' })
export class AddonNotesProvider {
  /** Those that the site has, about one person or about everybody. */
  async getNotes(
    courseId: number,
    userId?: number,
    { siteId, readingStrategy }: CoreReadOptions = {},
  ): Promise<AddonNotesOfCourse> {
    const site = await CoreSites.instance.getSite(siteId);
    const reply = await site.read<Reply>(
      'core_notes_get_course_notes',
      { courseid: courseId, userid: userId ?? 0 },
      { cacheKey: `${cacheKey(courseId)}${userId ?? 0}`, ...getReadingStrategyPreSets(readingStrategy) },
    );
    return { site: reply.sitenotes ?? [], course: reply.coursenotes ?? [], personal: reply.personalnotes ?? [] };
  }

  /** Gives whether the site has it already; without a network it is sent later. */
  addNote(
    userId: number,
    courseId: number,
    publishState: AddonNotesPublishState,
    noteText: string,
    siteId?: string,
  ): Promise<boolean> {
    return AddonNotesSync.instance.save(additionTo(courseId, { userId, publishState, text: noteText }), siteId);
  }

  /** Gives whether it is gone on the site already; without a network it goes later. */
  deleteNote({ id }: Pick<AddonNotesNote, 'id'>, courseId: number, siteId?: string): Promise<boolean> {
    return AddonNotesSync.instance.save(deletionFrom(courseId, id), siteId);
  }

  async isDeleteEnabled(siteId?: string): Promise<boolean> {
    return (await CoreSites.instance.getSite(siteId)).wsAvailable('core_notes_delete_notes');
  }

  /** Those about everybody and those about one person are two answers that hold the same notes: both expire. */
  async invalidateNotes(courseId: number, _userId?: number, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    await site.invalidateWsCacheForKeyStartingWith(cacheKey(courseId));
  }
}

export class AddonNotes extends makeSingleton(AddonNotesProvider) {}

function cacheKey(courseId: number): string {
  return `AddonNotes:notes:${courseId}:`;
}
