/*
 * Loads one attempt of a quiz with the feedback for its grade, and leads on to the review. The
 * screen data object runs read() and takes its result as the report the template shows. The quiz
 * is fetched first, because the other requests need its ids, and is published at once in its own
 * signal; the attempt is then picked from the list of the user's attempts. What the device holds
 * about the attempt is merged in at the end.
 */
import { Component, OnInit, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { translatedError } from '@/classes/translated-error';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreFormatTextDirective } from '@/directives/format-text';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreNavigator } from '@/singletons/companions';
import { idParam } from '@/singletons/params';
import { AddonModQuiz, AddonModQuizProvider } from '../../services/quiz';
import { AddonModQuizHelper } from '../../services/quiz-helper';
import { AddonModQuizOffline } from '../../services/quiz-offline';
import type { AddonModQuizQuiz, AddonModQuizShownAttempt } from '../../services/quiz-records';

interface AddonModQuizAttemptReport {
  quiz: AddonModQuizQuiz;
  attempt: AddonModQuizShownAttempt;
  /** HTML */
  feedback: string;
}

/** What one attempt brought, and the way to its review. */
@Component({
  selector: 'page-addon-mod-quiz-attempt',
  imports: [
    CoreFormatTextDirective,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    IonButton,
    IonCard,
    IonContent,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './attempt.html',
})
export class AddonModQuizAttemptPage implements OnInit {
  /**
   * Parameters of a route arrive as text; the transform turns them into ids, which the strict
   * comparison in read() relies on.
   */
  readonly attemptId = input.required({ transform: idParam });
  readonly quizId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });

  protected readonly component = AddonModQuizProvider.COMPONENT;
  /** There before the attempt is, for the title. */
  protected readonly quiz = signal<AddonModQuizQuiz | undefined>(undefined);
  /**
   * Calls read() with the options for each load; the key names the message for a failure.
   */
  protected readonly report = new CoreScreenData((options) => this.read(options), 'addon.mod_quiz.errorgetattempt');

  ngOnInit(): void {
    void this.report.open();
  }

  /**
   * Takes the ids from the route parameters and not from the report, so it doesn't depend on a
   * finished load.
   */
  protected openReview(): void {
    void CoreNavigator.instance.push('AddonModQuizReviewPage', {
      courseId: this.courseId(),
      quizId: this.quizId(),
      attemptId: this.attemptId(),
    });
  }

  private async read(readOptions: CoreReadOptions): Promise<AddonModQuizAttemptReport> {
    const quizzes = AddonModQuiz.instance;
    const record = await quizzes.getQuizById(this.courseId(), this.quizId(), readOptions);
    this.quiz.set(record);
    // The course module id goes along with each request about this quiz. The read options are
    // spread last, so they would win over a cmId of the same name.
    const options = { cmId: record.coursemodule, ...readOptions };
    // None of these depends on another, so they run side by side. If one rejects, the whole report
    // fails.
    const [access, attempts, reviewOptions, kept] = await Promise.all([
      quizzes.getQuizAccessInformation(record.id, options),
      quizzes.getUserAttempts(record.id, options),
      quizzes.getCombinedReviewOptions(record.id, options),
      AddonModQuizOffline.instance.getAttempt(this.attemptId()),
    ]);
    // The attempt is looked up among the user's own attempts; an id that isn't in that list ends
    // in the same message as a failed load.
    const attempt = attempts.find(({ id }) => id === this.attemptId());
    if (!attempt) {
      throw translatedError('addon.mod_quiz.errorgetattempt');
    }
    // Has to come before the grade: whether feedback may be shown, and the quiz used for
    // rescaling, are taken from this result and not from the raw record.
    const quiz = AddonModQuizHelper.instance.getShownQuiz(record, access, reviewOptions);
    const grade = quiz.showFeedbackColumn ? quizzes.rescaleGrade(attempt.sumgrades, quiz) : undefined;
    // Without a grade nothing is requested and this is false; a failed request is tolerated too.
    // Both become an empty text in the report.
    const feedback =
      grade !== undefined &&
      // Without a network it may be the only thing that isn't known.
      (await ignoreErrors(quizzes.getFeedbackForGrade(quiz.id, grade, options)));
    // The attempt is copied before finishedOffline is added, so the record from the list stays as
    // it was. With nothing kept on the device the flag is false.
    return {
      quiz,
      attempt: AddonModQuizHelper.instance.getShownAttempt(quiz, { ...attempt, finishedOffline: !!kept?.finished }),
      feedback: feedback || '',
    };
  }
}
