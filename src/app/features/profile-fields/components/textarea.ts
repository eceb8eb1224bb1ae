/*
 * Shows a longer profile text or lets the user edit it, depending on the mode. When shown, the
 * value goes through the formatting directive with its context and course; when edited, one form
 * control serves both the text area and the error messages below it. In any other mode nothing is
 * drawn. The base class supplies the field and the mode, and this class adds the control and the
 * starting value.
 */
import { Component } from '@angular/core';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { CoreInputErrorsComponent } from '@/components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@/components/mark-required/mark-required';
import { CoreFormatTextDirective } from '@/directives/format-text';
import type { CoreUserProfileField } from '../services/profile-field';
import { ProfileFieldBase } from './profile-field-base';

/** A profile field with a longer text. */
@Component({
  selector: 'addon-user-profile-field-textarea',
  imports: [
    CoreFormatTextDirective,
    CoreInputErrorsComponent,
    CoreMarkRequiredComponent,
    IonItem,
    IonLabel,
    IonTextarea,
    ReactiveFormsModule,
  ],
  styleUrl: './profile-field.css',
  template: `
    @if (mode() === 'show') {
      <ion-item class="ion-text-wrap">
        <ion-label>
          <h2>{{ field()?.name }}</h2>
          <core-format-text
            [text]="field()?.value?.toString()"
            [contextLevel]="contextLevel()"
            [contextInstanceId]="contextInstanceId()"
            [courseId]="courseId()"
          />
        </ion-label>
      </ion-item>
    } @else if (mode() === 'edit') {
      <ion-item>
        <ion-textarea [formControl]="control" labelPlacement="stacked" [autoGrow]="true" [placeholder]="field()?.name">
          <span slot="label" [core-mark-required]="required()">{{ field()?.name }}</span>
        </ion-textarea>
      </ion-item>
      <core-input-errors [control]="control" />
    }
  `,
})
export class AddonUserProfileFieldTextareaComponent extends ProfileFieldBase<string> {
  /**
   * Being non-nullable, the control goes back to an empty string on reset instead of null, so its
   * value stays a string.
   */
  protected readonly control = new FormControl('', { nonNullable: true });

  /**
   * The empty string stands in only when `defaultdata` is undefined.
   */
  protected initialValue({ defaultdata = '' }: CoreUserProfileField): string {
    return defaultdata;
  }
}
