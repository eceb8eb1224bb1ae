import { Translate } from '@/singletons/platform';
import { CoreError } from './errors';

/** A failure whose message is one of the client's own texts, in the user's language. */
export function translatedError(key: string, params?: object): CoreError {
  return new CoreError(Translate.instance.instant(key, params));
}
