/*
 * Checks profile fields through the component and the delegate: what a field shows, how edited
 * fields fill a form and what is sent from it, and which fields stop a sign-up. The helper show
 * renders one field, in edit mode exactly when it is given a form.
 */
import { TestBed } from '@angular/core/testing';
import { FormControl, FormGroup } from '@angular/forms';
import { setUpClient } from '@testing/client';
import { CoreUserProfileField, CoreUserProfileFieldComponent, CoreUserProfileFields } from './index';

describe("Fields that a site adds to its users' profiles", () => {
  setUpClient();

  function show(field: CoreUserProfileField, form?: FormGroup): HTMLElement {
    const fixture = TestBed.createComponent(CoreUserProfileFieldComponent);
    fixture.componentRef.setInput('field', field);
    fixture.componentRef.setInput('edit', !!form);
    fixture.componentRef.setInput('form', form);
    // This first run triggers ngOnInit, which fills and registers the control, so the inputs have
    // to be set before it.
    fixture.detectChanges();
    return fixture.nativeElement;
  }

  // 400 days after the start of 1970 is early February 1971, far enough from new year that the
  // time zone cannot change the year. The last two cases stay blank for want of a handler and of a
  // name.
  it.each([
    [{ type: 'checkbox', name: 'Swims', value: '0' }, 'No'],
    [{ type: 'checkbox', name: 'Swims', value: 1 }, 'Yes'],
    [{ type: 'checkbox', name: 'Swims', value: '' }, 'No'],
    [{ type: 'datetime', name: 'Born', value: 86400 * 400 }, '1971'],
    [{ type: 'datetime', name: 'Born', value: '0' }, ''],
    [{ type: 'datetime', name: 'Born', value: '' }, ''],
    [{ type: 'unknown', name: 'Odd', value: 'x' }, ''],
    [{ type: 'checkbox', shortname: 'swims', value: '1' }, ''],
  ])('shows %j', (field, text) => {
    const shown = show(field).textContent.trim();
    // Every text contains '', so where nothing is expected the test asks for an empty page
    // instead.
    expect(text ? shown : !shown).toEqual(text ? expect.stringContaining(text) : true);
  });

  it('ask for a value, and send it as the site wants it', () => {
    const form = new FormGroup<Record<string, FormControl>>({});
    const fields = [
      { datatype: 'checkbox', shortname: 'swims', name: 'Swims', required: 1 },
      { datatype: 'datetime', shortname: 'born', name: 'Born' },
      { datatype: 'menu', shortname: 'house', name: 'House', options: ['Heron', 'Tern'], required: '1' },
      { datatype: 'unknown', shortname: 'odd', name: 'Odd' },
    ];
    fields.forEach((field) => show(field, form));
    // The checkbox starts unticked and the menu empty, and both are required.
    expect(form.valid).toBe(false);

    // setValue throws on a missing or unknown name, so this also proves that the unknown kind
    // added no control.
    form.setValue({ profile_field_swims: true, profile_field_born: '2010-05-06', profile_field_house: 'Tern' });
    expect(form.valid).toBe(true);
    expect(CoreUserProfileFields.instance.getDataForFields(fields, form.getRawValue())).toEqual([
      { type: 'checkbox', name: 'profile_field_swims', value: '1' },
      { type: 'datetime', name: 'profile_field_born', value: String(new Date(2010, 4, 6).getTime() / 1000) },
      { type: 'menu', name: 'profile_field_house', value: 'Tern' },
    ]);
  });

  it('stop a sign-up only when a required one cannot be shown', () => {
    const has = (field: CoreUserProfileField) => CoreUserProfileFields.instance.hasRequiredUnsupportedField([field]);
    expect([
      has({ datatype: 'odd', required: true }),
      has({ datatype: 'odd', required: 0 }),
      has({ datatype: 'text', required: true }),
    ]).toEqual([true, false, false]);
  });
});
