import { Pipe, PipeTransform } from '@angular/core';
import { CoreTimeUtils } from '@/singletons/companions';

/** Writes a number of seconds as people say it: "1 hour 30 mins". */
@Pipe({ name: 'coreReadableDuration', pure: false })
export class CoreDurationPipe implements PipeTransform {
  transform(seconds?: number | string | null): string {
    const duration = Number(seconds ?? NaN);
    return Number.isFinite(duration) ? CoreTimeUtils.instance.formatTime(Math.round(duration)).trim() : '';
  }
}
