/*
 * Draws a card for each assertion, with a heading, two radio buttons and a comment. The options
 * component writes the choice into the grade of the answer at the same place as the question, and
 * the comment goes into the same record. The heading carries the mark and the message under
 * "grade_" plus n, since the radio group has no visible label and gets the question just as its
 * accessible name.
 */
import { Component } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreInputErrorsComponent } from '@/components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@/components/mark-required/mark-required';
import type { AddonModWorkshopDimension } from '../services/workshop-records';
import { AddonModWorkshopCommentComponent } from './comment';
import { AddonModWorkshopDimensionComponent } from './dimension';
import { AddonModWorkshopStrategyForm } from './form';
import { AddonModWorkshopOption, AddonModWorkshopOptionsComponent } from './options';

/** Each assertion is true or not, with a comment. */
@Component({
  selector: 'addon-mod-workshop-assessment-strategy-numerrors',
  imports: [
    AddonModWorkshopCommentComponent,
    AddonModWorkshopDimensionComponent,
    AddonModWorkshopOptionsComponent,
    CoreInputErrorsComponent,
    CoreMarkRequiredComponent,
    IonItem,
    IonLabel,
    TranslatePipe,
  ],
  template: `
    @for (dimension of dimensions(); track dimension.dimensionid; let n = $index) {
      @let answer = selectedValues()[n];
      @let question = 'addon.mod_workshop.yourassessmentfor' | translate: { $a: dimension.dimtitle };
      <addon-mod-workshop-dimension [dimension]="dimension" [moduleId]="moduleId()" [courseId]="courseId()">
        <ion-item lines="none">
          <ion-label class="ion-text-wrap">
            <h3>
              <span [core-mark-required]="edit()">{{ question }}</span>
            </h3>
            @if (edit() && fieldErrors()['grade_' + n]; as error) {
              <core-input-errors [errorText]="error" />
            }
          </ion-label>
        </ion-item>
        <addon-mod-workshop-options
          part="grade"
          [answer]="answer"
          [index]="n"
          [label]="question"
          [options]="optionsOf(dimension)"
          [filter]="false"
          [edit]="edit()"
          [moduleId]="moduleId()"
          [courseId]="courseId()"
        />
        <addon-mod-workshop-comment
          [answer]="answer"
          [name]="'peercomment_' + n"
          [label]="
            'addon.mod_workshop_assessment_numerrors.dimensioncommentfor' | translate: { $a: dimension.dimtitle }
          "
          [edit]="edit()"
          [moduleId]="moduleId()"
          [courseId]="courseId()"
        />
      </addon-mod-workshop-dimension>
    }
  `,
})
export class AddonModWorkshopAssessmentStrategyNumerrorsComponent extends AddonModWorkshopStrategyForm {
  /**
   * Makes the two radio buttons from the two texts of the question. A missing text becomes an
   * empty one, so both choices stay there and can still be told apart by their values. The
   * template calls this again on each check and gets a new list, but the radio buttons are kept
   * because they are tracked by value.
   */
  protected optionsOf({ grade0 = '', grade1 = '' }: AddonModWorkshopDimension): AddonModWorkshopOption[] {
    // The values are what is stored as the grade: picking the text of grade0 stores -1, not 0, and
    // that of grade1 stores 1.
    return [
      { value: -1, text: grade0 },
      { value: 1, text: grade1 },
    ];
  }
}
