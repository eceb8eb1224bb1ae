/*
 * Draws a yes/no field: the translated word for yes or no when shown, a checkbox when edited. The
 * base class picks the mode, fills the control and hands it to the form, while this class supplies
 * the boolean control, its first value and its own required rule. Shown values and defaults both
 * go through isTicked, so they are read alike.
 */
import { Component } from '@angular/core';
import { FormControl, ReactiveFormsModule, Validators } from '@angular/forms';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonItem } from '@ionic/angular/ion-item';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreInputErrorsComponent } from '@/components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@/components/mark-required/mark-required';
import type { CoreUserProfileField } from '../services/profile-field';
import { ProfileFieldBase } from './profile-field-base';
import { ProfileFieldValueComponent } from './profile-field-value';

/** A profile field that is ticked or not. */
@Component({
  selector: 'addon-user-profile-field-checkbox',
  imports: [
    CoreInputErrorsComponent,
    CoreMarkRequiredComponent,
    IonCheckbox,
    IonItem,
    ProfileFieldValueComponent,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  styleUrl: './profile-field.css',
  template: `
    @if (mode() === 'show') {
      <addon-user-profile-field-value
        [of]="this"
        [text]="(isTicked(field()?.value) ? 'core.yes' : 'core.no') | translate"
      />
    } @else if (mode() === 'edit') {
      <ion-item class="ion-text-wrap">
        <ion-checkbox [formControl]="control" justify="space-between">
          <span [core-mark-required]="required()">{{ field()?.name }}</span>
        </ion-checkbox>
      </ion-item>
      <core-input-errors [control]="control" />
    }
  `,
})
export class AddonUserProfileFieldCheckboxComponent extends ProfileFieldBase<boolean> {
  protected readonly control = new FormControl(false, { nonNullable: true });

  protected initialValue(field: CoreUserProfileField): boolean {
    return !!field.defaultdata && this.isTicked(field.defaultdata);
  }

  /**
   * The text '0' is truthy in JavaScript, hence the comparison as a string: '0', 0, '' and
   * undefined give false, 1 and '1' give true.
   */
  protected isTicked(value: string | number | undefined): boolean {
    return !!value && String(value) !== '0';
  }

  /**
   * Validators.required accepts false, as it rejects only null, undefined and empty values;
   * requiredTrue keeps an unticked box invalid.
   */
  protected override requiredRule(): typeof Validators.requiredTrue {
    return Validators.requiredTrue;
  }
}
