/*
 * Lets the user pick one of the options that the field lists, or shows the chosen one as text. The
 * select writes the picked option into the control, which the base class has put in the form. An
 * option is its own label and value, so the form holds its text, for instance 'Tern', and that
 * goes to the site unchanged.
 */
import { Component } from '@angular/core';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { IonItem } from '@ionic/angular/ion-item';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreInputErrorsComponent } from '@/components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@/components/mark-required/mark-required';
import type { CoreUserProfileField } from '../services/profile-field';
import { ProfileFieldBase } from './profile-field-base';
import { ProfileFieldValueComponent } from './profile-field-value';

/** A profile field with one choice of a list. */
@Component({
  selector: 'addon-user-profile-field-menu',
  imports: [
    CoreInputErrorsComponent,
    CoreMarkRequiredComponent,
    IonItem,
    IonSelect,
    IonSelectOption,
    ProfileFieldValueComponent,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  styleUrl: './profile-field.css',
  template: `
    @if (mode() === 'show') {
      <addon-user-profile-field-value [of]="this" [text]="field()?.value?.toString()" />
    } @else if (mode() === 'edit') {
      <ion-item>
        <ion-select
          [formControl]="control"
          interface="action-sheet"
          labelPlacement="stacked"
          [placeholder]="'core.choosedots' | translate"
          [cancelText]="'core.cancel' | translate"
        >
          <span slot="label" [core-mark-required]="required()">{{ field()?.name }}</span>
          <ion-select-option value="">{{ 'core.choosedots' | translate }}</ion-select-option>
          @for (option of field()?.options; track option) {
            <ion-select-option [value]="option">{{ option }}</ion-select-option>
          }
        </ion-select>
      </ion-item>
      <core-input-errors [control]="control" />
    }
  `,
})
export class AddonUserProfileFieldMenuComponent extends ProfileFieldBase<string> {
  /**
   * The empty text is also the value of the first entry in the select, so an untouched control
   * without a default matches that entry. Validators.required rejects it, which keeps a required
   * menu invalid while nothing real is chosen.
   */
  protected readonly control = new FormControl('', { nonNullable: true });

  /**
   * Only undefined is replaced by ''. A default has to equal the text of an option for that option
   * to appear selected.
   */
  protected initialValue({ defaultdata = '' }: CoreUserProfileField): string {
    return defaultdata;
  }
}
