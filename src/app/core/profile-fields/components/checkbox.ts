import { Component } from '@angular/core';
import { FormControl, ReactiveFormsModule, Validators } from '@angular/forms';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreInputErrorsComponent } from '@/components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@/components/mark-required/mark-required';
import type { CoreUserProfileField } from '../services/profile-field';
import { ProfileFieldBase } from './profile-field-base';

/** A profile field that is ticked or not. */
@Component({
  selector: 'addon-user-profile-field-checkbox',
  imports: [
    CoreInputErrorsComponent,
    CoreMarkRequiredComponent,
    IonCheckbox,
    IonItem,
    IonLabel,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  styleUrl: './profile-field.css',
  template: `
    @if (mode() === 'show') {
      <ion-item class="ion-text-wrap">
        <ion-label>
          <h2>{{ field()?.name }}</h2>
          <p>{{ (isTicked(field()?.value) ? 'core.yes' : 'core.no') | translate }}</p>
        </ion-label>
      </ion-item>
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

  protected isTicked(value: string | number | undefined): boolean {
    return !!value && String(value) !== '0';
  }

  protected override requiredRule(): typeof Validators.requiredTrue {
    return Validators.requiredTrue;
  }
}
