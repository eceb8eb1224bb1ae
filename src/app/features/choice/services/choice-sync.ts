import { Injectable } from '@angular/core';
import { CoreActivityOutboxSync } from '@/core/courses/services/activity-sync';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import type { CoreOutboxEntry } from '@/services/sync/outbox';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModChoice } from './choice';
import { AddonModChoiceAnswer, AddonModChoiceOffline, CHOICE_OUTBOX } from './choice-offline';
import type { AddonModChoiceOption, AddonModChoiceRecord } from './choice-records';

type Entry = CoreOutboxEntry<AddonModChoiceAnswer>;

/** Sends what people have chosen. */
@Injectable({ providedIn: 'root' })
export class AddonModChoiceSyncProvider extends CoreActivityOutboxSync<AddonModChoiceAnswer> {
  constructor() {
    super(CHOICE_OUTBOX, 'mod_choice', 'addon_mod_choice_auto_synced');
  }

  /**
   * Stores an answer, and sends it at once where that is possible. Fails with the site's reason when it doesn't take it.
   *
   * @param chosen None to withdraw the answer.
   */
  async answer(choice: AddonModChoiceRecord, chosen: readonly AddonModChoiceOption[]): Promise<void> {
    await this.save(AddonModChoiceOffline.instance.toChange(choice, chosen));
  }

  protected placeOf({ data }: Entry): AddonModChoiceAnswer {
    return data;
  }

  protected getEventData(item: string): object {
    return { choiceId: Number(item) };
  }

  protected send({ item, data: { optionIds } }: Entry, siteId: string): Promise<void> {
    return optionIds.length
      ? AddonModChoice.instance.submitResponses(Number(item), optionIds, siteId)
      : AddonModChoice.instance.deleteResponses(Number(item), siteId);
  }

  protected override async hasArrived({ item, data: { cmId, optionIds } }: Entry, siteId: string): Promise<boolean> {
    const options = await AddonModChoice.instance.getOptions(
      { id: Number(item), coursemodule: cmId },
      { readingStrategy: ReadingStrategy.OnlyNetwork, siteId },
    );
    return options.every(({ id, checked }) => !!checked === optionIds.includes(id));
  }
}

export class AddonModChoiceSync extends makeSingleton(AddonModChoiceSyncProvider) {}
