import { Pipe, PipeTransform } from '@angular/core';
import { CoreTimeUtils } from '@/singletons/companions';
import { CoreLogger } from '@/singletons/logger';
import { Translate } from '@/singletons/platform';

/** Says how long ago a moment was. */
@Pipe({ name: 'coreTimeAgo', pure: false })
export class CoreTimeAgoPipe implements PipeTransform {
  protected readonly logger = CoreLogger.getInstance('CoreTimeAgoPipe');

  /** @param timestamp In seconds. */
  transform(timestamp: number | string): string {
    const seconds = typeof timestamp === 'string' ? Number.parseInt(timestamp, 10) : timestamp;
    if (Number.isNaN(seconds)) {
      this.logger.error('Invalid value received', timestamp);
      return String(timestamp);
    }
    const utils = CoreTimeUtils.instance;
    // Where "ago" bends the words beside it, the language's text is the whole phrase.
    return Translate.instance.instant('core.ago', { $a: utils.timeFromNow(seconds), phrase: utils.timeAgo(seconds) });
  }
}
