/*
 * Ties each kind of profile field to the component that draws it and, where plain text won't do,
 * to a conversion of the control's value. The delegate registers the list in its constructor,
 * looks an entry up by fieldType and applies the conversion when it collects a form's data.
 */
import { Type } from '@angular/core';
import { AddonUserProfileFieldCheckboxComponent } from '../components/checkbox';
import { AddonUserProfileFieldDatetimeComponent } from '../components/datetime';
import { AddonUserProfileFieldMenuComponent } from '../components/menu';
import { AddonUserProfileFieldTextComponent } from '../components/text';
import { AddonUserProfileFieldTextareaComponent } from '../components/textarea';
import type { CoreUserProfileFieldHandler } from '../services/delegate';

/**
 * Without toSiteValue the delegate falls back to String(value), with '' for null or undefined.
 */
function handler(
  fieldType: string,
  component: Type<unknown>,
  toSiteValue?: (value: unknown) => string,
): CoreUserProfileFieldHandler {
  return {
    name: `AddonUserProfileField:${fieldType}`,
    fieldType,
    isEnabled: () => true,
    getFieldComponent: () => component,
    toSiteValue,
  };
}

/** The kinds of fields that sites have. */
export const PROFILE_FIELD_HANDLERS: readonly CoreUserProfileFieldHandler[] = [
  handler('checkbox', AddonUserProfileFieldCheckboxComponent, (value) => (value ? '1' : '0')),
  // The input gives the local time; sites count seconds.
  handler('datetime', AddonUserProfileFieldDatetimeComponent, (value) =>
    value ? String(Math.floor(localTime(String(value)) / 1000)) : '0',
  ),
  handler('menu', AddonUserProfileFieldMenuComponent),
  handler('text', AddonUserProfileFieldTextComponent),
  handler('textarea', AddonUserProfileFieldTextareaComponent),
];

/** A date without a time would be read as midnight in London. */
function localTime(text: string): number {
  // The T tells whether a time is there: '2010-05-06' becomes '2010-05-06T00:00', while
  // '2010-05-06T14:30' stays as it is.
  return new Date(text.includes('T') ? text : `${text}T00:00`).getTime();
}
