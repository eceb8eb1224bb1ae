import { Component, input, output, viewChildren } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreQuestionBehaviourButton, CoreQuestionComponent, CoreQuestionRecord } from '@/features/question';
import { CoreDomUtils } from '@/singletons/companions';
import { AddonModQuizProvider } from '../../services/quiz';
import type { AddonModQuizAttempt, AddonModQuizQuiz } from '../../services/quiz-records';

/** Questions of an attempt, each with its number, how it stands and what it counts. */
@Component({
  selector: 'addon-mod-quiz-questions',
  imports: [CoreQuestionComponent, IonCard, TranslatePipe],
  templateUrl: './questions.html',
  styleUrl: './questions.css',
})
export class AddonModQuizQuestionsComponent {
  readonly questions = input.required<readonly CoreQuestionRecord[]>();
  readonly quiz = input.required<AddonModQuizQuiz>();
  readonly attempt = input.required<AddonModQuizAttempt>();
  readonly courseId = input.required<number>();
  /** Whether the attempt can go on without the site. */
  readonly offline = input(false);
  readonly review = input(false);

  /** One of them can't be shown. */
  readonly aborted = output<CoreQuestionRecord>();
  readonly buttonClicked = output<CoreQuestionBehaviourButton>();

  readonly components = viewChildren(CoreQuestionComponent);
  protected readonly component = AddonModQuizProvider.COMPONENT;
}

/** Brings a question to the top of the screen, once its page is drawn. */
export function scrollToQuestion(content: IonContent, slot: number): void {
  setTimeout(() => CoreDomUtils.instance.scrollToElementBySelector(content, `#addon-mod_quiz-question-${slot}`));
}
