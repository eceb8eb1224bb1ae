import { computed, signal } from '@angular/core';
import { CoreQuestion, CoreQuestionRecord } from '@/features/question';
import { getPreventSubmitMessages } from '../../services/attempt-questions';
import { AddonModQuizProvider } from '../../services/quiz';
import { AddonModQuizOffline } from '../../services/quiz-offline';
import type { AddonModQuizSession } from './session';

/** In place of a page number: the summary. */
export const SUMMARY = -1;
/** Below the summary: there is nothing further. */
const NOTHING = -2;

/** What a player shows of its attempt: a page of questions or the summary, and the list of all questions. */
export class AddonModQuizAttemptView {
  readonly questions = signal<CoreQuestionRecord[]>([]);
  readonly previousPage = signal(NOTHING);
  readonly nextPage = signal(NOTHING);
  readonly showSummary = signal(false);
  readonly summaryQuestions = signal<CoreQuestionRecord[]>([]);
  readonly preventSubmitMessages = signal<string[]>([]);
  readonly navigation = signal<CoreQuestionRecord[]>([]);

  /** Nothing while the summary is shown. */
  readonly currentPage = computed(() => (this.showSummary() ? undefined : this.session.attempt()?.currentpage));
  /** Whether answers can still be changed. */
  readonly isOpen = computed(() => {
    const attempt = this.session.attempt();
    return attempt?.state === AddonModQuizProvider.ATTEMPT_IN_PROGRESS && !attempt.finishedOffline;
  });

  /** The slots of questions that only a browser can show. */
  private readonly notShown = new Set<number>();

  constructor(private readonly session: AddonModQuizSession) {}

  /** Something is wrong with a question. The others can be answered. */
  cannotShow({ slot }: CoreQuestionRecord): void {
    this.notShown.add(slot);
  }

  async loadPage(page: number): Promise<void> {
    const data = await this.session.readPage(page);
    const { quiz, attempt } = this.session.played;
    const kept = await AddonModQuizOffline.instance.getAnswers(attempt.id);
    this.session.attempt.set({ ...attempt, currentpage: page });
    this.questions.set(
      CoreQuestion.instance.restoreAnswers(CoreQuestion.instance.prepareQuestions(data.questions), kept),
    );
    this.previousPage.set(quiz.isSequential ? NOTHING : page - 1);
    this.nextPage.set(data.nextpage);
    this.showSummary.set(false);
  }

  async loadSummary(): Promise<void> {
    const questions = await this.session.readSummary();
    this.preventSubmitMessages.set(await getPreventSubmitMessages(questions, this.notShown));
    this.summaryQuestions.set(questions);
    this.showSummary.set(true);
  }

  async loadNavigation(): Promise<void> {
    this.navigation.set(await this.session.readSummary());
  }

  /** Whether the rules of the quiz let the user open a page from here. */
  mayOpen(page: number): boolean {
    const { quiz, attempt } = this.session.played;
    if (page === SUMMARY) {
      return true;
    }
    if (this.showSummary() && !this.isOpen()) {
      return false;
    }
    const inOrder = this.showSummary() ? [attempt.currentpage] : [attempt.currentpage, attempt.currentpage + 1];
    return !quiz.isSequential || inOrder.includes(page);
  }
}
