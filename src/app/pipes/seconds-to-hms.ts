/*
 * Splits whole seconds into clock fields by division and remainder, without any text that depends
 * on the language.
 */
import { Pipe, PipeTransform } from '@angular/core';

/** Writes seconds as a clock does: "1:05:09", or "05:09" below an hour. */
@Pipe({ name: 'coreSecondsToHMS' })
export class CoreSecondsToHMSPipe implements PipeTransform {
  transform(seconds: number | string): string {
    const total = Math.max(0, Math.floor(Number(seconds) || 0));
    // Rounds down for the minutes: 3909 leaves 309 / 60 = 5.15, written "05".
    const twoDigits = (value: number): string => String(Math.floor(value)).padStart(2, '0');
    const hours = Math.floor(total / 3600);
    return `${hours ? `${hours}:` : ''}${twoDigits((total % 3600) / 60)}:${twoDigits(total % 60)}`;
  }
}
