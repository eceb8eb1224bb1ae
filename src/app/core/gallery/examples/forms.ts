/*
 * Builds one reactive form whose upper card holds ordinary fields and whose lower card shows
 * errors from the start. Template and controls are tied by name: each `formControlName` must be a
 * key of `form`, or Angular reports an error when it draws the field. Two controls get values that
 * break their validators, and the constructor then marks them as edited. The last
 * core-input-errors has no control and gets its text directly.
 */
import { Component } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { IonCard } from '@ionic/angular/ion-card';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { CoreInputErrorsComponent } from '@/components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@/components/mark-required/mark-required';
import { CoreShowPasswordComponent } from '@/components/show-password/show-password';
import { GalleryState } from '../state';

@Component({
  selector: 'app-gallery-forms',
  imports: [
    CoreInputErrorsComponent,
    CoreMarkRequiredComponent,
    CoreShowPasswordComponent,
    GalleryState,
    IonCard,
    IonInput,
    IonItem,
    IonLabel,
    IonToggle,
    ReactiveFormsModule,
  ],
  template: `
    <form [formGroup]="form">
      <ion-card>
        <ion-item>
          <ion-input formControlName="name" label="Name" labelPlacement="stacked" placeholder="Your name" />
        </ion-item>
        <ion-item>
          <core-show-password name="password">
            <ion-input formControlName="password" label="Password" labelPlacement="stacked" type="password" />
          </core-show-password>
        </ion-item>
        <ion-item><ion-toggle formControlName="offline">Work offline</ion-toggle></ion-item>
      </ion-card>
      <app-gallery-state name="Errors">
        <ion-card style="margin: 0">
          <ion-item>
            <div style="width: 100%">
              <ion-label><span core-mark-required="true">E-mail address</span></ion-label>
              <ion-input formControlName="email" type="email" aria-label="E-mail address" />
              <core-input-errors [control]="form.controls.email" />
            </div>
          </ion-item>
          <ion-item>
            <div style="width: 100%">
              <ion-input formControlName="age" type="number" label="Age" labelPlacement="stacked" />
              <core-input-errors [control]="form.controls.age" />
            </div>
          </ion-item>
          <ion-item><core-input-errors errorText="The site doesn't accept this answer." /></ion-item>
        </ion-card>
      </app-gallery-state>
    </form>
  `,
})
export class FormsExample {
  /**
   * `mia.example` passes `required` but has no @, so only the `email` validator fails; emptied, it
   * is the other way round, as `Validators.email` accepts an empty value. For the age, 130 is over
   * 120 and gives a `max` error, while 120 itself would pass.
   */
  protected readonly form = new FormGroup({
    name: new FormControl(''),
    password: new FormControl('open sesame'),
    offline: new FormControl(true),
    email: new FormControl('mia.example', [Validators.required, Validators.email]),
    age: new FormControl(130, Validators.max(120)),
  });

  constructor() {
    // A control is validated as soon as it is made, but its first value leaves it pristine.
    // Marking it dirty puts it in the state it would have after typing.
    this.form.controls.email.markAsDirty();
    this.form.controls.age.markAsDirty();
  }
}
