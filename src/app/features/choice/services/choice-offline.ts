import { Injectable } from '@angular/core';
import { CoreOutbox, CoreOutboxChange, CoreOutboxEntry } from '@/services/sync/outbox';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import type { AddonModChoiceOption, AddonModChoiceRecord } from './choice-records';

/** What the user has chosen; no options when the answer was withdrawn. */
export interface AddonModChoiceAnswer {
  courseId: number;
  cmId: number;
  optionIds: readonly number[];
}

export const CHOICE_OUTBOX = new CoreOutbox<AddonModChoiceAnswer>('AddonModChoice');

/** There is one answer to a choice: a later one takes its place. */
const KEY = 'answer';

/** The answers that a site doesn't have yet. */
@Injectable({ providedIn: 'root' })
export class AddonModChoiceOfflineProvider {
  getAnswer(choiceId: number, siteId?: string): Promise<CoreOutboxEntry<AddonModChoiceAnswer> | undefined> {
    return CHOICE_OUTBOX.get(choiceId, KEY, siteId);
  }

  /** An answer as the outbox takes it. */
  toChange(
    { id, course: courseId, coursemodule: cmId }: AddonModChoiceRecord,
    chosen: readonly AddonModChoiceOption[],
  ): CoreOutboxChange<AddonModChoiceAnswer> {
    const words = chosen.length
      ? chosen.map(({ text }) => text)
      : [Translate.instance.instant('addon.mod_choice.removemychoice')];
    return {
      item: id,
      key: KEY,
      data: { courseId, cmId, optionIds: chosen.map((option) => option.id) },
      about: { courseId, cmId, written: words },
    };
  }
}

export class AddonModChoiceOffline extends makeSingleton(AddonModChoiceOfflineProvider) {}
