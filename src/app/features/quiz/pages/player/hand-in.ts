import type { CoreQuestionAnswers } from '@/features/question';
import { promiseWorks } from '@/services/utils/utils/promises';
import { errorCodeOf } from '@/services/utils/utils/ws-errors';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { keepRefusedFiles } from '../../services/not-taken';
import type { AddonModQuizAutoSave } from './auto-save';
import type { AddonModQuizPageAnswers } from './page-answers';
import type { AddonModQuizSession } from './session';

const OUT_OF_SEQUENCE = 'submissionoutofsequencefriendlymessage';

/** What ends when a page is handed in. */
export interface AddonModQuizHandInOptions {
  /** The user ends the attempt. */
  finish?: boolean;
  /** Its time does. */
  timeUp?: boolean;
  /** What a button of a question adds. */
  extra?: CoreQuestionAnswers;
}

/** Hands in the page on screen; from the summary, which has no answers, only the end of the attempt. */
export class AddonModQuizHandIn {
  private readonly siteId = CoreSites.instance.getCurrentSiteId();

  constructor(
    private readonly session: AddonModQuizSession,
    private readonly answers: AddonModQuizPageAnswers,
    private readonly autoSave: AddonModQuizAutoSave,
  ) {}

  /** @returns The state of the attempt from now on. */
  async processAttempt(options: AddonModQuizHandInOptions, retrying = false): Promise<string> {
    const { finish = false, timeUp = false, extra } = options;
    await this.autoSave.settle();
    const answers = await this.answers.prepare(extra);
    let state: string;
    try {
      state = await this.session.send(answers, finish, timeUp);
    } catch (error) {
      if (errorCodeOf(error) !== OUT_OF_SEQUENCE) {
        this.answers.sendingFailed();
        const end = finish ? await this.session.findEnd(error) : undefined;
        if (!end) {
          throw error;
        }
        await this.wasTaken();
        return end;
      }
      const isFixed = await promiseWorks(this.answers.refreshChecks());
      if (!isFixed || retrying) {
        throw error;
      }
      return this.processAttempt(options, true);
    }
    await this.wasTaken();
    return state;
  }

  /**
   * The site can't be told that the time is over: the answers are fixed, and wait on the device.
   *
   * @param mayHaveArrived Perhaps the site was told, and only its answer got lost.
   */
  async keepForLater(mayHaveArrived: boolean): Promise<void> {
    await this.autoSave.settle();
    this.autoSave.stopCheckChangesProcess();
    this.autoSave.cancelAutoSave();
    this.autoSave.hideAutoSaveError();
    // Better without a file than not at all.
    const answers = await this.answers.prepareForDevice().catch(() => this.answers.read());
    await this.session.keepForLater(answers, mayHaveArrived);
  }

  /** @returns The state of the attempt; nothing while the site still can't be reached. */
  async sendKept(): Promise<string | undefined> {
    const state = await this.session.goOnline();
    if (state) {
      await this.wasTaken();
    }
    return state;
  }

  private async wasTaken(): Promise<void> {
    const isOnline = !this.session.offline();
    if (isOnline) {
      this.answers.wereTaken();
      const warning = await keepRefusedFiles(this.session.played.quiz, this.answers.takeOutRefusedFiles(), this.siteId);
      if (warning) {
        void CoreDomUtils.instance.showErrorModal(warning);
      }
      await this.autoSave.forgetPage();
    } else {
      this.autoSave.cancelAutoSave();
    }
    this.autoSave.hideAutoSaveError();
    CoreDomUtils.instance.triggerFormSubmittedEvent(this.answers.form(), isOnline, this.siteId);
    await this.answers.clear();
  }
}
