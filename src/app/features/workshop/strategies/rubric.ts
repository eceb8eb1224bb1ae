/*
 * Draws a card for each criterion and offers its levels as radio buttons. The picked levelid goes
 * into chosenlevelid of the answer at the same place. Mark and message belong to the card here, as
 * nothing inside it has a visible label; both are held back unless the form is edited.
 */
import { Component } from '@angular/core';
import type { AddonModWorkshopDimension } from '../services/workshop-records';
import { AddonModWorkshopDimensionComponent } from './dimension';
import { AddonModWorkshopStrategyForm } from './form';
import { AddonModWorkshopOption, AddonModWorkshopOptionsComponent } from './options';

/** For each criterion one of its levels. */
@Component({
  selector: 'addon-mod-workshop-assessment-strategy-rubric',
  imports: [AddonModWorkshopDimensionComponent, AddonModWorkshopOptionsComponent],
  template: `
    @for (dimension of dimensions(); track dimension.dimensionid; let n = $index) {
      <addon-mod-workshop-dimension
        [dimension]="dimension"
        [required]="edit()"
        [error]="edit() ? fieldErrors()['chosenlevelid_' + n] : undefined"
        [moduleId]="moduleId()"
        [courseId]="courseId()"
      >
        <addon-mod-workshop-options
          part="chosenlevelid"
          [answer]="selectedValues()[n]"
          [index]="n"
          [label]="dimension.dimtitle"
          [options]="optionsOf(dimension)"
          [edit]="edit()"
          [moduleId]="moduleId()"
          [courseId]="courseId()"
        />
      </addon-mod-workshop-dimension>
    }
  `,
})
export class AddonModWorkshopAssessmentStrategyRubricComponent extends AddonModWorkshopStrategyForm {
  /**
   * The fields taken here are the levels of one question, not the questions of the form, which go
   * by the same name one step further up. Without levels the group stays empty.
   */
  protected optionsOf({ fields = [] }: AddonModWorkshopDimension): AddonModWorkshopOption[] {
    return fields.map(({ levelid, definition }) => ({ value: levelid, text: definition }));
  }
}
