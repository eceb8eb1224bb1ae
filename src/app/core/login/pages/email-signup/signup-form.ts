import { AbstractControl, FormControl, FormGroup, ValidationErrors, Validators } from '@angular/forms';
import type { CoreUserProfileField } from '@/core/profile-fields';

/** What a site tells about the accounts that people make themselves. */
export interface CoreLoginSignupSettingsRecord {
  /** Names that the site requires, such as "firstname". */
  namefields: string[];
  passwordpolicy?: string;
  sitepolicy?: string;
  recaptchapublickey?: string;
  defaultcity?: string;
  country?: string;
  profilefields?: CoreUserProfileField[];
}

const requiredText = (): FormControl<string> =>
  new FormControl('', { nonNullable: true, validators: Validators.required });

/** Whether the address was typed the same way twice. As texts: a pattern would stumble over the "+" of some addresses. */
function matchesEmail(control: AbstractControl<string>): ValidationErrors | null {
  const email: unknown = control.parent?.get('email')?.value;
  return email && control.value && control.value !== email ? { pattern: true } : null;
}

/** The fields that every site asks for. `completeSignupForm` adds the rest. */
export function makeSignupForm(): FormGroup<Record<string, FormControl>> {
  const email = (...rules: (typeof matchesEmail)[]): FormControl<string> =>
    new FormControl('', { nonNullable: true, validators: [Validators.required, Validators.email, ...rules] });

  const form = new FormGroup<Record<string, FormControl>>({
    username: requiredText(),
    password: requiredText(),
    email: email(),
    email2: email(matchesEmail),
  });
  form.controls['email'].valueChanges.subscribe(() => form.controls['email2'].updateValueAndValidity());
  return form;
}

/** Adds what the site wants to know. What is there already stays, with what the user typed. */
export function completeSignupForm(
  form: FormGroup<Record<string, FormControl>>,
  settings: CoreLoginSignupSettingsRecord,
): void {
  const add = (name: string, makeControl: () => FormControl): void => {
    if (!form.contains(name)) {
      form.addControl(name, makeControl());
    }
  };
  add('city', () => new FormControl(settings.defaultcity ?? '', { nonNullable: true }));
  add('country', () => new FormControl(settings.country ?? '', { nonNullable: true }));
  for (const name of settings.namefields ?? []) {
    add(name, requiredText);
  }
  if (settings.sitepolicy) {
    add('policyagreed', () => new FormControl(false, { nonNullable: true, validators: Validators.requiredTrue }));
  }
}
