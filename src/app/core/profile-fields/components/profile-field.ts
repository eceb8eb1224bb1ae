import { NgComponentOutlet } from '@angular/common';
import { Component, computed, inject, input } from '@angular/core';
import { FormGroup } from '@angular/forms';
import { CoreUserProfileFieldDelegate } from '../services/delegate';
import type { CoreUserProfileField } from '../services/profile-field';

/** Shows or asks for a field that a site adds to profiles, whatever its kind. */
@Component({
  selector: 'core-user-profile-field',
  imports: [NgComponentOutlet],
  template: `<ng-container [ngComponentOutlet]="component()" [ngComponentOutletInputs]="inputs()" />`,
})
export class CoreUserProfileFieldComponent {
  readonly field = input.required<CoreUserProfileField>();
  readonly edit = input<unknown>(false);
  /** Gets the control of the field when it is edited. */
  readonly form = input<FormGroup>();
  readonly contextLevel = input<string>();
  readonly contextInstanceId = input<number>();
  readonly courseId = input<number>();

  private readonly delegate = inject(CoreUserProfileFieldDelegate);

  protected readonly component = computed(() => this.delegate.getFieldComponent(this.field()) ?? null);
  protected readonly inputs = computed(() => ({
    field: this.field(),
    edit: this.edit(),
    form: this.form(),
    contextLevel: this.contextLevel(),
    contextInstanceId: this.contextInstanceId(),
    courseId: this.courseId(),
  }));
}
