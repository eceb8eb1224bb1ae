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
  /** What the user had chosen on the site before. */
  basedOn: readonly number[];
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

  /**
   * An answer as the outbox takes it.
   *
   * @param options As the site has them.
   */
  toChange(
    { id, course: courseId, coursemodule: cmId }: AddonModChoiceRecord,
    options: readonly AddonModChoiceOption[],
    optionIds: readonly number[],
  ): CoreOutboxChange<AddonModChoiceAnswer> {
    const words = options.filter((option) => optionIds.includes(option.id)).map(({ text }) => text);
    return {
      item: id,
      key: KEY,
      data: { courseId, cmId, optionIds, basedOn: chosenIn(options) },
      about: {
        courseId,
        cmId,
        written: words.length ? words : [Translate.instance.instant('addon.mod_choice.removemychoice')],
      },
    };
  }
}

export class AddonModChoiceOffline extends makeSingleton(AddonModChoiceOfflineProvider) {}

/** The ids of the options that the user has chosen. */
export function chosenIn(options: readonly AddonModChoiceOption[]): number[] {
  return options.filter(({ checked }) => checked).map(({ id }) => id);
}
