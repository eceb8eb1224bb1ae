import { Injectable } from '@angular/core';
import { CoreActivityAnswers, CoreActivityReadOptions } from '@/core/courses/services/activity-answers';
import { CoreActivityRecords } from '@/core/courses/services/activity-records';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { errorCodeOf, isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModFeedbackFormItem, answerOf, checkAnswers } from './feedback-items';
import { AddonModFeedbackOffline, AddonModFeedbackStoredPage } from './feedback-offline';
import { AddonModFeedbackAnswers, AddonModFeedbackPage, getPage, pagesToAsk } from './feedback-pages';
import type {
  AddonModFeedbackAccessInfo,
  AddonModFeedbackItem,
  AddonModFeedbackRecord,
  AddonModFeedbackResponsesPage,
  AddonModFeedbackSiteAnalysis,
} from './feedback-records';

interface GroupOptions extends CoreActivityReadOptions {
  /** 0 for everybody. */
  groupId: number;
}

interface PageOptions extends GroupOptions {
  /** Counted from 0. */
  page: number;
}

/** What a site says to a page that was filled in. */
export interface AddonModFeedbackPageReply {
  /** The next page. Null, or the same one, when the site doesn't take the answers. */
  jumpto: number | null;
  completed: boolean;
  /** HTML. */
  completionpagecontents: string;
  siteaftersubmit: string;
}

/** What follows from leaving a page of the form. */
export interface AddonModFeedbackOutcome {
  /** The answers that can't be taken are marked. */
  isRefused?: boolean;
  /** The answers are kept. The page is still there, since it can't be left without a network. */
  needsNetwork?: boolean;
  /** The page to show now. */
  page?: number;
  completed: boolean;
  /** The site hears of it later. */
  completedOffline: boolean;
  /** HTML. */
  completionPageContents: string;
  siteAfterSubmit: string;
}

/** Feedbacks: their questions, and what people have answered. */
@Injectable({ providedIn: 'root' })
export class AddonModFeedbackProvider {
  /** Of files and answers. */
  static readonly COMPONENT = 'mod_feedback';
  /** A form was closed after it had been sent. Raised without a site; carries `AddonModFeedbackFormSubmittedData`. */
  static readonly FORM_SUBMITTED = 'addon_mod_feedback_form_submitted';

  private readonly feedbacks = new CoreActivityRecords<AddonModFeedbackRecord>(
    'mod_feedback_get_feedbacks_by_courses',
    'feedbacks',
  );
  private readonly answers = new CoreActivityAnswers(AddonModFeedbackProvider.COMPONENT);

  getFeedbackByModule(courseId: number, cmId: number, options?: CoreReadOptions): Promise<AddonModFeedbackRecord> {
    return this.feedbacks.get(courseId, cmId, options);
  }

  /** All of them, with the breaks between pages. */
  getItems(feedbackId: number, options: CoreActivityReadOptions): Promise<{ items: AddonModFeedbackItem[] }> {
    return this.read('get_items', feedbackId, {}, options);
  }

  getAccessRights(feedbackId: number, options: CoreActivityReadOptions): Promise<AddonModFeedbackAccessInfo> {
    return this.read('get_feedback_access_information', feedbackId, {}, options);
  }

  getGroupAnalysis(feedbackId: number, options: GroupOptions): Promise<AddonModFeedbackSiteAnalysis> {
    return this.read('get_analysis', feedbackId, { groupid: options.groupId }, options);
  }

  /** Where the user goes on with an unfinished response. Only for who can answer now. */
  async getPageToResume(feedbackId: number, options: CoreActivityReadOptions): Promise<number | undefined> {
    const waiting = await AddonModFeedbackOffline.instance.getResponse(feedbackId, options.siteId);
    if (waiting && waiting.refusal === undefined) {
      return waiting.data.nextPage;
    }
    if (await AddonModFeedbackOffline.instance.isSubmitted(feedbackId, options.siteId)) {
      return undefined;
    }
    const { gopage } = await this.read<{ gopage: number }>('launch_feedback', feedbackId, {}, options);
    // What the site refused is gone through again from the page that it didn't take.
    return gopage > 0 || waiting ? gopage : undefined;
  }

  /** What the user has answered so far. */
  async getAnswers(feedbackId: number, options: CoreActivityReadOptions): Promise<AddonModFeedbackAnswers> {
    const name = 'get_unfinished_responses';
    const [isSubmitted, unfinished, waiting] = await Promise.all([
      AddonModFeedbackOffline.instance.isSubmitted(feedbackId, options.siteId),
      ignoreErrors(this.read<{ responses: { item: number; value: string }[] }>(name, feedbackId, {}, options)),
      AddonModFeedbackOffline.instance.getAnswers(feedbackId, options.siteId),
      // For what is stored without a network: it says which answers the user had before them.
      ignoreErrors(this.getTimeOfUnfinished(feedbackId, options)),
    ]);
    const onSite = isSubmitted ? [] : (unfinished?.responses ?? []);
    return new Map([...onSite.map(({ item, value }) => [item, value] as const), ...waiting]);
  }

