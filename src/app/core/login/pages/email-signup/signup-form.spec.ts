/*
 * Checks two rules of the sign-up form: the repeated address is judged anew whichever copy
 * changes, and a second completeSignupForm only adds controls that are missing.
 */
import { completeSignupForm, makeSignupForm } from './signup-form';

const settings = { namefields: ['firstname', 'lastname'], sitepolicy: 'https://s/policy', defaultcity: 'Bristol' };

describe('The sign-up form', () => {
  it('wants the address typed the same way twice, whichever of the two changes', () => {
    const { email, email2 } = makeSignupForm().controls;
    email.setValue('a.b+c@school.example');
    email2.setValue('a.b+c@school.example');
    expect(email2.errors).toBeNull();
    email2.setValue('A.b+c@school.example');
    expect(email2.hasError('pattern')).toBe(true);
    // Only email is set here. The error on email2 goes because makeSignupForm validates email2
    // again on each change of email.
    email.setValue('A.b+c@school.example');
    expect(email2.errors).toBeNull();
    email2.setValue('aXb+c@school.example');
    expect(email2.hasError('pattern')).toBe(true);
  });

  it('keeps what was typed when the settings of the site come again', () => {
    const form = makeSignupForm();
    completeSignupForm(form, settings);
    form.patchValue({ firstname: 'Ann', city: 'Graz', policyagreed: true });
    // "Oslo" is not taken over, as city exists already; alternatename is the one control added.
    completeSignupForm(form, { ...settings, defaultcity: 'Oslo', namefields: ['firstname', 'alternatename'] });
    expect(form.getRawValue()).toMatchObject({ firstname: 'Ann', city: 'Graz', policyagreed: true, alternatename: '' });
    form.controls['policyagreed'].setValue(false);
    expect(form.controls['policyagreed'].valid).toBe(false);
  });
});
