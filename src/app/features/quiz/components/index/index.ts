/*
 * Reads all that the start screen of a quiz needs into one overview object and derives from it,
 * through computed signals, which parts the template shows. The frame it extends calls for the
 * data through read() and offers the result as content(), from which the flags for feedback,
 * results and unsupported quizzes follow. Two methods lead away from the screen: one into the
 * player, after waiting for a running synchronisation, the other to the page of an existing
 * attempt. Both pass ids only, not records.
 */
import { Component, computed, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCardHeader } from '@ionic/angular/ion-card-header';
import { IonCardTitle } from '@ionic/angular/ion-card-title';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreRefusedWorkComponent } from '@/components/refused-work/refused-work';
import { CoreCourseActivityFrameComponent } from '@/core/courses/frame/activity-frame';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import type { CoreActivityContent } from '@/core/courses/frame/resource-frame';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreLinkDirective } from '@/directives/link';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreDomUtils, CoreNavigator } from '@/singletons/companions';
import { AddonModQuizOverview, readOverview } from '../../services/overview';
import { AddonModQuizProvider } from '../../services/quiz';
import type { AddonModQuizQuiz } from '../../services/quiz-records';
import { AddonModQuizSync } from '../../services/quiz-sync';

interface QuizContent extends CoreActivityContent<AddonModQuizQuiz> {
  overview: AddonModQuizOverview;
}

/** The screen of a quiz: its rules, the attempts of the user and what they brought, and the way into the next one. */
@Component({
  selector: 'addon-mod-quiz-index',
  imports: [
    CoreCourseModuleFrameComponent,
    CoreFormatTextDirective,
    CoreLinkDirective,
    CoreRefusedWorkComponent,
    IonButton,
    IonCard,
    IonCardHeader,
    IonCardTitle,
    IonIcon,
    IonItem,
    IonLabel,
    IonSpinner,
    TranslatePipe,
  ],
  templateUrl: './index.html',
  styleUrl: './index.css',
})
export class AddonModQuizIndexComponent extends CoreCourseActivityFrameComponent<QuizContent> {
  override readonly component = AddonModQuizProvider.COMPONENT;
  protected override readonly viewed = ['mod_quiz_view_quiz', 'quizid'] as const;
  protected override readonly sync = AddonModQuizSync.instance;

  /**
   * Undefined until there is content, so whatever is derived from it has to cope with that.
   */
  protected readonly overview = computed(() => this.content()?.overview);
  private readonly isOpening = signal(false);
  /** Until an attempt is in the list, "Start attempt" would begin one more. */
  protected readonly showStatusSpinner = computed(() => this.isOpening() || this.isAsking());

  /**
   * Needs both the feedback itself and the quiz's permission to show it; text that arrives while
   * showFeedbackColumn is off stays hidden.
   */
  protected readonly showsOverallFeedback = computed(
    () => !!this.overview()?.overallFeedback && !!this.overview()?.quiz.showFeedbackColumn,
  );
  protected readonly showResults = computed(() => {
    // The empty object lets the destructuring work before the first read; both values are then
    // undefined and no results are shown.
    const { gradeResult, gradebookFeedback } = this.overview() ?? {};
    return !!gradeResult || !!gradebookFeedback || this.showsOverallFeedback();
  });
  /** Something that only a browser can do. */
  protected readonly isUnsupported = computed(() => {
    const overview = this.overview();
    // Unsupported questions count only if no supported one is left: with two unsupported questions
    // and hasSupportedQuestions true, this part is false. A single unsupported rule is enough,
    // though. The behaviour must be exactly false, so an undefined value doesn't block the quiz.
    return (
      !!overview &&
      ((!overview.hasSupportedQuestions && overview.unsupportedQuestions.length > 0) ||
        overview.unsupportedRules.length > 0 ||
        overview.behaviourSupported === false)
    );
  });

  protected async attemptQuiz({ quiz, lastClosedId }: AddonModQuizOverview): Promise<void> {
    this.isOpening.set(true);
    // The player would wait for it behind an empty screen, and what it has to say comes before the questions.
    const sent = await AddonModQuizSync.instance.waitForSync(quiz.id);
    // There may be no result at all, or one without warnings; the player then opens without a
    // dialog.
    if (sent?.warnings.length) {
      const alert = await CoreDomUtils.instance.showErrorModal(sent.warnings.join('<br>'));
      // Waits until the user has closed the message, so that the player isn't pushed underneath
      // it.
      await alert?.onDidDismiss();
    }
    const params = { quizId: quiz.id, courseId: this.courseId(), lastClosedId };
    await CoreNavigator.instance.push('AddonModQuizPlayerPage', params);
    // Lowered only once the navigation has settled, so the spinner covers both the wait for the
    // synchronisation and the way to the player.
    this.isOpening.set(false);
  }

  protected openAttempt({ quiz }: AddonModQuizOverview, attemptId: number): void {
    const params = { attemptId, quizId: quiz.id, courseId: this.courseId() };
    void CoreNavigator.instance.push('AddonModQuizAttemptPage', params);
  }

  protected override async read(options: CoreReadOptions): Promise<QuizContent> {
    const { id, instance } = this.module();
    const overview = await readOverview(this.courseId(), id, instance, options);
    // The frame gets the quiz as its activity, while the template takes the rest from the
    // overview. Two warnings "A" and "B" become "A<br>B"; without warnings the text is empty.
    return {
      activity: overview.quiz,
      overview,
      hasOffline: overview.hasOffline,
      // Answers that were lost must not be missed by accident.
      warning: overview.syncWarnings.join('<br>'),
    };
  }
}
