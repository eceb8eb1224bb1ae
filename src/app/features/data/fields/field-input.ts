/*
 * Frames the projected controls of a data field: in edit mode it puts a required mark before them
 * and the errors after them. All that it shows comes from the field component given as `of`, whose
 * mode, field and error are read as signals. The error class on the host follows that error in
 * every mode, while the required class, which makes room for the mark, also needs edit mode.
 */
import { Component, computed, input } from '@angular/core';
import { AbstractControl } from '@angular/forms';
import { CoreInputErrorsComponent } from '@/components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@/components/mark-required/mark-required';
import type { AddonModDataFieldComponent } from './field-component';

/** Around the controls of a field: whether it is required, and what is wrong with it. */
@Component({
  selector: 'addon-mod-data-field-input',
  imports: [CoreInputErrorsComponent, CoreMarkRequiredComponent],
  template: `
    @if (isEditing()) {
      <span [core-mark-required]="of().field().required"></span>
    }
    <ng-content />
    @if (isEditing()) {
      <core-input-errors [control]="control()" [errorText]="of().error()" />
    }
  `,
  styles: `
    :host {
      --core-edge: 0px;

      display: block;
      position: relative;
    }

    :host(.required) {
      padding-inline-end: 0.875rem;
    }

    span {
      position: absolute;
      inset-block-start: 0;
      inset-inline-end: 0;
    }
  `,
  host: {
    '[class.addon-data-error]': '!!of().error()',
    '[class.required]': 'isEditing() && of().field().required',
  },
})
export class AddonModDataFieldInputComponent {
  readonly of = input.required<AddonModDataFieldComponent>();
  /** Whose own errors are shown too. */
  readonly control = input<AbstractControl>();

  /**
   * Outside edit mode the mark and the errors are left out and the projected content stands alone.
   */
  protected readonly isEditing = computed(() => this.of().mode() === 'edit');
}
