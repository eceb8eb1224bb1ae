/*
 * Puts a password input around a form control that the parent owns. The value and its validation
 * therefore stay in the parent's form, and Enter is reported instead of submitting anything here.
 */
import { Component, input, output } from '@angular/core';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreShowPasswordComponent } from '@/components/show-password/show-password';

/** The password of an account that exists. */
@Component({
  selector: 'core-login-password-field',
  imports: [CoreShowPasswordComponent, IonInput, IonItem, ReactiveFormsModule, TranslatePipe],
  template: `
    <ion-item>
      <core-show-password name="password">
        <ion-input
          type="password"
          name="password"
          [formControl]="control()"
          [attr.aria-label]="'core.login.password' | translate"
          [placeholder]="'core.login.password' | translate"
          autocomplete="current-password"
          enterkeyhint="go"
          [clearOnEdit]="false"
          [required]="true"
          (keydown.enter)="entered.emit($event)"
        />
      </core-show-password>
    </ion-item>
  `,
})
export class CoreLoginPasswordFieldComponent {
  /**
   * Typing goes straight into this control, so there is no output for the value. The input turns
   * clearOnEdit off because Ionic otherwise empties a password field when the user comes back to
   * edit it.
   */
  readonly control = input.required<FormControl<string>>();
  /** Enter was pressed in the field. */
  readonly entered = output<Event>();
}
