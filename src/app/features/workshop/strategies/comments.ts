import { Component } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { AddonModWorkshopCommentComponent } from './comment';
import { AddonModWorkshopDimensionComponent } from './dimension';
import { AddonModWorkshopStrategyForm } from './form';

/** Each aspect gets a comment, and no grade. */
@Component({
  selector: 'addon-mod-workshop-assessment-strategy-comments',
  imports: [AddonModWorkshopCommentComponent, AddonModWorkshopDimensionComponent, TranslatePipe],
  template: `
    @for (dimension of dimensions(); track dimension.dimensionid; let n = $index) {
      <addon-mod-workshop-dimension [dimension]="dimension" [moduleId]="moduleId()" [courseId]="courseId()">
        <addon-mod-workshop-comment
          [answer]="selectedValues()[n]"
          [name]="'peercomment_' + n"
          [label]="'addon.mod_workshop_assessment_comments.dimensioncommentfor' | translate: { $a: dimension.dimtitle }"
          [edit]="edit()"
          [required]="true"
          [error]="fieldErrors()['peercomment_' + n]"
          [moduleId]="moduleId()"
          [courseId]="courseId()"
        />
      </addon-mod-workshop-dimension>
    }
  `,
})
export class AddonModWorkshopAssessmentStrategyCommentsComponent extends AddonModWorkshopStrategyForm {}
