import { Component, input } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreRichTextEditorComponent } from '@/components/rich-text-editor/rich-text-editor';
import type { AddonModWorkshopEvaluationForm } from '../../services/evaluation';
import type { AddonModWorkshopGrade } from '../../services/workshop-records';

/** A grade in place of the computed one, and what the teacher says to it. */
@Component({
  selector: 'addon-mod-workshop-evaluation',
  imports: [
    CoreRichTextEditorComponent,
    IonItem,
    IonLabel,
    IonSelect,
    IonSelectOption,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  template: `
    <ion-item>
      <ion-label class="ion-text-wrap">
        <h2>{{ calculatedLabel() | translate }}</h2>
        <p>{{ calculated() ?? '-' }}</p>
      </ion-label>
    </ion-item>
    @if (canOverride()) {
      <ion-item>
        <ion-select
          labelPlacement="stacked"
          interface="action-sheet"
          [label]="overLabel() | translate"
          [cancelText]="'core.cancel' | translate"
          [formControl]="form().group.controls.grade"
        >
          @for (grade of form().evaluationGrades(); track grade.value) {
            <ion-select-option [value]="grade.value">{{ grade.label }}</ion-select-option>
          }
        </ion-select>
      </ion-item>
      <ion-item lines="none">
        <ion-label class="ion-text-wrap">
          <p>{{ textLabel() | translate }}</p>
        </ion-label>
      </ion-item>
      <ion-item lines="none">
        <core-rich-text-editor
          name="text"
          contextLevel="module"
          [control]="form().group.controls.text"
          [autoSave]="true"
          [contextInstanceId]="cmId()"
          [elementId]="editorId()"
          [draftExtraParams]="draftParams()"
        />
      </ion-item>
    }
  `,
})
export class AddonModWorkshopEvaluationComponent {
  readonly form = input.required<AddonModWorkshopEvaluationForm>();
  readonly cmId = input.required<number>();
  readonly calculated = input<AddonModWorkshopGrade>();
  readonly canOverride = input(true);
  readonly editorId = input.required<string>();
  readonly draftParams = input.required<Readonly<Record<string, unknown>>>();

  // Keys of what stands above the fields.
  readonly calculatedLabel = input.required<string>();
  readonly overLabel = input.required<string>();
  readonly textLabel = input.required<string>();
}
