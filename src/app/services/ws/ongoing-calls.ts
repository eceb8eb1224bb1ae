import { CoreInterceptor } from '@/classes/interceptor';
import { requestTimeout } from './timeout';

/** Requests that are on their way. An equal one takes their outcome instead of being sent. */
export class CoreWSOngoingCalls {
  // Some keys hold tokens. They stay in here.
  protected readonly ongoingCalls = new Map<string, Promise<unknown>>();

  share<T>(kind: 'head' | 'ajax', url: string, params: object | undefined, send: () => Promise<T>): Promise<T> {
    const key = `${kind}#${url}###${params ? CoreInterceptor.serialize(params) : ''}`;
    const ongoing = this.ongoingCalls.get(key);
    if (ongoing) {
      return ongoing as Promise<T>;
    }

    const promise = send();
    this.ongoingCalls.set(key, promise);
    const forget = (): void => {
      clearTimeout(timer);
      if (this.ongoingCalls.get(key) === promise) {
        this.ongoingCalls.delete(key);
      }
    };
    const timer = setTimeout(forget, requestTimeout());
    promise.then(forget, forget);
    return promise;
  }
}
