import { Signal, signal } from '@angular/core';
import { CoreQuestionAnswers, CoreQuestionHelper } from '@/features/question';
import { CoreLogger } from '@/singletons/logger';
import { PopoverController } from '@/singletons/platform';
import { AddonModQuizConnectionErrorComponent } from '../../components/connection-error/connection-error';
import { AddonModQuiz } from '../../services/quiz';
import { AddonModQuizOffline } from '../../services/quiz-offline';
import type { AddonModQuizAttempt, AddonModQuizPreflightData, AddonModQuizQuiz } from '../../services/quiz-records';

const FIRST_SNAPSHOT_MS = 2500;

/** The attempt whose answers are watched. */
export interface AddonModQuizPlayed {
  quiz: AddonModQuizQuiz;
  attempt: AddonModQuizAttempt;
  preflightData: AddonModQuizPreflightData;
  offline: Signal<boolean>;
  /** Whether the site would pass over the answers without a word, since their questions have gone on. */
  checksAreOld(answers: CoreQuestionAnswers): boolean;
  /** Puts the present sequence checks into the form. */
  refreshChecks(): Promise<void>;
}

/**
 * Saves answers while the user is at them: within a second or two on the device, and after the quiz's own period on the
 * site. Each player has its own.
 */
export class AddonModQuizAutoSave {
  static readonly CHECK_CHANGES_INTERVAL = 1000;

  private readonly logger = CoreLogger.getInstance('AddonModQuizAutoSave');
  private readonly error = signal(false);
  private popover?: HTMLIonPopoverElement;
  private popoverShown = false;

  private previousAnswers?: CoreQuestionAnswers;
  private autoSaveTimeout?: ReturnType<typeof setTimeout>;
  private loadPreviousAnswersTimeout?: ReturnType<typeof setTimeout>;
  private checkChangesInterval?: ReturnType<typeof setInterval>;
  private checkNow = (): void => undefined;
  /** Rises whenever the page is sent or left: a failure from before has nothing to say any more. */
  private round = 0;
  /** Rises when the page is sent: what was kept of it before must not come back. */
  private sendings = 0;
  /** One write to the device after the other. */
  private storing: Promise<unknown> = Promise.resolve();
  /** What the device holds for the page. */
  private stored?: CoreQuestionAnswers;

  /**
   * @param form The player's own form: other tabs may have a quiz open too.
   * @param anchor Where the message about a lost connection appears by itself.
   */
  constructor(
    private readonly form: () => HTMLFormElement | undefined,
    private readonly anchor: () => HTMLElement | undefined,
  ) {}

  /** Whether saving on the site fails at the moment. */
  onError(): Signal<boolean> {
    return this.error.asReadonly();
  }

  /** Watches the form. For a quiz without a period, answers are only kept on the device. */
  startCheckChangesProcess(played: AddonModQuizPlayed): void {
    if (this.checkChangesInterval) {
      return;
    }
    this.previousAnswers = undefined;
    this.stored = undefined;
    this.loadPreviousAnswersTimeout = setTimeout(() => this.userBegins(), FIRST_SNAPSHOT_MS);
    this.checkNow = () => this.checkChanges(played);
    this.checkChangesInterval = setInterval(this.checkNow, AddonModQuizAutoSave.CHECK_CHANGES_INTERVAL);
    // The app goes to the background: it may never come back from there.
    document.addEventListener('visibilitychange', this.checkNow);
  }

  stopCheckChangesProcess(): void {
    clearTimeout(this.loadPreviousAnswersTimeout);
    clearInterval(this.checkChangesInterval);
    this.loadPreviousAnswersTimeout = undefined;
    this.checkChangesInterval = undefined;
    document.removeEventListener('visibilitychange', this.checkNow);
    this.round++;
  }

  /** The user is about to answer something: what the form holds now is what they found. */
  userBegins(): void {
    if (this.checkChangesInterval) {
      this.previousAnswers ??= this.getAnswers();
    }
  }

  checkChanges(played: AddonModQuizPlayed): void {
    const before = this.previousAnswers;
    if (!before) {
      return;
    }
    const answers = this.getAnswers();
    this.previousAnswers = answers;
    if (CoreQuestionHelper.instance.haveAnswersChanged(before, answers)) {
      void this.keep(played, answers).catch((error: unknown) => this.logger.error('Answers not kept.', error));
      this.setAutoSaveTimer(played);
    }
  }

