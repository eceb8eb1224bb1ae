import { Signal, signal } from '@angular/core';
import { CoreQuestionAnswers, CoreQuestionHelper } from '@/features/question';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreLogger } from '@/singletons/logger';
import { PopoverController } from '@/singletons/platform';
import { AddonModQuizConnectionErrorComponent } from '../../components/connection-error/connection-error';
import { AddonModQuiz } from '../../services/quiz';
import { AddonModQuizOffline } from '../../services/quiz-offline';
import type { AddonModQuizPageAnswers } from './page-answers';
import { AddonModQuizSession, isAlreadyClosed } from './session';

const FIRST_SNAPSHOT_MS = 2500;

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
  private previousFiles = '';
  private autoSaveTimeout?: ReturnType<typeof setTimeout>;
  private loadPreviousAnswersTimeout?: ReturnType<typeof setTimeout>;
  private checkChangesInterval?: ReturnType<typeof setInterval>;
  /** It may never come back from there, and its timers rest. */
  private readonly appIsHidden = (): void => {
    if (document.hidden) {
      this.saveNow();
    }
  };
  /** Rises whenever the page is sent or left: a failure from before has nothing to say any more. */
  private round = 0;
  /** Rises when the page is sent: what was kept of it before must not come back. */
  private sendings = 0;
  /** One write to the device after the other. */
  private storing: Promise<unknown> = Promise.resolve();
  /** What the device holds for the page. */
  private stored?: CoreQuestionAnswers;
  /** Changes so far, and how many of them the site has. */
  private changes = 0;
  private saved = 0;

  /**
   * @param anchor Where the message about a lost connection appears by itself.
   * @param attemptClosed Called when the attempt has ended somewhere else: nobody should go on in vain.
   */
  constructor(
    private readonly session: AddonModQuizSession,
    private readonly answers: AddonModQuizPageAnswers,
    private readonly anchor: () => HTMLElement | undefined,
    private readonly attemptClosed: (error: unknown) => unknown = () => undefined,
    private readonly siteHasAnswered: () => unknown = () => undefined,
  ) {}

  /** Whether saving on the site fails at the moment. */
  onError(): Signal<boolean> {
    return this.error.asReadonly();
  }

  /** Whether something was changed on the page that the site doesn't have yet. */
  hasUnsaved(): boolean {
    return this.changes > this.saved;
  }

  /** Watches the form. For a quiz without a period, answers are only kept on the device. */
  startCheckChangesProcess(): void {
    if (this.checkChangesInterval) {
      return;
    }
    this.previousAnswers = undefined;
    this.previousFiles = '';
    this.stored = undefined;
    this.loadPreviousAnswersTimeout = setTimeout(() => this.userBegins(), FIRST_SNAPSHOT_MS);
    this.checkChangesInterval = setInterval(() => this.checkChanges(), AddonModQuizAutoSave.CHECK_CHANGES_INTERVAL);
    document.addEventListener('visibilitychange', this.appIsHidden);
  }

  stopCheckChangesProcess(): void {
    clearTimeout(this.loadPreviousAnswersTimeout);
    clearInterval(this.checkChangesInterval);
    this.loadPreviousAnswersTimeout = undefined;
    this.checkChangesInterval = undefined;
    document.removeEventListener('visibilitychange', this.appIsHidden);
    this.round++;
  }

  /** The page is covered, and the user may be away for long. */
  pause(): void {
    this.saveNow();
    this.stopCheckChangesProcess();
    this.cancelAutoSave();
  }

  private saveNow(): void {
    this.checkChanges();
    if (this.session.played.quiz.autosaveperiod && this.hasUnsaved()) {
      void this.save();
    }
  }

  /** The user is about to answer something: what the form holds now is what they found. */
  userBegins(): void {
    if (this.checkChangesInterval) {
      this.answers.userBegins();
      this.previousAnswers ??= this.answers.read();
    }
  }

  checkChanges(): void {
    const before = this.previousAnswers;
    if (!before) {
      return;
    }
    const answers = this.answers.read();
    const files = this.answers.describeOwnFiles();
    const hasChanged = files !== this.previousFiles || CoreQuestionHelper.instance.haveAnswersChanged(before, answers);
    this.previousAnswers = answers;
    this.previousFiles = files;
    if (hasChanged) {
      this.changes++;
      void this.keep(this.answers.readNews()).catch((error: unknown) => this.logger.error('Answers not kept.', error));
      this.setAutoSaveTimer();
    }
  }

  setAutoSaveTimer(): void {
    const { quiz, attempt } = this.session.played;
    if (!quiz.autosaveperiod || this.autoSaveTimeout || AddonModQuiz.instance.isAttemptTimeNearlyOver(quiz, attempt)) {
      return;
    }
    this.autoSaveTimeout = setTimeout(() => void this.save(), quiz.autosaveperiod * 1000);
  }

  /** The page was sent, or is left. */
  cancelAutoSave(): void {
    clearTimeout(this.autoSaveTimeout);
    this.autoSaveTimeout = undefined;
    this.round++;
  }

  /** Saves what the form holds now. If the site can't be reached, it is tried again after another period. */
  async save(): Promise<void> {
    clearTimeout(this.autoSaveTimeout);
    this.autoSaveTimeout = undefined;
    const { quiz, attempt } = this.session.played;
    const { round, changes } = this;
    this.previousAnswers = this.answers.read();
    const answers = this.answers.readNews();
    try {
      const keeping = this.keep(answers);
      if (this.session.offline()) {
        await keeping;
      } else {
        // The site gets them also when the device is full.
        await ignoreErrors(keeping);
        let sent = answers;
        if (this.answers.areOutdated(answers)) {
          await this.answers.refreshChecks();
          sent = this.answers.readNews();
        }
        await AddonModQuiz.instance.saveAttempt(quiz, attempt, sent, this.session.preflightData, false);
        this.saved = changes;
        this.siteHasAnswered();
        // What is downloaded for the time without a network doesn't know them, and files travel only with the page.
        if (!quiz.allowofflineattempts && !this.answers.describeOwnFiles()) {
          await ignoreErrors(this.forget(answers));
        }
      }
      if (round === this.round) {
        this.hideAutoSaveError();
      }
    } catch (error) {
      if (round !== this.round) {
        return;
      }
      if (isAlreadyClosed(error)) {
        this.attemptClosed(error);
        return;
      }
      this.logger.warn('Error auto-saving data.', error);
      if (!this.error()) {
        this.error.set(true);
        void this.showAutoSaveError();
      }
      this.setAutoSaveTimer();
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

  /** The page is about to be sent or read again: completes when the device has all that was changed on it. */
  async settle(): Promise<void> {
    this.checkChanges();
    await this.storing;
  }

  /** The site has the whole page, or something newer. */
  async forgetPage(): Promise<void> {
    this.cancelAutoSave();
    this.sendings++;
    this.saved = this.changes;
    this.previousAnswers &&= this.answers.read();
    await ignoreErrors(this.inTurn(() => AddonModQuizOffline.instance.removeAttempt(this.session.played.attempt.id)));
    this.stored = undefined;
  }

  private keep(answers: CoreQuestionAnswers): Promise<void> {
    const { quiz, attempt } = this.session.played;
    const { sendings } = this;
    return this.inTurn(async () => {
      if (sendings === this.sendings && answers !== this.stored) {
        // Also if that fails: once the site has these, the older ones on the device must go.
        this.stored = answers;
        await AddonModQuizOffline.instance.saveAttempt(quiz, attempt, answers);
      }
    });
  }

  /** The site has these answers; if nothing was changed since, the device needn't keep them. */
  private forget(answers: CoreQuestionAnswers): Promise<void> {
    return this.inTurn(async () => {
      if (this.stored === answers) {
        await AddonModQuizOffline.instance.removeAttempt(this.session.played.attempt.id);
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
