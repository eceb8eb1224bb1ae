import { Component, computed, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCardHeader } from '@ionic/angular/ion-card-header';
import { IonCardTitle } from '@ionic/angular/ion-card-title';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreTimerComponent } from '@/components/timer/timer';
import { CoreLinkDirective } from '@/directives/link';
import type { CoreQuestionRecord } from '@/features/question';
import { AddonModQuizHelper } from '../../services/quiz-helper';
import type { AddonModQuizAttempt, AddonModQuizQuiz } from '../../services/quiz-records';

/** How far each question of an attempt is, and the way to hand everything in. */
@Component({
  selector: 'addon-mod-quiz-attempt-summary',
  imports: [
    CoreLinkDirective,
    CoreTimerComponent,
    IonButton,
    IonCard,
    IonCardHeader,
    IonCardTitle,
    IonIcon,
    IonItem,
    IonLabel,
    TranslatePipe,
  ],
  templateUrl: './attempt-summary.html',
  styleUrl: './attempt-summary.css',
})
export class AddonModQuizAttemptSummaryComponent {
  readonly questions = input.required<readonly CoreQuestionRecord[]>();
  readonly quiz = input.required<AddonModQuizQuiz>();
  readonly attempt = input.required<AddonModQuizAttempt>();
  /** Whether answers can still be changed. */
  readonly canReturn = input(false);
  /** Whether the attempt can still be handed in by the user. */
  readonly canFinish = input(false);
  /** Why it can't be handed in from here at all; empty when it can. */
  readonly preventSubmitMessages = input<readonly string[]>([]);
  /** The quiz on the site. */
  readonly moduleUrl = input<string>();
  /** By this device's clock. */
  readonly endTime = input<number>();

  readonly questionChosen = output<CoreQuestionRecord>();
  readonly returned = output<void>();
  readonly submitted = output<void>();
  readonly timeUp = output<void>();

  protected readonly canJump = computed(() => this.canReturn() && !this.quiz().isSequential);
  protected readonly dueDateWarning = computed(() =>
    AddonModQuizHelper.instance.getDueDateWarning(this.quiz(), this.attempt()),
  );
}
