import type { ElementRef } from '@angular/core';
import {
  CoreQuestion,
  CoreQuestionAnswers,
  CoreQuestionComponent,
  CoreQuestionHelper,
  CoreQuestionRecord,
  CoreQuestionRefusal,
  CoreQuestionSequenceChecks,
} from '@/features/question';
import { CoreFileUploader } from '@/services/file-uploader';
import { UNKNOWN_CHECK, hasUnknownChecks, isAnswered } from '../../services/attempt-questions';
import { AddonModQuizProvider } from '../../services/quiz';
import type { AddonModQuizSession } from './session';

/**
 * The answers of the page on screen, with the sequence checks that go with them: the site takes no answer to a state
 * that a question is no longer in.
 */
export class AddonModQuizPageAnswers {
  /** The page was sent, and nobody knows whether the site got it. */
  private mayHaveArrived = false;
  /** What the form held before the user touched it. */
  private found?: CoreQuestionAnswers;
  /** The slots of questions that the site knows in a newer state. */
  private readonly overtaken = new Set<number>();

  /** @param form The player's own: other tabs may have a quiz open too. */
  constructor(
    private readonly session: AddonModQuizSession,
    readonly form: () => ElementRef<HTMLFormElement> | undefined,
    private readonly questions: () => readonly CoreQuestionComponent[],
  ) {}

  /** What the form holds now, except for what was answered somewhere else since, and not here. */
  read(): CoreQuestionAnswers {
    const answers = this.readForm();
    for (const question of this.overtaken.size ? this.records() : []) {
      if (this.overtaken.has(question.slot) && !this.wasTouched(question, answers)) {
        this.fieldsOf(question, answers).forEach(([name]) => delete answers[name]);
      }
    }
    return answers;
  }

  /** What the site may lack of it. The same page can be open elsewhere, and what was written there must stay. */
  readNews(): CoreQuestionAnswers {
    const answers = this.read();
    for (const question of this.records()) {
      const fields = this.fieldsOf(question, answers);
      // Nobody touches a text that only wants to be seen.
      if (!this.wasTouched(question, answers) && !fields.some(([name]) => name.endsWith('_-seen'))) {
        fields.forEach(([name]) => delete answers[name]);
      }
    }
    return answers;
  }

  /** The user is about to answer something: what the form holds now is what they found. */
  userBegins(): void {
    this.found ??= this.readForm();
  }

  /** Which questions have other files here than on the site, and how many; empty for none. */
  describeOwnFiles(): string {
    return this.records()
      .filter((question) => this.hasOwnFiles(question))
      .map(({ slot, attachments }) => `${slot}:${attachments?.length}`)
      .join();
  }

  /**
   * The answers to hand in: their files are brought to where they are going.
   *
   * @param pressed What a button of a question adds: it goes with the whole page.
   */
  prepare(pressed?: CoreQuestionAnswers): Promise<CoreQuestionAnswers> {
    return this.session.orOffline(async (offline) => ({
      ...(await this.prepareFor(offline, pressed ? this.read() : this.readNews())),
      ...pressed,
    }));
  }

  /** The same for the device, whatever the quiz allows. */
  prepareForDevice(): Promise<CoreQuestionAnswers> {
    return this.prepareFor(true, this.readNews());
  }

  /** The files that the site didn't take with the page. They are taken out of the form. */
  takeOutRefusedFiles(): CoreQuestionRefusal[] {
    return this.records().flatMap((question) => {
      const { refusals = [], attachments = [] } = question;
      question.refusals = [];
      const refused = new Set<unknown>(refusals.flatMap(({ files }) => files));
      attachments.splice(0, Infinity, ...attachments.filter((file) => !refused.has(file)));
      return refusals;
    });
  }

  /** Drops what was only needed to hand them in. */
  clear(): Promise<void> {
    return CoreQuestionHelper.instance.clearTmpData(this.records(), AddonModQuizProvider.COMPONENT, this.cmId);
  }

  /** Whether the site would pass over them without a word. */
  areOutdated(answers: CoreQuestionAnswers): boolean {
    return this.mayHaveArrived || hasUnknownChecks(answers);
  }

