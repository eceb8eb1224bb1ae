import { Injectable } from '@angular/core';
import type { CoreActivityReadOptions } from '@/core/courses/services/activity-answers';
import { CoreUser } from '@/features/user';
import { CoreNavigator } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModFeedback } from './feedback';
import { AddonModFeedbackFormItem, getItemForm } from './feedback-items';
import type { AddonModFeedbackAttempt, AddonModFeedbackItem, AddonModFeedbackNonRespondent } from './feedback-records';

/** Screens of a feedback that are opened by name. */
export type AddonModFeedbackFeature = 'Respondents' | 'NonRespondents' | 'analysis';

export interface AddonModFeedbackPageOptions extends CoreActivityReadOptions {
  courseId: number;
  /** 0 for everybody. */
  groupId: number;
  /** Counted from 0. */
  page: number;
}

const PAGES = {
  Respondents: 'AddonModFeedbackRespondentsPage',
  NonRespondents: 'AddonModFeedbackNonRespondentsPage',
  analysis: 'AddonModFeedbackIndexPage',
};

/** What several screens of a feedback share. */
@Injectable({ providedIn: 'root' })
export class AddonModFeedbackHelperProvider {
  /** Gets an item ready to be drawn; `isDisplayOnly`: it isn't answered here. */
  getItemForm(item: AddonModFeedbackItem, isDisplayOnly: boolean): AddonModFeedbackFormItem {
    return getItemForm(item, isDisplayOnly);
  }

  /** A page of those who haven't answered, with their pictures. */
  async getNonRespondents(
    feedbackId: number,
    options: AddonModFeedbackPageOptions,
  ): Promise<{ total: number; users: AddonModFeedbackNonRespondent[] }> {
    const { total, users } = await AddonModFeedback.instance.getNonRespondentsPage(feedbackId, options);
    return { total, users: await withPictures(users, options) };
  }

  /** A page of the responses, those with names with the pictures of their people. */
  async getResponsesPage(feedbackId: number, options: AddonModFeedbackPageOptions) {
    const page = await AddonModFeedback.instance.getResponsesPage(feedbackId, options);
    return { ...page, attempts: await withPictures(page.attempts, options) };
  }

  /** One of the responses of a group. The site only gives whole pages of them. */
  async getAttempt(
    feedbackId: number,
    attemptId: number,
    options: Omit<AddonModFeedbackPageOptions, 'page'>,
  ): Promise<AddonModFeedbackAttempt | undefined> {
    for (let page = 0, seen = 0; ; page++) {
      const { attempts, anonattempts, totalattempts, totalanonattempts } = await this.getResponsesPage(feedbackId, {
        ...options,
        page,
      });
      const all = [...attempts, ...anonattempts];
      const found = all.find(({ id }) => id === attemptId);
      seen += all.length;
      if (found || !all.length || seen >= totalattempts + totalanonattempts) {
        return found;
      }
    }
  }

  /** Opens a screen of the feedback for a group; 0 for everybody. */
  async openFeature(
    feature: AddonModFeedbackFeature,
    place: { cmId: number; courseId: number },
    group = 0,
  ): Promise<void> {
    if (feature !== 'analysis') {
      await CoreNavigator.instance.push(PAGES[feature], { ...place, group });
      return;
    }
    const below = CoreNavigator.instance.getPageBelow();
    // The screen of the feedback shows its analysis by itself when it hears why the form was closed.
    await (below?.name === PAGES.analysis && below.params['cmId'] === String(place.cmId)
      ? CoreNavigator.instance.back()
      : CoreNavigator.instance.push(PAGES.analysis, { ...place, tab: 'analysis' }));
  }
}

export class AddonModFeedbackHelper extends makeSingleton(AddonModFeedbackHelperProvider) {}

async function withPictures<Person extends { userid?: number }>(
  people: readonly Person[],
  { courseId, siteId, readingStrategy }: AddonModFeedbackPageOptions,
): Promise<(Person & { profileimageurl?: string })[]> {
  const ids = people.flatMap(({ userid }) => userid ?? []);
  const users = await CoreUser.instance.findUsers(ids, courseId, { siteId, readingStrategy });
  return people.map((person) => ({ ...person, profileimageurl: users.get(person.userid ?? 0)?.profileimageurl }));
}
