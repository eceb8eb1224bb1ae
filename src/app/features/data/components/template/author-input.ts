/*
 * Offers a text input for the first or last name of an author and ties it to the form of the
 * search. It adds its own control to that form at the start, filled from the former search.
 */
import { Component, OnInit, computed, input } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonInput } from '@ionic/angular/ion-input';
import { TranslatePipe } from '@ngx-translate/core';

/** Half of the name of an author, in the advanced search. */
@Component({
  selector: 'addon-mod-data-author-input',
  imports: [IonInput, ReactiveFormsModule, TranslatePipe],
  template: `
    <ion-input
      labelPlacement="stacked"
      [formControl]="control()"
      [placeholder]="'core.user.' + part() | translate"
      [aria-label]="'core.user.' + part() | translate"
    />
  `,
})
export class AddonModDataAuthorInputComponent implements OnInit {
  readonly part = input.required<'firstname' | 'lastname'>();
  readonly form = input.required<FormGroup>();
  readonly search = input<Record<string, unknown>>();

  /**
   * Must first be read after `ngOnInit` has added the control. The form is no signal, so an
   * undefined read too early would stay.
   */
  protected readonly control = computed(() => this.form().controls[AUTHOR_CRITERIA[this.part()]] as FormControl);

  ngOnInit(): void {
    const name = AUTHOR_CRITERIA[this.part()];
    // Where the form has the control already, it is shared, and what was typed stays.
    if (!this.form().contains(name)) {
      this.form().addControl(name, new FormControl(this.search()?.[name] ?? ''));
    }
  }
}

/** The names of the controls, which are those of the site's conditions. */
export const AUTHOR_CRITERIA = { firstname: 'fn', lastname: 'ln' } as const;
