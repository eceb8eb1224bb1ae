/*
 * Wraps a password input and keeps what is typed in a signal, which a parent reads through a
 * template reference. The enter key is passed on as an event; the parent decides what submitting
 * means.
 */
import { Component, output, signal } from '@angular/core';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreShowPasswordComponent } from '@/components/show-password/show-password';
import { CoreAutoFocusDirective } from '@/directives/auto-focus';

/** Where the password of a lesson is typed. */
@Component({
  selector: 'addon-mod-lesson-password-field',
  imports: [CoreAutoFocusDirective, CoreShowPasswordComponent, IonInput, IonItem, TranslatePipe],
  template: `
    <ion-item>
      <core-show-password name="password">
        <ion-input
          core-auto-focus
          name="password"
          type="password"
          autocomplete="off"
          enterkeyhint="go"
          labelPlacement="stacked"
          [label]="'addon.mod_lesson.enterpassword' | translate"
          [placeholder]="'core.login.password' | translate"
          [clearOnEdit]="false"
          (ionInput)="password.set($event.detail.value ?? '')"
          (keydown.enter)="entered.emit($event)"
        />
      </core-show-password>
    </ion-item>
  `,
})
export class AddonModLessonPasswordFieldComponent {
  /**
   * Updated on each input event, so it is current when enter is pressed. A null or missing value
   * is stored as an empty string.
   */
  readonly password = signal('');
  /** The enter key, which sends no form from inside the field. */
  readonly entered = output<Event>();
}
