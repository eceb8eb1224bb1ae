import { Pipe, PipeTransform } from '@angular/core';
import { CoreTimeUtils } from '@/singletons/companions';
import { CoreLogger } from '@/singletons/logger';

/** Writes a date in the user's language. */
@Pipe({ name: 'coreFormatDate', pure: false })
export class CoreFormatDatePipe implements PipeTransform {
  protected readonly logger = CoreLogger.getInstance('CoreFormatDatePipe');

  /**
   * @param timestamp In milliseconds; now if there is none.
   * @param format The name of a format ("strftimedate"), a translation key or a format of the date library.
   * @param convert Whether the format is one of the site's. Told by its name if not given.
   */
  transform(timestamp?: number | string | null, format?: string, convert?: boolean): string {
    let time = timestamp || Date.now();
    if (typeof time === 'string') {
      const parsed = Number.parseInt(time, 10);
      if (Number.isNaN(parsed)) {
        this.logger.error('Invalid value received', time);
        return time;
      }
      time = parsed;
    }

    let key = format || 'strftimedaydatetime';
    if (/^(strf|df)/.test(key)) {
      key = `core.${key}`;
    }
    return CoreTimeUtils.instance.userDate(time, key, convert ?? !key.startsWith('core.df'));
  }
}
