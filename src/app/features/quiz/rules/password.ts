/*
 * Shows a password field and places its control in a form handed in from outside. What is typed
 * lands in that form under `quizpassword`, the key that the password rule in rules.ts looks for
 * when it decides whether to ask.
 */
import { Component, OnInit, input } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonInput } from '@ionic/angular/ion-input';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreShowPasswordComponent } from '@/components/show-password/show-password';
import type { AddonModQuizQuiz } from '../services/quiz-records';

/** Asks for the password of a quiz. */
@Component({
  selector: 'addon-mod-quiz-access-password',
  imports: [CoreShowPasswordComponent, IonInput, ReactiveFormsModule, TranslatePipe],
  template: `
    <h2 class="core-big">{{ 'addon.mod_quiz.quizpassword' | translate }}</h2>
    <p>{{ 'addon.mod_quiz.requirepasswordmessage' | translate }}</p>
    <core-show-password name="quizpassword">
      <ion-input
        id="addon-mod_quiz-accessrule-password-input"
        name="quizpassword"
        type="password"
        fill="outline"
        autocomplete="off"
        [attr.aria-label]="'addon.mod_quiz.quizpassword' | translate"
        [placeholder]="'addon.mod_quiz.quizpassword' | translate"
        [clearOnEdit]="false"
        [formControl]="control"
      />
    </core-show-password>
  `,
})
export class AddonModQuizAccessPasswordComponent implements OnInit {
  readonly quiz = input.required<AddonModQuizQuiz>();
  readonly form = input.required<FormGroup>();

  /**
   * Non-nullable, so a reset brings back the empty string and not null.
   */
  protected readonly control = new FormControl('', { nonNullable: true });

  /**
   * Required inputs can't be read in the constructor yet. If the form already has a
   * `quizpassword`, `addControl` keeps the old one and this field stays unconnected.
   */
  ngOnInit(): void {
    this.form().addControl('quizpassword', this.control);
  }
}
