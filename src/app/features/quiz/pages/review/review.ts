/*
 * Shows one attempt for review, either a page of questions at a time or the whole list together. A
 * single read fetches the quiz, the review options and the review with its questions; the summary,
 * the question list and the paging are computed from that result, so turning a page asks the site
 * for nothing. The signal `page` holds the mode as well as the place: -1 stands for the whole
 * list. The navigation modal gets this page as its host and can steer it through `changePage`.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, OnInit, computed, input, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCardHeader } from '@ionic/angular/ion-card-header';
import { IonCardTitle } from '@ionic/angular/ion-card-title';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreQuestion } from '@/features/question';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { openModal } from '@/singletons/modal';
import { idParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { AddonModQuizNavigationHost, AddonModQuizNavigationModalPage } from '../../components/navigation/navigation';
import { AddonModQuizQuestionsComponent, scrollToQuestion } from '../../components/questions/questions';
import { AddonModQuiz, AddonModQuizProvider } from '../../services/quiz';
import type { AddonModQuizQuiz, AddonModQuizReview, AddonModQuizReviewOptions } from '../../services/quiz-records';
import { summarizeReview } from './summary';

/** In place of a page number: all questions at once. */
const ALL = -1;
/** Below that: there is nothing further. */
const NOTHING = -2;

/**
 * The result of one read. The parts travel together, so the computed values can't mix the quiz of
 * one read with the review of another.
 */
interface AddonModQuizReviewData {
  quiz: AddonModQuizQuiz;
  reviewOptions: AddonModQuizReviewOptions;
  review: AddonModQuizReview;
}

/** What was answered in an attempt, and what was right. */
@Component({
  selector: 'page-addon-mod-quiz-review',
  imports: [
    AddonModQuizQuestionsComponent,
    CoreFormatDatePipe,
    CoreFormatTextDirective,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    IonButton,
    IonCard,
    IonCardHeader,
    IonCardTitle,
    IonContent,
    IonIcon,
    IonRefresher,
    IonRefresherContent,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  templateUrl: './review.html',
  styleUrl: './review.css',
})
export class AddonModQuizReviewPage implements OnInit, AddonModQuizNavigationHost {
  readonly attemptId = input.required({ transform: idParam });
  readonly quizId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });

  protected readonly component = AddonModQuizProvider.COMPONENT;
  /**
   * The arrow function puts off reading the inputs: a required input throws when it is read before
   * Angular has set it, and fields are initialised earlier than that.
   */
  protected readonly report = new CoreScreenData((options) => this.read(options), 'addon.mod_quiz.errorgetattempt');
  protected readonly summary = computed(() => {
    const data = this.report.data();
    return data && summarizeReview(data.quiz, data.review, data.reviewOptions);
  });

  /** All questions: the list needs them, and so no page has to be waited for. */
  readonly navigation = computed(() =>
    CoreQuestion.instance.prepareQuestions(this.report.data()?.review.questions ?? []),
  );
  /** -1 while all of them are shown. */
  private readonly page = signal(0);
  readonly showAll = computed(() => this.page() === ALL);
  readonly currentPage = computed(() => (this.showAll() ? undefined : this.page()));
  /**
   * Counts distinct page numbers, so questions on pages 0, 0, 1 and 2 give 3. The paging below
   * relies on numbers that start at 0 and have no gaps.
   */
  readonly numPages = computed(() => new Set(this.navigation().map(({ page }) => page)).size);
  protected readonly questions = computed(() =>
    this.navigation().filter(({ page }) => this.showAll() || page === this.page()),
  );
  /**
   * On page 0 this gives -1, and -2 while the whole list is shown.
   */
  protected readonly previousPage = computed(() => (this.showAll() ? NOTHING : this.page() - 1));
  /**
   * With three pages, page 1 leads to 2, while page 2 leads nowhere because 2 + 1 reaches the
   * count. Before the data is there the count is 0, and nothing follows either.
   */
  protected readonly nextPage = computed(() =>
    this.showAll() || this.page() + 1 >= this.numPages() ? NOTHING : this.page() + 1,
  );

  private readonly content = viewChild.required(IonContent);

  ngOnInit(): void {
    void this.report.open();
  }

  /**
   * Without a slot it only turns the page. In the mode with the whole list the page number is
   * ignored, since setting it would leave that mode.
   */
  changePage(page: number, _fromNavigation = false, slot?: number): void {
    // While all questions are shown, the one from the list is there already.
    if (!this.showAll()) {
      this.page.set(page);
      void this.content().scrollToTop(0);
    }
    if (slot) {
      scrollToQuestion(this.content(), slot);
    }
  }

  /**
   * Leaving the whole list starts again at page 0; the page shown before isn't remembered.
   */
  switchMode(): void {
    this.page.update((page) => (page === ALL ? 0 : ALL));
  }

  protected async openNavigation(): Promise<void> {
    const label: string = Translate.instance.instant('addon.mod_quiz.quiznavigation');
    await openModal(AddonModQuizNavigationModalPage, { page: this, isReview: true }, label);
  }

  private async read(options: CoreReadOptions): Promise<AddonModQuizReviewData> {
    // The quiz has to come first: the other two calls need its id or its course module. They then
    // run side by side, and if one fails, the whole read fails.
    const quiz = await AddonModQuiz.instance.getQuizById(this.courseId(), this.quizId(), options);
    const own = { cmId: quiz.coursemodule, ...options };
    const [reviewOptions, review] = await Promise.all([
      AddonModQuiz.instance.getCombinedReviewOptions(quiz.id, own),
      AddonModQuiz.instance.getAttemptReview(this.attemptId(), own),
    ]);
    return { quiz, reviewOptions, review };
  }
}
