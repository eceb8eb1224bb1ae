import { Injectable } from '@angular/core';
import { CoreReadOptions, ReadingStrategy, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import type { CoreSavedForm } from '@/services/sync/page-block';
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
  async getNotes(courseId: number, userId?: number, options: CoreReadOptions = {}): Promise<AddonNotesOfCourse> {
    try {
      return await this.readNotes(courseId, userId, options);
    } catch (error) {
      if (!userId || options.readingStrategy === ReadingStrategy.OnlyNetwork) {
        throw error;
      }
      // The device may know those about everybody.
      const known = { ...options, readingStrategy: ReadingStrategy.OnlyCache };
      const all = await ignoreErrors(this.readNotes(courseId, undefined, known));
      if (!all) {
        throw error;
      }
      const about = (notes: AddonNotesNote[]): AddonNotesNote[] => notes.filter(({ userid }) => userid === userId);
      return { site: about(all.site), course: about(all.course), personal: about(all.personal) };
    }
  }

  /** Gives whether the site has it already; without a network it is sent later. */
  addNote(
    userId: number,
    courseId: number,
    publishState: AddonNotesPublishState,
    noteText: string,
    siteId?: string,
    form?: CoreSavedForm,
  ): Promise<boolean> {
    return AddonNotesSync.instance.save(additionTo(courseId, { userId, publishState, text: noteText }), siteId, form);
  }

  /** Gives whether it is gone on the site already; without a network it goes later. */
  deleteNote(
    { id, userid }: Pick<AddonNotesNote, 'id' | 'userid'>,
    courseId: number,
    siteId?: string,
  ): Promise<boolean> {
    return AddonNotesSync.instance.save(deletionFrom(courseId, id, userid), siteId);
  }

  async isDeleteEnabled(siteId?: string): Promise<boolean> {
    return (await CoreSites.instance.getSite(siteId)).wsAvailable('core_notes_delete_notes');
  }

  private async readNotes(
    courseId: number,
    userId = 0,
    { siteId, readingStrategy }: CoreReadOptions,
  ): Promise<AddonNotesOfCourse> {
    const site = await CoreSites.instance.getSite(siteId);
    const reply = await site.read<Reply>(
      'core_notes_get_course_notes',
      { courseid: courseId, userid: userId },
      getReadingStrategyPreSets(readingStrategy),
    );
    return { site: reply.sitenotes ?? [], course: reply.coursenotes ?? [], personal: reply.personalnotes ?? [] };
  }
}

export class AddonNotes extends makeSingleton(AddonNotesProvider) {}
