/*
 * Offers texts as radio buttons and writes the value of the picked one into a field of the answer,
 * which part names. The same component thus serves grades and rubric levels. Without edit the
 * buttons are disabled but still show what was chosen.
 */
import { Component, input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonItem } from '@ionic/angular/ion-item';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { CoreFormatTextDirective } from '@/directives/format-text';
import type { AddonModWorkshopAnswer } from '../services/workshop-records';

/**
 * Built by each strategy from its own kind of question, so that the radio group needs to know
 * neither levels nor assertions.
 */
export interface AddonModWorkshopOption {
  /**
   * Stored in the answer when picked, and also the key by which the buttons are tracked, so it
   * must be unique within one question.
   */
  value: number;
  /** HTML */
  text: string;
}

/** One of several texts is the answer. */
@Component({
  selector: 'addon-mod-workshop-options',
  imports: [CoreFormatTextDirective, FormsModule, IonItem, IonRadio, IonRadioGroup],
  template: `
    <ion-radio-group
      [name]="part() + '_' + index()"
      [attr.aria-label]="label()"
      [ngModel]="answer()[part()]"
      (ngModelChange)="answer()[part()] = $event"
    >
      @for (option of options(); track option.value) {
        <ion-item lines="none">
          <ion-radio labelPlacement="end" justify="start" [value]="option.value" [disabled]="!edit()">
            <core-format-text
              class="ion-text-wrap"
              contextLevel="module"
              [text]="option.text"
              [filter]="filter()"
              [contextInstanceId]="moduleId()"
              [courseId]="courseId()"
            />
          </ion-radio>
        </ion-item>
      }
    </ion-radio-group>
  `,
})
export class AddonModWorkshopOptionsComponent {
  /**
   * Changed in place, like the record a comment writes to.
   */
  readonly answer = input.required<AddonModWorkshopAnswer>();
  /** Where the answer has it. */
  readonly part = input.required<'grade' | 'chosenlevelid'>();
  /**
   * Place of the question in the form. With part it makes the name of the group, such as
   * "chosenlevelid_0" for the first question.
   */
  readonly index = input.required<number>();
  readonly label = input.required<string>();
  readonly options = input.required<readonly AddonModWorkshopOption[]>();
  readonly filter = input<boolean>();
  readonly edit = input(false);
  readonly moduleId = input.required<number>();
  readonly courseId = input.required<number>();
}
