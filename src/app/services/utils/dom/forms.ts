import type { ElementRef, KeyValueChangeRecord, KeyValueChanges } from '@angular/core';
import { CoreApp } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';

/** What `CoreEvents.FORM_ACTION` carries. */
export interface CoreFormActionData {
  /** `store`: the outbox has its data. `return`: it comes back from there, since the site refuses it. */
  action: 'submit' | 'cancel' | 'store' | 'return';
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

/**
 * The fields of a site's form, or of a part of it, as a browser would send them: nothing for an unticked box, an
 * unchosen group or a disabled field. "name[]" becomes "name[0]", "name[1]" ..., which a site reads as the same.
 */
export function readForm(form: HTMLFormElement | HTMLFieldSetElement | null | undefined): Record<string, string> {
  const fields: Record<string, string> = {};
  const counts = new Map<string, number>();
  for (const control of Array.from(form?.elements ?? [])) {
    for (const value of sentValues(control)) {
      const name = (control as HTMLInputElement).name;
      const count = counts.get(name) ?? 0;
      counts.set(name, count + 1);
      setField(fields, name.replace(/\[\]$/, `[${count}]`), value);
    }
  }
  return fields;
}

const NEVER_SENT = ['submit', 'reset', 'button', 'image', 'file'];

function sentValues(control: Element): string[] {
  // The framework adds fields of its own to its controls, and makes up names for them. Fields in a text that the user
  // is writing belong to that text.
  if (control.matches(':disabled, .aux-input, [contenteditable] *') || !control.getAttribute('name')) {
    return [];
  }
  if (control instanceof HTMLSelectElement) {
    return [...control.selectedOptions].filter((option) => !option.matches(':disabled')).map(({ value }) => value);
  }
  if (control instanceof HTMLInputElement) {
    const isLeftOut = ['checkbox', 'radio'].includes(control.type)
      ? !control.checked
      : NEVER_SENT.includes(control.type);
    return isLeftOut ? [] : [control.value];
  }
  return control instanceof HTMLTextAreaElement ? [control.value] : [];
}

/** The values of a form of the app by the names of its controls; boxes as true or false. */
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
function setField<Value>(data: Record<string, Value>, name: string, value: Value): void {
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
