/*
 * Holds the inputs, the mode and the form wiring that the field components share. Subclasses
 * supply the control, its first value and a template that follows the mode. The wiring happens
 * once, in ngOnInit, so a field or form that changes later is not wired again.
 */
import { Directive, OnInit, computed, input } from '@angular/core';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { CoreUtils } from '@/singletons/companions';
import { CoreUserProfileField, modelNameOf } from '../services/profile-field';

/** What the components of all kinds have in common. */
@Directive()
export abstract class ProfileFieldBase<Value> implements OnInit {
  readonly field = input<CoreUserProfileField>();
  /** Whether the value is asked for; otherwise it is shown. */
  readonly edit = input<unknown>(false);
  /** Gets the control of the field. */
  readonly form = input<FormGroup>();
  readonly contextLevel = input<string>();
  readonly contextInstanceId = input<number>();
  readonly courseId = input<number>();

  protected readonly mode = computed(() => {
    const field = this.field();
    const isEdited = CoreUtils.instance.isTrueOrOne(this.edit());
    // Editing needs a shortname, from which the control's default name is built; showing needs a
    // name. Without it the mode is undefined and the templates draw nothing.
    return (isEdited ? field?.shortname && 'edit' : field?.name && 'show') || undefined;
  });
  protected readonly required = computed(() => CoreUtils.instance.isTrueOrOne(this.field()?.required));
  protected readonly modelName = computed(() => modelNameOf(this.field() ?? {}));

  protected abstract readonly control: FormControl<Value>;

  ngOnInit(): void {
    const field = this.field();
    if (!field || this.mode() !== 'edit') {
      return;
    }
    this.control.setValue(this.initialValue(field));
    if (this.required()) {
      this.control.addValidators(this.requiredRule());
      // Adding a validator does not run it; without this an empty required control would still
      // count as valid.
      this.control.updateValueAndValidity();
    }
    this.form()?.setControl(this.modelName(), this.control);
  }

  protected abstract initialValue(field: CoreUserProfileField): Value;

  protected requiredRule(): typeof Validators.required {
    return Validators.required;
  }
}
