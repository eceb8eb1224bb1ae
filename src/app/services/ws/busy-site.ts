import { HttpErrorResponse } from '@angular/common/http';
import { CoreSiteError } from '@/classes/errors';
import { Translate } from '@/singletons/platform';

const TRIES = 4;
/** Seconds. Who signs in looks at the screen all the while. */
const DEFAULT_WAIT = 3;
const LONGEST_WAIT = 15;

/**
 * Asks an overloaded site again after the time that it wants, a few times, and then says that it is busy: with any other
 * message people would look for the mistake in what they typed.
 */
export async function askPatiently<Reply>(ask: () => Promise<Reply>): Promise<Reply> {
  for (let tries = 1; ; tries++) {
    try {
      return await ask();
    } catch (error) {
      if (!(error instanceof HttpErrorResponse) || error.status !== 429) {
        throw error;
      }
      const wanted = parseInt(error.headers.get('Retry-After') ?? '', 10);
      const seconds = wanted > 0 ? wanted : DEFAULT_WAIT;
      if (tries === TRIES || seconds > LONGEST_WAIT) {
        const message: string = Translate.instance.instant('core.siteoverloaded');
        throw new CoreSiteError({ message, errorcode: 'siteoverloaded', critical: true });
      }
      await new Promise((resolve) => setTimeout(resolve, seconds * 1000));
    }
  }
}
