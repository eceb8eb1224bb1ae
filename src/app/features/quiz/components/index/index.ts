import { Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCardHeader } from '@ionic/angular/ion-card-header';
import { IonCardTitle } from '@ionic/angular/ion-card-title';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreCourseActivityFrameComponent } from '@/core/courses/frame/activity-frame';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreLinkDirective } from '@/directives/link';
import { CoreGradesHelper } from '@/features/grades';
import { CoreQuestionBehaviourDelegate, CoreQuestionDelegate } from '@/features/question';
import { CoreNavigator, CoreTimeUtils, CoreUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { AddonModQuizAccessRules } from '../../services/access-rule-delegate';
import { AddonModQuiz, AddonModQuizProvider } from '../../services/quiz';
import { AddonModQuizHelper } from '../../services/quiz-helper';
import { AddonModQuizOffline } from '../../services/quiz-offline';
import type {
  AddonModQuizAccessInformation,
  AddonModQuizAttempt,
  AddonModQuizQuiz,
  AddonModQuizShownAttempt,
} from '../../services/quiz-records';
import { AddonModQuizSync } from '../../services/quiz-sync';

/** The screen of a quiz: its rules, the attempts of the user and what they brought, and the way into the next one. */
@Component({
  selector: 'addon-mod-quiz-index',
  imports: [
    CoreCourseModuleFrameComponent,
    CoreFormatTextDirective,
    CoreLinkDirective,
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
export class AddonModQuizIndexComponent extends CoreCourseActivityFrameComponent<AddonModQuizQuiz> {
  override readonly component = AddonModQuizProvider.COMPONENT;
  protected override readonly viewed = ['mod_quiz_view_quiz', 'quizid'] as const;
  protected override readonly sync = AddonModQuizSync.instance;

  protected readonly quiz = signal<AddonModQuizQuiz | undefined>(undefined);
  protected readonly accessRules = signal<string[]>([]);
  protected readonly syncTime = signal('');
  protected readonly attempts = signal<AddonModQuizShownAttempt[]>([]);

  protected readonly showResults = signal(false);
  protected readonly gradeResult = signal('');
  protected readonly gradeOverridden = signal(false);
  protected readonly gradebookFeedback = signal('');
  protected readonly overallFeedback = signal('');

  protected readonly preventMessages = signal<string[]>([]);
  protected readonly hasSupportedQuestions = signal(true);
  protected readonly unsupportedQuestions = signal<string[]>([]);
  protected readonly unsupportedRules = signal<string[]>([]);
  protected readonly behaviourSupported = signal<boolean | undefined>(undefined);
  /** The key of what the main button says; empty when no attempt can be made here. */
  protected readonly buttonText = signal('');
  protected readonly showStatusSpinner = signal(false);

  protected readonly showsOverallFeedback = computed(
    () => !!this.overallFeedback() && !!this.quiz()?.showFeedbackColumn,
  );
  /** Something that only a browser can do. */
  protected readonly isUnsupported = computed(
    () =>
      (!this.hasSupportedQuestions() && this.unsupportedQuestions().length > 0) ||
      this.unsupportedRules().length > 0 ||
      this.behaviourSupported() === false,
  );

  private readonly questionTypes = inject(CoreQuestionDelegate);
  private readonly behaviours = inject(CoreQuestionBehaviourDelegate);
  private wasLeft = false;
  /** The one that the main button goes on with. */
  private openAttemptId?: number;

  override pageLeft(): void {
    this.wasLeft = true;
  }

  /** Back from the player, where an attempt may have begun or ended. */
  override pageEntered(): void {
    if (this.wasLeft) {
      this.wasLeft = false;
      void this.readAgain();
    }
  }

  protected async attemptQuiz(): Promise<void> {
    const quiz = this.quiz()!;
    this.showStatusSpinner.set(true);
    // The player would wait for it behind an empty screen.
    await AddonModQuizSync.instance.waitForSync(quiz.id);
    const params = { quizId: quiz.id, courseId: this.courseId(), attemptId: this.openAttemptId };
    await CoreNavigator.instance.push('AddonModQuizPlayerPage', params);
    this.showStatusSpinner.set(false);
  }

  protected openAttempt({ id: attemptId }: AddonModQuizAttempt): void {
    const params = { attemptId, quizId: this.quiz()!.id, courseId: this.courseId() };
    void CoreNavigator.instance.push('AddonModQuizAttemptPage', params);
  }

  protected override async fetchContent(): Promise<AddonModQuizQuiz> {
    const cmId = this.module().id;
    const quizzes = AddonModQuiz.instance;
    const record = await quizzes.getQuiz(this.courseId(), cmId);
    const options = { cmId };
    const [access, attempts, reviewOptions, kept, syncTime, syncWarnings] = await Promise.all([
      quizzes.getQuizAccessInformation(record.id, options),
      quizzes.getUserAttempts(record.id, options),
      quizzes.getCombinedReviewOptions(record.id, options),
      AddonModQuizOffline.instance.getAttempts(record.id),
      AddonModQuizSync.instance.getSyncTime(record.id),
      AddonModQuizSync.instance.getSyncWarnings(record.id),
    ]);
    const quiz = AddonModQuizHelper.instance.getShownQuiz(record, access, reviewOptions);
    const bestGrade = quiz.showGradeColumn ? await quizzes.getUserBestGrade(quiz.id, options) : undefined;
    const known = attempts.map((attempt) => ({
      ...attempt,
      finishedOffline: kept.some(({ id, finished }) => id === attempt.id && !!finished),
    }));

    await this.fetchResult(quiz, known, bestGrade);
    await this.findWhatIsUnsupported(quiz, access);
    await this.decideWhatIsNext(quiz, access, known);
    this.hasOffline.set(kept.length > 0);
    // Also what happened while nobody looked: answers that were lost must not be missed by accident.
    this.warning.set(syncWarnings.join('<br>'));
    this.accessRules.set(access.accessrules);
    this.syncTime.set(syncTime ? CoreTimeUtils.instance.userDate(syncTime) : '');
    this.attempts.set(
      known.map((attempt) => AddonModQuizHelper.instance.getShownAttempt(quiz, attempt, bestGrade, known.length === 1)),
    );
    this.quiz.set(quiz);
    return quiz;
  }

  protected override async invalidateContent(): Promise<void> {
    const quizId = this.quiz()?.id ?? this.module().instance;
    await Promise.all([
      quizId && AddonModQuiz.instance.invalidateQuiz(quizId, this.courseId()),
      CoreGradesHelper.instance.invalidateActivityGrades(this.courseId()),
    ]);
  }

  private async readAgain(): Promise<void> {
    await CoreUtils.instance.ignoreErrors(this.invalidateContent());
    await this.showContent();
  }

  /** What the attempts have brought so far. */
  private async fetchResult(
    quiz: AddonModQuizQuiz,
    attempts: readonly AddonModQuizAttempt[],
    bestGrade: number | undefined,
  ): Promise<void> {
    const options = { cmId: quiz.coursemodule };
    const items = await CoreUtils.instance.ignoreErrors(
      CoreGradesHelper.instance.getActivityGrades(this.courseId(), quiz.coursemodule),
    );
    const item = items?.find(({ itemnumber }) => !itemnumber);
    const isOverridden = !!item?.gradeisoverridden;
    const grade = isOverridden && typeof item?.graderaw === 'number' ? item.graderaw : bestGrade;
    const isShown = grade !== undefined && !!quiz.showGradeColumn;
    this.showResults.set(isShown || !!item?.feedback);
    this.gradeOverridden.set(isShown && isOverridden);
    this.gradebookFeedback.set(item?.feedback ?? '');
    this.gradeResult.set(isShown ? await this.describeGrade(quiz, attempts, grade) : '');
    this.overallFeedback.set(
      quiz.showFeedbackColumn && bestGrade !== undefined
        ? await AddonModQuiz.instance.getFeedbackForGrade(quiz.id, bestGrade, options)
        : '',
    );
  }

  private async describeGrade(
    quiz: AddonModQuizQuiz,
    attempts: readonly AddonModQuizAttempt[],
    grade: number,
  ): Promise<string> {
    const mygrade = AddonModQuiz.instance.formatGrade(grade, quiz.decimalpoints);
    const { isfinished } = await AddonModQuiz.instance.getAttemptAccessInformation(quiz.id, 0, {
      cmId: quiz.coursemodule,
    });
    const isOpen = attempts.some((attempt) => !AddonModQuizHelper.instance.isClosed(attempt));
    if (!isfinished || isOpen) {
      const $a = { method: quiz.gradeMethodReadable, mygrade, quizgrade: quiz.gradeFormatted };
      return Translate.instance.instant('addon.mod_quiz.gradesofar', { $a });
    }
    const $a = { grade: mygrade, maxgrade: quiz.gradeFormatted };
    const result: string = Translate.instance.instant('addon.mod_quiz.outofshort', { $a });
    return Translate.instance.instant('addon.mod_quiz.yourfinalgradeis', { $a: result });
  }

  private async findWhatIsUnsupported(quiz: AddonModQuizQuiz, access: AddonModQuizAccessInformation): Promise<void> {
    const [types] = await Promise.all([
      AddonModQuiz.instance.getQuizRequiredQtypes(quiz.id, { cmId: quiz.coursemodule }),
      this.questionTypes.handlersInitPromise,
      this.behaviours.handlersInitPromise,
    ]);
    const unsupported = types.filter((type) => !this.questionTypes.isSupported(type));
    this.unsupportedQuestions.set(unsupported);
    this.hasSupportedQuestions.set(types.some((type) => type !== 'description' && !unsupported.includes(type)));
    this.unsupportedRules.set(await AddonModQuizAccessRules.instance.getUnsupportedRules(access.activerulenames));
    this.behaviourSupported.set(
      quiz.preferredbehaviour === undefined ? undefined : this.behaviours.isSupported(quiz.preferredbehaviour),
    );
  }

  private async decideWhatIsNext(
    quiz: AddonModQuizQuiz,
    access: AddonModQuizAccessInformation,
    attempts: readonly AddonModQuizAttempt[],
  ): Promise<void> {
    this.preventMessages.set([]);
    this.buttonText.set('');
    this.openAttemptId = undefined;
    const isPlayable =
      Number(quiz.hasquestions ?? 1) !== 0 &&
      (this.hasSupportedQuestions() || !this.unsupportedQuestions().length) &&
      !this.unsupportedRules().length &&
      this.behaviourSupported() !== false;
    if (access.preventaccessreasons.length) {
      this.preventMessages.set(access.preventaccessreasons);
      return;
    }
    if (!access.canattempt && !access.canpreview) {
      return;
    }
    const last = attempts.at(-1);
    let text = access.canpreview ? 'previewquiznow' : last ? 'reattemptquiz' : 'startattempt';
    if (last && !AddonModQuizHelper.instance.isClosed(last)) {
      text = last.finishedOffline ? 'summaryofattempt' : 'continueattemptquiz';
      this.openAttemptId = last.id;
    } else if (!access.canpreview) {
      const { preventnewattemptreasons } = await AddonModQuiz.instance.getAttemptAccessInformation(quiz.id, 0, {
        cmId: quiz.coursemodule,
      });
      if (preventnewattemptreasons.length) {
        this.preventMessages.set(preventnewattemptreasons);
        return;
      }
    }
    this.buttonText.set(isPlayable ? `addon.mod_quiz.${text}` : '');
  }
}
