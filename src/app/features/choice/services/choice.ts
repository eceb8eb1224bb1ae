/*
 * Reads choices, their options and their results from the site, and submits or withdraws the
 * user's answer. Both reads of what was chosen go through one reader, which gets the course module
 * id beside the caller's read options. The two writes go straight to the site they are told.
 * Nothing is stored for later here: a write that fails rejects to its caller, the sync that sends
 * waiting answers.
 */
import { Injectable } from '@angular/core';
import { CoreActivityAnswers } from '@/core/courses/services/activity-answers';
import { CoreActivityRecords } from '@/core/courses/services/activity-records';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { formatFloat } from '@/services/utils/utils/values';
import { CoreStatusAnswer, checkStatus } from '@/services/utils/utils/ws-errors';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type { AddonModChoiceOption, AddonModChoiceRecord, AddonModChoiceResult } from './choice-records';

/** By which the site and the course know a choice. */
export type AddonModChoicePlace = Pick<AddonModChoiceRecord, 'id' | 'coursemodule'>;

/** Choices, and what was chosen. */
@Injectable({ providedIn: 'root' })
export class AddonModChoiceProvider {
  private readonly choices = new CoreActivityRecords<AddonModChoiceRecord>(
    'mod_choice_get_choices_by_courses',
    'choices',
  );
  private readonly answers = new CoreActivityAnswers('mod_choice');

  getChoice(courseId: number, cmId: number, options?: CoreReadOptions): Promise<AddonModChoiceRecord> {
    return this.choices.get(courseId, cmId, options);
  }

  /** With what the user has chosen. */
  async getOptions(
    { id, coursemodule: cmId }: AddonModChoicePlace,
    options?: CoreReadOptions,
  ): Promise<AddonModChoiceOption[]> {
    // The spread hands on what the caller set, such as the network-only reading and the site id
    // with which the sync asks before it sends.
    const reply = await this.answers.read<{ options: AddonModChoiceOption[] }>(
      'mod_choice_get_choice_options',
      { choiceid: id },
      { cmId, ...options },
    );
    return reply.options;
  }

  /** What everybody has chosen; empty while the user may not see it. */
  async getResults(
    { id, coursemodule: cmId }: AddonModChoicePlace,
    options?: CoreReadOptions,
  ): Promise<AddonModChoiceResult[]> {
    const reply = await this.answers.read<{ options: (AddonModChoiceResult & { percentageamount: number })[] }>(
      'mod_choice_get_choice_results',
      { choiceid: id },
      { cmId, ...options },
    );
    // Rounded to one decimal before it is formatted: 33.333 is handed over as "33.3" and 50 as
    // "50.0".
    return reply.options.map((result) => ({
      ...result,
      percentageamountfixed: formatFloat(result.percentageamount.toFixed(1)),
    }));
  }

  /** Takes the place of what the user has chosen before. */
  async submitResponses(choiceId: number, responses: readonly number[], siteId: string): Promise<void> {
    // The id names the site, so sending doesn't depend on which one is current.
    const site = await CoreSites.instance.getSite(siteId);
    await site.write('mod_choice_submit_choice_response', { choiceid: choiceId, responses });
  }

  /** The user has chosen nothing any more. */
  async deleteResponses(choiceId: number, siteId: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    // Here the reply is checked as well, while a submitted answer counts as taken once the write
    // resolves.
    checkStatus(await site.write<CoreStatusAnswer>('mod_choice_delete_choice_responses', { choiceid: choiceId }));
  }
}

export class AddonModChoice extends makeSingleton(AddonModChoiceProvider) {}