  setAutoSaveTimer(played: AddonModQuizPlayed): void {
    const { quiz, attempt } = played;
    if (!quiz.autosaveperiod || this.autoSaveTimeout || AddonModQuiz.instance.isAttemptTimeNearlyOver(quiz, attempt)) {
      return;
    }
    this.autoSaveTimeout = setTimeout(() => {
      this.autoSaveTimeout = undefined;
      void this.save(played);
    }, quiz.autosaveperiod * 1000);
  }

  /** The page was sent, or is left. */
  cancelAutoSave(): void {
    clearTimeout(this.autoSaveTimeout);
    this.autoSaveTimeout = undefined;
    this.round++;
  }

  getAnswers(): CoreQuestionAnswers {
    return CoreQuestionHelper.instance.getAnswersFromForm(this.form());
  }

  /** Saves what the form holds now. If the site can't be reached, it is tried again after another period. */
  async save(played: AddonModQuizPlayed): Promise<void> {
    const { quiz, attempt, preflightData, offline } = played;
    const { round } = this;
    const answers = this.getAnswers();
    this.previousAnswers = answers;
    try {
      await this.keep(played, answers);
      if (!offline()) {
        let sent = answers;
        if (played.checksAreOld(answers)) {
          await played.refreshChecks();
          sent = this.getAnswers();
        }
        await AddonModQuiz.instance.saveAttempt(quiz, attempt, sent, preflightData, false);
        await this.forget(attempt, answers);
      }
      if (round === this.round) {
        this.hideAutoSaveError();
      }
    } catch (error) {
      if (round !== this.round) {
        return;
      }
      this.logger.warn('Error auto-saving data.', error);
      if (!this.error()) {
        this.error.set(true);
        void this.showAutoSaveError();
      }
      this.setAutoSaveTimer(played);
    }
  }

  /** @param event The tap that asked for it. */
  async showAutoSaveError(event?: Event): Promise<void> {
    if (this.popoverShown) {
      return;
    }
    this.popoverShown = true;
    try {
      this.popover = await PopoverController.instance.create({
        component: AddonModQuizConnectionErrorComponent,
        // When it comes by itself, there is only the place of the button.
        event: event ?? ({ target: this.anchor() } as unknown as Event),
      });
      // It may have gone well meanwhile.
      if (this.error()) {
        await this.popover.present();
        await this.popover.onDidDismiss();
      }
    } catch (error) {
      // Without a network the overlay itself may not have arrived yet. The button stays.
      this.logger.warn('The message about the connection can’t be shown.', error);
    }
    this.popover = undefined;
    this.popoverShown = false;
  }

  hideAutoSaveError(): void {
    this.error.set(false);
    void this.popover?.dismiss();
  }

  /** The page is about to be sent: completes when nothing older is on its way to the device any more. */
  async settle(): Promise<void> {
    this.sendings++;
    await this.storing;
  }

  /** The site has the whole page, or something newer. */
  async forgetPage(attempt: AddonModQuizAttempt): Promise<void> {
    this.cancelAutoSave();
    this.sendings++;
    this.previousAnswers &&= this.getAnswers();
    await this.inTurn(() => AddonModQuizOffline.instance.removeAttempt(attempt.id));
    this.stored = undefined;
  }

  private keep({ quiz, attempt }: AddonModQuizPlayed, answers: CoreQuestionAnswers): Promise<void> {
    const { sendings } = this;
    return this.inTurn(async () => {
      if (sendings === this.sendings && answers !== this.stored) {
        await AddonModQuizOffline.instance.saveAttempt(quiz, attempt, answers);
        this.stored = answers;
      }
    });
  }

  /** The site has these answers; if nothing was changed since, the device needn't keep them. */
  private forget(attempt: AddonModQuizAttempt, answers: CoreQuestionAnswers): Promise<void> {
    return this.inTurn(async () => {
      if (this.stored === answers) {
        await AddonModQuizOffline.instance.removeAttempt(attempt.id);
        this.stored = undefined;
      }
    });
  }

  private inTurn(work: () => Promise<void>): Promise<void> {
    const done = this.storing.then(work);
    this.storing = done.catch(() => undefined);
    return done;
  }
}
