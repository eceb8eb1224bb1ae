import type { ElementRef } from '@angular/core';
import {
  CoreQuestion,
  CoreQuestionAnswers,
  CoreQuestionComponent,
  CoreQuestionHelper,
  CoreQuestionSequenceChecks,
} from '@/features/question';
import { UNKNOWN_CHECK, hasUnknownChecks } from '../../services/attempt-questions';
import { AddonModQuizProvider } from '../../services/quiz';
import type { AddonModQuizSession } from './session';

/**
 * The answers of the page on screen, with the sequence checks that go with them: the site takes no answer to a state
 * that a question is no longer in.
 */
export class AddonModQuizPageAnswers {
  /** The page was sent, and nobody knows whether the site got it. */
  private mayHaveArrived = false;

  /** @param form The player's own: other tabs may have a quiz open too. */
  constructor(
    private readonly session: AddonModQuizSession,
    readonly form: () => ElementRef<HTMLFormElement> | undefined,
    private readonly questions: () => readonly CoreQuestionComponent[],
  ) {}

  /** What the form holds now. */
  read(): CoreQuestionAnswers {
    return CoreQuestionHelper.instance.getAnswersFromForm(this.form()?.nativeElement);
  }

  /** The answers to hand in: their files are brought to where they are going. */
  prepare(): Promise<CoreQuestionAnswers> {
    return this.session.orOffline((offline) => this.prepareFor(offline));
  }

  /** The same for the device, whatever the quiz allows. */
  prepareForDevice(): Promise<CoreQuestionAnswers> {
    return this.prepareFor(true);
  }

  /** Drops what was only needed to hand them in. */
  clear(): Promise<void> {
    const records = this.questions().map((question) => question.question());
    return CoreQuestionHelper.instance.clearTmpData(records, AddonModQuizProvider.COMPONENT, this.cmId);
  }

  /** Whether the site would pass over them without a word. */
  areOutdated(answers: CoreQuestionAnswers): boolean {
    return this.mayHaveArrived || hasUnknownChecks(answers);
  }

  /** Another page is shown. */
  begin(): void {
    this.mayHaveArrived = false;
  }

  sendingFailed(): void {
    this.mayHaveArrived = true;
  }

  /**
   * The site has taken the page, so its questions have gone on. If the next page can't be loaded, the user goes on with
   * this one, and what is changed on it must not pass for an answer to the state before.
   */
  wereTaken(): void {
    const records = this.questions().map((question) => question.question());
    const checks = CoreQuestion.instance.getSequenceChecks(records);
    Object.values(checks).forEach((check) => (check.value = UNKNOWN_CHECK));
    this.replaceChecks(checks);
  }

  /** Puts the present sequence checks into the form. */
  async refreshChecks(): Promise<void> {
    this.replaceChecks(await this.readChecks());
  }

  /** Whether the questions were answered somewhere else since the page was opened. */
  async wereOvertaken(): Promise<boolean> {
    const checks = await this.readChecks();
    const answers = this.read();
    const hasGoneOn = Object.values(checks).some(({ name, value }) => answers[name] && answers[name] !== value);
    // What was sent from here without an answer isn't news.
    if (hasGoneOn && !this.mayHaveArrived) {
      return true;
    }
    this.replaceChecks(checks);
    return false;
  }

  private prepareFor(offline: boolean): Promise<CoreQuestionAnswers> {
    const records = this.questions().map((question) => question.question());
    return CoreQuestionHelper.instance.prepareAnswers(
      records,
      this.read(),
      offline,
      AddonModQuizProvider.COMPONENT,
      this.cmId,
    );
  }

  private async readChecks(): Promise<CoreQuestionSequenceChecks> {
    return CoreQuestion.instance.getSequenceChecks(await this.session.readQuestionsOnSite());
  }

  private replaceChecks(checks: CoreQuestionSequenceChecks): void {
    this.mayHaveArrived = false;
    this.questions().forEach((question) => question.replaceSequenceCheck(checks));
  }

  private get cmId(): number {
    return this.session.quiz()!.coursemodule;
  }
}
