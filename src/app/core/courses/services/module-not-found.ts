import { CoreWSError } from '@/classes/errors';
import { Translate } from '@/singletons/platform';

/** An activity is gone, or was never open to the user. Like a refusal of the site: asking again wouldn't help. */
export function moduleNotFound(): CoreWSError {
  return new CoreWSError({
    errorcode: 'modulenotfound',
    message: Translate.instance.instant('core.course.modulenotfound'),
  });
}
