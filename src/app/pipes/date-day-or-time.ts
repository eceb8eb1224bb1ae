import { Pipe, PipeTransform } from '@angular/core';
import { CoreTimeUtils } from '@/singletons/companions';

/** For the end of a row: the time of what happened today, the day of all else. Nothing where the site has no date. */
@Pipe({ name: 'coreDateDayOrTime', pure: false })
export class CoreDateDayOrTimePipe implements PipeTransform {
  /** @param timestamp In seconds. */
  transform(timestamp?: number | string | null): string {
    const seconds = Number(timestamp);
    if (!seconds) {
      return '';
    }
    const utils = CoreTimeUtils.instance;
    const isToday = utils.getMidnightForTimestamp(seconds) === utils.getMidnightForTimestamp();
    return utils.userDate(seconds * 1000, isToday ? 'core.strftimetime' : 'core.strftimedatefullshort');
  }
}
