/*
 * Connects the outbox of surveys to the site. The base class works through the entries and asks
 * here where an entry belongs, how it is sent and whether the site has it already. That last
 * question matters because a survey can be answered only once.
 */
import { Injectable } from '@angular/core';
import { CoreActivityOutboxSync } from '@/core/courses/services/activity-sync';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import type { CoreOutboxEntry } from '@/services/sync/outbox';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModSurvey } from './survey';
import { AddonModSurveyResponse, SURVEY_OUTBOX } from './survey-offline';

type Entry = CoreOutboxEntry<AddonModSurveyResponse>;

/** Sends answers to surveys. */
@Injectable({ providedIn: 'root' })
export class AddonModSurveySyncProvider extends CoreActivityOutboxSync<AddonModSurveyResponse> {
  constructor() {
    super(SURVEY_OUTBOX, 'mod_survey', 'addon_mod_survey_auto_synced');
  }

  protected placeOf({ data }: Entry): AddonModSurveyResponse {
    // The stored response carries the course and module ids itself, so it serves as the place.
    return data;
  }

  protected getEventData(item: string): object {
    // The outbox hands out the item as text; the event carries the survey id as a number.
    return { surveyId: Number(item) };
  }

  protected send({ item, data }: Entry, siteId: string): Promise<void> {
    return AddonModSurvey.instance.submitAnswers(Number(item), data.answers, siteId);
  }

  protected override async hasArrived({ data: { courseId, cmId } }: Entry, siteId: string): Promise<boolean> {
    // A stored copy may date from before the sending and would still say "not done", so only the
    // site itself can tell.
    const options = { readingStrategy: ReadingStrategy.OnlyNetwork, siteId };
    return !!(await AddonModSurvey.instance.getSurvey(courseId, cmId, options)).surveydone;
  }
}

export class AddonModSurveySync extends makeSingleton(AddonModSurveySyncProvider) {}