  /** Another page is shown. */
  begin(): void {
    this.mayHaveArrived = false;
    this.found = undefined;
    this.overtaken.clear();
  }

  sendingFailed(): void {
    this.mayHaveArrived = true;
  }

  /**
   * The site has taken the page, so its questions have gone on. If the next page can't be loaded, the user goes on with
   * this one, and what is changed on it must not pass for an answer to the state before.
   */
  wereTaken(): void {
    const checks = CoreQuestion.instance.getSequenceChecks(this.records());
    Object.values(checks).forEach((check) => (check.value = UNKNOWN_CHECK));
    this.replaceChecks(checks);
    this.found = this.readForm();
    this.records().forEach((question) => (question.isRestored = false));
  }

  /** Puts the present sequence checks into the form. */
  async refreshChecks(): Promise<void> {
    this.replaceChecks(CoreQuestion.instance.getSequenceChecks(await this.session.readQuestionsOnSite()));
  }

  /** Whether the questions, as the site has them now, were answered somewhere else since the page was opened. */
  areOlderThan(onSite: readonly CoreQuestionRecord[]): boolean {
    const answers = this.readForm();
    const checks = Object.values(CoreQuestion.instance.getSequenceChecks(onSite));
    const haveGoneOn = checks.some(({ name, value }) => answers[name] && answers[name] !== value);
    // What was only saved there, and not handed in, leaves the checks as they are.
    const wasSaved = (question: CoreQuestionRecord): boolean =>
      !hasAnswer(question) &&
      !this.wasTouched(question, answers) &&
      onSite.some((one) => one.slot === question.slot && hasAnswer(one));
    // What was sent from here without an answer isn't news.
    return (haveGoneOn && !this.mayHaveArrived) || this.records().some(wasSaved);
  }

  replaceChecks(checks: CoreQuestionSequenceChecks): void {
    const answers = this.readForm();
    Object.entries(checks)
      .filter(([, { name, value }]) => answers[name] !== value)
      .forEach(([slot]) => this.overtaken.add(Number(slot)));
    this.mayHaveArrived = false;
    this.questions().forEach((question) => question.replaceSequenceCheck(checks));
  }

  private readForm(): CoreQuestionAnswers {
    return CoreQuestionHelper.instance.getAnswersFromForm(this.form()?.nativeElement);
  }

  private records(): CoreQuestionRecord[] {
    return this.questions().map((question) => question.question());
  }

  private wasTouched(question: CoreQuestionRecord, answers: CoreQuestionAnswers): boolean {
    const own = (all: CoreQuestionAnswers): string =>
      JSON.stringify(this.fieldsOf(question, all).filter(([name]) => !name.endsWith(':sequencecheck')));
    const hasChanged = !!this.found && own(this.found) !== own(answers);
    return hasChanged || !!question.isRestored || this.hasOwnFiles(question);
  }

  private hasOwnFiles({ attachments, responsefileareas }: CoreQuestionRecord): boolean {
    const files = responsefileareas?.find(({ area }) => area === 'attachments')?.files ?? [];
    return CoreFileUploader.instance.areFileListDifferent(attachments ?? files, files);
  }

  private fieldsOf({ slot }: CoreQuestionRecord, answers: CoreQuestionAnswers): [name: string, value: string][] {
    const prefix = `q${this.session.played.attempt.uniqueid}:${slot}_`;
    return Object.entries(answers).filter(([name]) => name.startsWith(prefix));
  }

  private prepareFor(offline: boolean, answers: CoreQuestionAnswers): Promise<CoreQuestionAnswers> {
    return CoreQuestionHelper.instance.prepareAnswers(
      this.records(),
      answers,
      offline,
      AddonModQuizProvider.COMPONENT,
      this.cmId,
    );
  }

  private get cmId(): number {
    return this.session.quiz()!.coursemodule;
  }
}

function hasAnswer(question: CoreQuestionRecord): boolean {
  return Object.entries(CoreQuestion.instance.getSavedAnswers(question)).some(([name, value]) =>
    isAnswered(name, value),
  );
}
