import { signal } from '@angular/core';

/**
 * Lets screens follow fields of a record that its owner simply sets: behind each of them stands a signal. Gives the
 * same record.
 */
export function followChanges<Item extends object>(record: Item, fields: readonly (keyof Item)[]): Item {
  for (const field of fields) {
    if (!Object.getOwnPropertyDescriptor(record, field)?.get) {
      const value = signal(record[field]);
      Object.defineProperty(record, field, { get: value, set: value.set, enumerable: true, configurable: true });
    }
  }
  return record;
}
