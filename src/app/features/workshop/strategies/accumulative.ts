/*
 * Draws a card for each question, with a select for the grade and a comment field below it. The
 * question at place n is paired with the answer at place n of selectedValues, so both lists need
 * the same order and an answer must exist for each question shown. A choice is written straight
 * into that answer record, which the comment field shares. The name "grade_" plus n is also the
 * key under which the message for that select is looked up. A question without grades shows just
 * its comment.
 */
import { Component } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonItem } from '@ionic/angular/ion-item';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreInputErrorsComponent } from '@/components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@/components/mark-required/mark-required';
import type { AddonModWorkshopDimension } from '../services/workshop-records';
import { AddonModWorkshopCommentComponent } from './comment';
import { AddonModWorkshopDimensionComponent } from './dimension';
import { AddonModWorkshopStrategyForm } from './form';

/** Each aspect gets points, or words of a scale, and a comment. */
@Component({
  selector: 'addon-mod-workshop-assessment-strategy-accumulative',
  imports: [
    AddonModWorkshopCommentComponent,
    AddonModWorkshopDimensionComponent,
    CoreInputErrorsComponent,
    CoreMarkRequiredComponent,
    FormsModule,
    IonItem,
    IonSelect,
    IonSelectOption,
    TranslatePipe,
  ],
  template: `
    @for (dimension of dimensions(); track dimension.dimensionid; let n = $index) {
      @let answer = selectedValues()[n];
      @let gradeFor =
        'addon.mod_workshop_assessment_accumulative.dimensiongradefor' | translate: { $a: dimension.dimtitle };
      <addon-mod-workshop-dimension [dimension]="dimension" [moduleId]="moduleId()" [courseId]="courseId()">
        @if (dimension.grades && edit()) {
          <ion-item lines="inset">
            <ion-select
              labelPlacement="stacked"
              interface="action-sheet"
              [name]="'grade_' + n"
              [interfaceOptions]="{ header: gradeFor }"
              [placeholder]="'core.choosedots' | translate"
              [cancelText]="'core.cancel' | translate"
              [ngModel]="answer.grade"
              (ngModelChange)="answer.grade = $event"
            >
              <span slot="label" core-mark-required="true">{{ gradeFor }}</span>
              @for (grade of dimension.grades; track grade.value) {
                <ion-select-option [value]="grade.value">{{ grade.label }}</ion-select-option>
              }
            </ion-select>
          </ion-item>
          @if (fieldErrors()['grade_' + n]; as error) {
            <core-input-errors [errorText]="error" />
          }
        } @else if (dimension.grades) {
          <dl class="core-facts">
            <div>
              <dt>{{ gradeFor }}</dt>
              <dd>{{ labelOf(dimension, answer.grade) }}</dd>
            </div>
          </dl>
        }
        <addon-mod-workshop-comment
          [answer]="answer"
          [name]="'peercomment_' + n"
          [label]="
            'addon.mod_workshop_assessment_accumulative.dimensioncommentfor' | translate: { $a: dimension.dimtitle }
          "
          [edit]="edit()"
          [moduleId]="moduleId()"
          [courseId]="courseId()"
        />
      </addon-mod-workshop-dimension>
    }
  `,
  styleUrl: './answers.css',
})
export class AddonModWorkshopAssessmentStrategyAccumulativeComponent extends AddonModWorkshopStrategyForm {
  /**
   * Finds the words for a stored grade when the form is only read. With grades of value 1 "Poor"
   * and value 2 "Good", a chosen 2 gives "Good", while undefined, or a value that is no longer in
   * the list, gives an empty text.
   */
  protected labelOf({ grades }: AddonModWorkshopDimension, chosen: number | undefined): string {
    // The comparison is strict, so a grade held as text would not match its number. A grade of 0
    // still gets its label, because the search yields the record and not the value.
    return grades?.find(({ value }) => value === chosen)?.label ?? '';
  }
}