  /** When the unfinished response on the site was last changed, in seconds; 0 when there is none. */
  async getTimeOfUnfinished(feedbackId: number, options: CoreActivityReadOptions): Promise<number> {
    try {
      const name = 'get_current_completed_tmp';
      const { feedback } = await this.read<{ feedback: { timemodified: number } }>(name, feedbackId, {}, options);
      return feedback.timemodified;
    } catch (error) {
      if (errorCodeOf(error) === NOT_STARTED) {
        return 0;
      }
      throw error;
    }
  }

  /** A page of the form. What is asked there depends on the answers before it. */
  async getFormPage(feedbackId: number, page: number, options: CoreActivityReadOptions): Promise<AddonModFeedbackPage> {
    const hasWaiting = !!(await AddonModFeedbackOffline.instance.getResponse(feedbackId));
    if (CoreApp.instance.isOnline() && !hasWaiting) {
      try {
        const site = await CoreSites.instance.getSite(options.siteId);
        const args = { feedbackid: feedbackId, page };
        return await site.write('mod_feedback_get_page_items', args, { changesNothing: true });
      } catch (error) {
        if (isWebServiceError(error)) {
          throw error;
        }
      }
    }
    const [{ items }, answers] = await Promise.all([
      this.getItems(feedbackId, options),
      this.getAnswers(feedbackId, options),
    ]);
    return getPage(items, answers, page);
  }

  /**
   * The user leaves a page of the form. Its answers are stored, and sent where that is possible. Fails with the site's
   * reason when it refuses them.
   *
   * @param goPrevious Back to the page before, for which nothing needs to be complete.
   * @param options `stored` is called when the device has them, before they are sent.
   */
  async sendFormPage(
    feedbackId: number,
    page: number,
    items: readonly AddonModFeedbackFormItem[],
    goPrevious: boolean,
    options: CoreActivityReadOptions & { courseId: number; stored?: (isSubmitted: boolean) => void },
  ): Promise<AddonModFeedbackOutcome> {
    // On a slow site another account may be open by the time the page can be sent.
    const siteId = CoreSites.instance.getCurrentSiteId();
    const isOnline = CoreApp.instance.isOnline();
    // Nobody can prove without a network to be a person. The page waits for that, with its answers.
    const needsNetwork = !goPrevious && !isOnline && items.some(({ template }) => template === 'captcha');
    const outcome = { completed: false, completedOffline: false, completionPageContents: '', siteAfterSubmit: '' };
    if (!checkAnswers(items) && !goPrevious && !needsNetwork) {
      return { ...outcome, isRefused: true };
    }
    const [all, before, basedOn] = await Promise.all([
      this.getItems(feedbackId, options),
      this.getAnswers(feedbackId, options),
      isOnline ? undefined : ignoreErrors(this.getTimeOfUnfinished(feedbackId, options)),
    ]);
    const answers = new Map([...before, ...items.map((item) => [item.id, answerOf(item)] as const)]);
    const asked = pagesToAsk(all.items, answers);
    const others = goPrevious ? asked.filter((one) => one < page).reverse() : asked.filter((one) => one > page);
    const nextPage = needsNetwork ? page : others.at(0);

    const step = { asked, nextPage, basedOn };
    const change = await AddonModFeedbackOffline.instance.toChange(feedbackId, options, page, items, step);
    const { AddonModFeedbackSync } = await import('./feedback-sync');
    const stored = (): void => options.stored?.(nextPage === undefined);
    const reply = await AddonModFeedbackSync.instance.savePages(change, siteId, stored);
    const completed = reply?.completed ?? nextPage === undefined;
    return {
      needsNetwork,
      page: completed ? undefined : (reply?.jumpto ?? nextPage),
      completed,
      completedOffline: completed && !reply,
      completionPageContents: reply?.completionpagecontents ?? '',
      siteAfterSubmit: reply?.siteaftersubmit ?? '',
    };
  }

  /** Tells the site what was filled in. */
  async processPage(
    feedbackId: number,
    { page, fields, goPrevious }: Pick<AddonModFeedbackStoredPage, 'page' | 'fields'> & { goPrevious: boolean },
    siteId: string,
  ): Promise<AddonModFeedbackPageReply> {
    const site = await CoreSites.instance.getSite(siteId);
    return site.write('mod_feedback_process_page', {
      feedbackid: feedbackId,
      page,
      responses: fields,
      goprevious: goPrevious,
    });
  }

  getResponsesPage(feedbackId: number, options: PageOptions): Promise<AddonModFeedbackResponsesPage> {
    return this.read(RESPONSES, feedbackId, { groupid: options.groupId, page: options.page }, options);
  }

  getNonRespondentsPage(
    feedbackId: number,
    options: PageOptions,
  ): Promise<{ users: { userid: number; fullname: string; started: boolean }[]; total: number }> {
    return this.read(NON_RESPONDENTS, feedbackId, { groupid: options.groupId, page: options.page }, options);
  }

  private read<Reply>(
    name: string,
    feedbackId: number,
    args: Record<string, number>,
    options: CoreActivityReadOptions,
  ): Promise<Reply> {
    return this.answers.read<Reply>(`mod_feedback_${name}`, { feedbackid: feedbackId, ...args }, options, {
      // Without a network it must be known too.
      cacheErrors: [NOT_STARTED],
    });
  }
}

const RESPONSES = 'get_responses_analysis';
const NON_RESPONDENTS = 'get_non_respondents';
const NOT_STARTED = 'not_started';

export class AddonModFeedback extends makeSingleton(AddonModFeedbackProvider) {}
