/*
 * Shows the outcome of one processed answer and reports which way the learner chooses to go on.
 * What appears depends on two separate flags: reviewmode inside the data hides score and feedback,
 * while the review input adds the offer to finish. The component changes no page itself; a click
 * leaves through one of two outputs, and the parent has to act on it.
 */
import { Component, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { TranslatePipe } from '@ngx-translate/core';
import type { AddonModLessonLesson, AddonModLessonProcessed } from '../../services/lesson-records';
import { AddonModLessonTextComponent } from '../text';

/** What became of an answer, and the ways on. */
export interface AddonModLessonProcessData extends AddonModLessonProcessed {
  /** Keys of texts, and where they lead. */
  buttons: readonly { label: string; pageId: number }[];
}

/** What a learner reads after an answer. */
@Component({
  selector: 'addon-mod-lesson-feedback',
  imports: [AddonModLessonTextComponent, IonButton, IonCard, TranslatePipe],
  template: `
    @let data = this.data();
    @if (data.ongoingscore && !data.reviewmode) {
      <p class="core-hint">{{ data.ongoingscore }}</p>
    }
    @if (!data.reviewmode || review()) {
      <ion-card role="status">
        @if (!data.reviewmode) {
          <addon-mod-lesson-text [text]="data.feedback" [lesson]="lesson()" [courseId]="courseId()" />
        }
        @if (review()) {
          <p>{{ 'addon.mod_lesson.gotoendoflesson' | translate }}</p>
          <p>{{ 'addon.mod_lesson.or' | translate }}</p>
          <p>{{ 'addon.mod_lesson.continuetonextpage' | translate }}</p>
        }
      </ion-card>
    }
    @if (review() || data.buttons.length) {
      <div class="core-actions">
        @if (review()) {
          <ion-button fill="outline" class="ion-text-wrap" (click)="finished.emit()">
            {{ 'addon.mod_lesson.finish' | translate }}
          </ion-button>
        }
        @for (button of data.buttons; track $index) {
          <ion-button
            class="ion-text-wrap"
            [fill]="$first ? 'solid' : 'outline'"
            (click)="pageChosen.emit(button.pageId)"
          >
            {{ button.label | translate }}
          </ion-button>
        }
      </div>
    }
  `,
  styles: `
    ion-card {
      padding: var(--core-space-4);
      font-size: var(--core-text-body);
    }
    ion-card p {
      margin: var(--core-space-2) 0 0;
    }
  `,
})
export class AddonModLessonFeedbackComponent {
  /**
   * With reviewmode set and review false, the score and the card are both left out and just the
   * buttons remain. With both set, the card holds the review hints but no feedback text.
   */
  readonly data = input.required<AddonModLessonProcessData>();
  /** The user looks through a finished retake. */
  readonly review = input(false);
  readonly lesson = input.required<AddonModLessonLesson>();
  readonly courseId = input.required<number>();

  /**
   * Carries the pageId of the clicked button unchanged. The first button is drawn solid as the
   * main way on, so the order of the buttons matters.
   */
  readonly pageChosen = output<number>();
  /**
   * Comes from the button that is offered during a review, next to those in the data.
   */
  readonly finished = output<void>();
}
