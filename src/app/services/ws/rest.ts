/*
 * Sends function calls to a site's REST endpoint with the user's token. `prepare` builds a
 * `RestCall`, `performPost` sends it and `checkReply` judges the answer. A 429 moves the call into
 * the retry queue of its endpoint, which sends it through `performPost` again, while `call` lets
 * later calls join that queue. `syncCall` shares `prepare` but sends and checks on its own.
 */
import { HttpErrorResponse } from '@angular/common/http';
import { firstValueFrom, timeout } from 'rxjs';
import { CoreError, CoreWSError } from '@/classes/errors';
import { CoreInterceptor } from '@/classes/interceptor';
import { translatedError } from '@/classes/translated-error';
import { CoreApp } from '@/singletons/companions';
import { CoreLogger } from '@/singletons/logger';
import { Http } from '@/singletons/platform';
import { parseJSON } from '../utils/text/json';
import { checkReply, isRecord } from './reply';
import { CoreWSRetryQueue } from './retry-queue';
import { requestTimeout } from './timeout';
import type { CoreWSCallPreSets, CoreWSReplyType } from './types';
import { convertValuesToString } from './values';

interface RestCall {
  method: string;
  endpoint: string;
  /** The form fields, the token among them: never log them. */
  data: object;
  type: CoreWSReplyType;
  responseExpected: boolean;
  /** How often the site was too busy for it. */
  refusals: number;
}

/** Calls of a signed-in user's web services. */
export class CoreWSRest {
  /** By the address that is called: a busy site holds up no other. */
  protected readonly retryQueues = new Map<string, CoreWSRetryQueue<RestCall>>();

  constructor(protected readonly logger: CoreLogger) {}

  async call(method: string, data: object | undefined, preSets: CoreWSCallPreSets): Promise<unknown> {
    const call = this.prepare(method, data, preSets);
    const retryQueue = this.retryQueues.get(call.endpoint);
    // A new call lines up behind the held ones; sent directly, it would burden the busy site and
    // overtake them.
    if (retryQueue?.holdsCalls) {
      this.logger.warn('Calls locked, trying later...');
      return retryQueue.add(call);
    }
    return this.performPost(call);
  }

  /**
   * Made at the first refusal and kept, so that all calls to the endpoint meet in one queue. A
   * call that is refused again comes back here through `performPost`, with the same record and its
   * `refusals`.
   */
  protected getRetryQueue({ endpoint }: RestCall): CoreWSRetryQueue<RestCall> {
    const queue =
      this.retryQueues.get(endpoint) ?? new CoreWSRetryQueue((call: RestCall) => this.performPost(call), this.logger);
    this.retryQueues.set(endpoint, queue);
    return queue;
  }

  protected prepare(method: string, data: object | undefined, preSets: CoreWSCallPreSets): RestCall {
    if (!preSets) {
      throw translatedError('core.unexpectederror');
    }
    if (!CoreApp.instance.isOnline()) {
      throw translatedError('core.networkerrormsg');
    }
    // Function and token come after the spread, so an argument of the same name can't replace
    // them. The endpoint leaves the function out because it is also the key of the retry queues:
    // with it, each function would wait by itself.
    return {
      method,
      endpoint: `${preSets.siteUrl}/webservice/rest/server.php?tavlinwsrestformat=json`,
      data: { ...data, wsfunction: method, wstoken: preSets.wsToken },
      type: preSets.typeExpected || 'object',
      responseExpected: preSets.responseExpected ?? true,
      refusals: 0,
    };
  }

  protected async performPost(call: RestCall): Promise<unknown> {
    let reply: unknown;
    try {
      // Decoded as JSON, an answer such as 0 could not be told from no answer.
      const responseType = (call.type === 'object' ? 'json' : 'text') as 'json';
      const url = `${call.endpoint}&wsfunction=${encodeURIComponent(call.method)}`;
      reply = await firstValueFrom(
        Http.instance.post<unknown>(url, call.data, { responseType }).pipe(timeout(requestTimeout())),
      );
    } catch (error) {
      // The caller's promise now follows the queue, so it stays pending through the wait and the
      // new tries. Any other failure ends the call at once.
      if (error instanceof HttpErrorResponse && error.status === 429) {
        return this.getRetryQueue(call).addOverloaded(call, error);
      }
      throw translatedError('core.serverconnection');
    }
    return checkReply(reply, call, this.logger);
  }

  /** Blocks everything until the reply is there. It neither waits for an overloaded site nor is it tried again. */
  syncCall(method: string, data: object | undefined, preSets: CoreWSCallPreSets): unknown {
    // Gets no arguments, so `call.data` holds just the function and the token. Those must not pass
    // through the conversion below, which may strip characters or give null.
    const call = this.prepare(method, {}, preSets);
    const values = convertValuesToString(data ?? {}, preSets.cleanUnicode);
    if (!values) {
      throw translatedError('core.unicodenotsupportedcleanerror');
    }

    const request = new XMLHttpRequest();
    // The `false` makes the request synchronous: `send` returns once the answer is there, and the
    // status can be read right after it.
    request.open('post', call.endpoint, false);
    request.setRequestHeader('Content-Type', 'application/x-www-form-urlencoded;charset=utf-8');
    try {
      request.send(CoreInterceptor.serialize({ ...values, ...call.data }));
    } catch {
      throw translatedError('core.serverconnection');
    }
    // Some web views report an answer without content as 1223.
    const status = request.status === 1223 ? 204 : request.status;
    // Unlike in `performPost`, the site's own text becomes the message, and a 429 is treated like
    // any other failure.
    if (status < 200 || status >= 300) {
      throw new CoreError(request.responseText);
    }

    // Falsy JSON such as 0 or false counts as no reply here. Without an expected response it
    // becomes {}, which then passes as type 'object' and fails the check below for the other
    // types.
    const reply = parseJSON(request.responseText) || (call.responseExpected ? undefined : {});
    if (!reply) {
      throw translatedError('core.serverconnection');
    }
    if (typeof reply !== call.type) {
      this.logger.warn(`Response of type "${typeof reply}" received, expecting "${call.type}"`);
      throw translatedError('core.errorinvalidresponse');
    }
    if (isRecord(reply) && ('exception' in reply || 'debuginfo' in reply)) {
      throw new CoreWSError(reply);
    }
    return reply;
  }
}
