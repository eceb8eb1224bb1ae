import { Component, input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { CoreInputErrorsComponent } from '@/components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@/components/mark-required/mark-required';
import { CoreFormatTextDirective } from '@/directives/format-text';
import type { AddonModWorkshopAnswer } from '../services/workshop-records';

/** What a reviewer says to one question. */
@Component({
  selector: 'addon-mod-workshop-comment',
  imports: [
    CoreFormatTextDirective,
    CoreInputErrorsComponent,
    CoreMarkRequiredComponent,
    FormsModule,
    IonItem,
    IonLabel,
    IonTextarea,
  ],
  template: `
    <ion-item lines="none">
      <ion-label class="ion-text-wrap">
        <h3>
          <span [core-mark-required]="edit() && required()">{{ label() }}</span>
        </h3>
        @if (edit()) {
          <ion-textarea
            autoGrow
            rows="2"
            fill="outline"
            [aria-label]="label()"
            [name]="name()"
            [ngModel]="answer().peercomment"
            (ngModelChange)="answer().peercomment = $event ?? ''"
          />
          @if (error()) {
            <core-input-errors [errorText]="error()" />
          }
        } @else {
          <core-format-text
            contextLevel="module"
            [text]="answer().peercomment"
            [contextInstanceId]="moduleId()"
            [courseId]="courseId()"
          />
        }
      </ion-label>
    </ion-item>
  `,
  styles: `
    ion-textarea {
      margin-block: var(--core-space-2);
    }
  `,
})
export class AddonModWorkshopCommentComponent {
  readonly answer = input.required<AddonModWorkshopAnswer>();
  readonly name = input.required<string>();
  readonly label = input.required<string>();
  readonly edit = input(false);
  readonly required = input(false);
  readonly error = input<string>();
  readonly moduleId = input.required<number>();
  readonly courseId = input.required<number>();
}
