import type { ElementRef, KeyValueChangeRecord, KeyValueChanges } from '@angular/core';
import { CoreApp } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';

/** What `CoreEvents.FORM_ACTION` carries. */
export interface CoreFormActionData {
  action: 'submit' | 'cancel';
  form: HTMLElement;
  /** Submitted: whether the data went to the site, not into the device's storage. */
  online?: boolean;
  siteId?: string;
}

/** One change of an input, as a change hook takes it. */
export interface CoreInputChange {
  previousValue: unknown;
  currentValue: unknown;
  firstChange: boolean;
  isFirstChange(): boolean;
}

/** The input types that take typed text. */
export const INPUT_SUPPORT_KEYBOARD = [
  'date',
  'datetime',
  'datetime-local',
  'email',
  'month',
  'number',
  'password',
  'search',
  'tel',
  'text',
  'time',
  'url',
  'week',
];

/** The values of a form by the names of its controls. */
export function getDataFromForm(form: HTMLFormElement | null | undefined): Record<string, string | boolean> {
  const data: Record<string, string | boolean> = {};
  for (const control of Array.from(form?.elements ?? []) as HTMLInputElement[]) {
    const { name, type, value } = control;
    if (!name || type === 'submit' || control.tagName === 'BUTTON') {
      continue;
    }
    if (type === 'checkbox') {
      setField(data, name, control.checked);
    } else if (type !== 'radio' || control.checked) {
      setField(data, name, value);
    }
  }
  return data;
}

// The names come from site content; "__proto__" must stay a plain field.
function setField(data: Record<string, string | boolean>, name: string, value: string | boolean): void {
  Object.defineProperty(data, name, { value, enumerable: true, configurable: true, writable: true });
}

/** Tells those who keep drafts of the form that its data was sent or stored. */
export function triggerFormSubmittedEvent(
  formRef: ElementRef<HTMLElement> | null | undefined,
  online?: boolean,
  siteId?: string,
): void {
  if (formRef) {
    const data: CoreFormActionData = { action: 'submit', form: formRef.nativeElement, online: !!online };
    CoreEvents.trigger(CoreEvents.FORM_ACTION, data, siteId);
  }
}

/** Tells those who keep drafts of the form that the user gave it up. */
export function triggerFormCancelledEvent(formRef: ElementRef<HTMLElement> | null | undefined, siteId?: string): void {
  if (formRef) {
    const data: CoreFormActionData = { action: 'cancel', form: formRef.nativeElement };
    CoreEvents.trigger(CoreEvents.FORM_ACTION, data, siteId);
  }
}

/** Focuses an element, with the keyboard on screen where the device doesn't open it by itself. */
export function focusElement(element: HTMLElement | null | undefined): void {
  if (!element?.focus) {
    return;
  }
  element.focus();
  if (CoreApp.instance.isAndroid() && supportsInputKeyboard(element)) {
    CoreApp.instance.openKeyboard();
  }
}

/** Whether text can be typed into the element. */
export function supportsInputKeyboard(element: HTMLElement | null | undefined): boolean {
  const { disabled, tagName = '', type = '' } = (element ?? {}) as Partial<HTMLInputElement>;
  const tag = tagName.toLowerCase();
  return !disabled && (tag === 'textarea' || (tag === 'input' && INPUT_SUPPORT_KEYBOARD.includes(type)));
}

/** The changes that a key-value differ found, as a change hook takes them. */
export function createChangesFromKeyValueDiff(
  changes: KeyValueChanges<string, unknown>,
): Record<string, CoreInputChange> {
  const result: Record<string, CoreInputChange> = {};
  const add = (item: KeyValueChangeRecord<string, unknown>, firstChange: boolean): void => {
    const { previousValue, currentValue } = item;
    result[item.key] = { previousValue, currentValue, firstChange, isFirstChange: () => firstChange };
  };
  changes.forEachAddedItem((item) => add(item, true));
  changes.forEachChangedItem((item) => add(item, false));
  changes.forEachRemovedItem((item) => add(item, false));
  return result;
}
