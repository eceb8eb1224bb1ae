/*
 * Frames one question as a card: the title comes first, then the description with a possible
 * message below it, and last whatever the strategy places between the tags. It knows nothing of
 * the answer, so each strategy can put its own fields inside.
 */
import { Component, input } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { CoreInputErrorsComponent } from '@/components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@/components/mark-required/mark-required';
import { CoreFormatTextDirective } from '@/directives/format-text';
import type { AddonModWorkshopDimension } from '../services/workshop-records';

/** One question; around its answer. */
@Component({
  selector: 'addon-mod-workshop-dimension',
  imports: [
    CoreFormatTextDirective,
    CoreInputErrorsComponent,
    CoreMarkRequiredComponent,
    IonCard,
    IonItem,
    IonItemDivider,
    IonLabel,
  ],
  template: `
    <ion-card>
      <ion-item-divider>
        <ion-label>
          <h2>
            <span [core-mark-required]="required()">{{ dimension().dimtitle }}</span>
          </h2>
        </ion-label>
      </ion-item-divider>
      <ion-item lines="none">
        <ion-label class="ion-text-wrap">
          <core-format-text
            contextLevel="module"
            [text]="dimension().description"
            [contextInstanceId]="moduleId()"
            [courseId]="courseId()"
          />
          @if (error()) {
            <core-input-errors [errorText]="error()" />
          }
        </ion-label>
      </ion-item>
      <ng-content />
    </ion-card>
  `,
})
export class AddonModWorkshopDimensionComponent {
  readonly dimension = input.required<AddonModWorkshopDimension>();
  readonly moduleId = input.required<number>();
  readonly courseId = input.required<number>();
  /**
   * For a strategy whose fields have no marked label of their own, such as the rubric. The others
   * leave it false and mark a label inside the card, or the mark would stand there twice.
   */
  readonly required = input(false);
  /**
   * Shown whenever it is set, as this card doesn't know whether the form is being edited. The
   * caller has to pass undefined while the form is just read.
   */
  readonly error = input<string>();
}
