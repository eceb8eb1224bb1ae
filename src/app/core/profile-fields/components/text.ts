/*
 * Shows a value as text, or edits it in a one-line input. The input's type and length limit come
 * from the field, with 'text' and no limit where it has none. The handler for this kind has no
 * conversion, so the delegate sends what the control holds as a string.
 */
import { Component } from '@angular/core';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { CoreInputErrorsComponent } from '@/components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@/components/mark-required/mark-required';
import type { CoreUserProfileField } from '../services/profile-field';
import { ProfileFieldBase } from './profile-field-base';
import { ProfileFieldValueComponent } from './profile-field-value';

/** A profile field with a line of text. */
@Component({
  selector: 'addon-user-profile-field-text',
  imports: [
    CoreInputErrorsComponent,
    CoreMarkRequiredComponent,
    IonInput,
    IonItem,
    ProfileFieldValueComponent,
    ReactiveFormsModule,
  ],
  styleUrl: './profile-field.css',
  template: `
    @if (mode() === 'show') {
      <addon-user-profile-field-value [of]="this" [text]="field()?.value?.toString()" />
    } @else if (mode() === 'edit') {
      <ion-item>
        <ion-input
          [formControl]="control"
          labelPlacement="stacked"
          [type]="$any(field()?.inputType ?? 'text')"
          [maxlength]="field()?.maxlength ?? null"
          [placeholder]="field()?.name"
        >
          <span slot="label" [core-mark-required]="required()">{{ field()?.name }}</span>
        </ion-input>
      </ion-item>
      <core-input-errors [control]="control" />
    }
  `,
})
export class AddonUserProfileFieldTextComponent extends ProfileFieldBase<string> {
  /**
   * Starts empty because inputs are not yet set when class fields are initialised; ngOnInit fills
   * it. With nonNullable a reset gives '' again, not null.
   */
  protected readonly control = new FormControl('', { nonNullable: true });

  /**
   * The first text is the default, not field.value.
   */
  protected initialValue({ defaultdata = '' }: CoreUserProfileField): string {
    return defaultdata;
  }
}
