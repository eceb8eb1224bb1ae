/*
 * Renders the component around real form controls and compares the lines a user could see.
 * `errorsOf` sets the inputs and returns a reader, which a test can call again after it has
 * changed the control.
 */
import { TestBed } from '@angular/core/testing';
import { FormControl, Validators } from '@angular/forms';
import { setUpClient } from '@testing/client';
import { CoreInputErrorsComponent } from './input-errors';

describe('the errors of an input', () => {
  setUpClient();

  async function errorsOf(control: FormControl | null, inputs: Record<string, unknown> = {}): Promise<() => string[]> {
    const fixture = TestBed.createComponent(CoreInputErrorsComponent);
    fixture.componentRef.setInput('control', control);
    Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
    // Computed styles need an element that is in the document.
    document.body.append(fixture.nativeElement);
    onTestFinished(() => fixture.destroy());
    await fixture.whenStable();
    return () => {
      fixture.detectChanges();
      const lines = Array.from(fixture.nativeElement.querySelectorAll('.core-input-error') as NodeListOf<HTMLElement>);
      // Lines hidden by the stylesheet don't count, so the tests judge what is visible and not
      // what is rendered.
      return lines.filter((line) => getComputedStyle(line).display !== 'none').map((line) => line.textContent ?? '');
    };
  }

  it('appear when the user has changed the input, and go when it is right', async () => {
    const control = new FormControl('', [Validators.required, Validators.email]);
    const shown = await errorsOf(control);
    expect(shown()).toEqual([]);
    // An empty required control is invalid from the start, but `invalid` also wants it dirty.
    // `setValue` alone would not make it so.
    control.markAsDirty();
    expect(shown()).toEqual(['Required']);
    control.setValue('mia');
    expect(shown()).toEqual(['Enter an email address, such as name@example.org']);
    control.setValue('mia@example.org');
    expect(shown()).toEqual([]);
  });

  it('come one at a time, those of the screen first', async () => {
    const control = new FormControl('x', [Validators.email, Validators.minLength(3), Validators.max(0)]);
    control.markAsDirty();
    const errorMessages = { minlength: 'Too short' };
    // `x` breaks both the email and the length rule. `minlength` wins because its key was in the
    // object before the defaults were added.
    expect((await errorsOf(control, { errorMessages, errorText: 'From the site' }))()).toEqual(['Too short']);
    // The component fills the object it was given: one message of the screen plus nine defaults.
    expect(Object.keys(errorMessages).length).toBe(10);
  });

  it('name the limit', async () => {
    const control = new FormControl(11, Validators.max(10));
    control.markAsDirty();
    expect((await errorsOf(control))()).toEqual(['The highest possible value is 10']);
  });

  it('may come from elsewhere', async () => {
    // The control is valid and untouched here, so the text doesn't depend on its state.
    expect((await errorsOf(new FormControl('x'), { errorText: 'From the site' }))()).toEqual(['From the site']);
  });
});
