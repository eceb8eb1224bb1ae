import { Injectable } from '@angular/core';
import { CoreActivityOutboxSync } from '@/core/courses/services/activity-sync';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreOutboxEntry, CoreUnsendableError } from '@/services/sync/outbox';
import { CoreSites } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModChoice } from './choice';
import { AddonModChoiceAnswer, AddonModChoiceOffline, CHOICE_OUTBOX, chosenIn } from './choice-offline';
import type { AddonModChoiceOption, AddonModChoiceRecord } from './choice-records';

type Entry = CoreOutboxEntry<AddonModChoiceAnswer>;

/** Sends what people have chosen. */
@Injectable({ providedIn: 'root' })
export class AddonModChoiceSyncProvider extends CoreActivityOutboxSync<AddonModChoiceAnswer> {
  /** The choices that are being answered: their users have just seen what the site has. */
  private readonly answering = new Set<string>();

  constructor() {
    super(CHOICE_OUTBOX, 'mod_choice', 'addon_mod_choice_auto_synced');
  }

  /**
   * Stores an answer, and sends it at once where that is possible. Fails with the site's reason when it doesn't take it.
   *
   * @param options As the site has them.
   * @param optionIds None to withdraw the answer.
   */
  async answer(
    choice: AddonModChoiceRecord,
    options: readonly AddonModChoiceOption[],
    optionIds: readonly number[],
  ): Promise<void> {
    const item = String(choice.id);
    this.answering.add(item);
    try {
      await this.save(AddonModChoiceOffline.instance.toChange(choice, options, optionIds));
    } finally {
      this.answering.delete(item);
    }
  }

  protected placeOf({ data }: Entry): AddonModChoiceAnswer {
    return data;
  }

  protected getEventData(item: string): object {
    return { choiceId: Number(item) };
  }

  protected async send(entry: Entry, siteId: string): Promise<void> {
    const { item, data } = entry;
    if (!this.answering.has(item)) {
      const chosen = await this.getChosen(entry, siteId);
      if (isSame(data.optionIds, chosen)) {
        // The user has done it at another device too.
        (await CoreSites.instance.getSite(siteId)).noteChange();
        return;
      }
      if (!isSame(data.basedOn, chosen)) {
        // What was chosen later, at another device, must not change back by itself.
        throw new CoreUnsendableError(Translate.instance.instant('addon.mod_choice.changedonsite'));
      }
    }
    await (data.optionIds.length
      ? AddonModChoice.instance.submitResponses(Number(item), data.optionIds, siteId)
      : AddonModChoice.instance.deleteResponses(Number(item), siteId));
  }

  protected override async hasArrived(entry: Entry, siteId: string): Promise<boolean> {
    return isSame(entry.data.optionIds, await this.getChosen(entry, siteId));
  }

  /** What the site has at this moment. */
  private async getChosen({ item, data }: Entry, siteId: string): Promise<number[]> {
    const place = { id: Number(item), coursemodule: data.cmId };
    const options = { readingStrategy: ReadingStrategy.OnlyNetwork, siteId };
    return chosenIn(await AddonModChoice.instance.getOptions(place, options));
  }
}

export class AddonModChoiceSync extends makeSingleton(AddonModChoiceSyncProvider) {}

function isSame(some: readonly number[], others: readonly number[]): boolean {
  return some.length === others.length && some.every((id) => others.includes(id));
}
