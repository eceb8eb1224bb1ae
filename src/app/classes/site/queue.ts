import type { CoreSite } from '@/classes/site';
import type { CoreWSCallPreSets } from '@/services/ws/types';
import { CoreTextUtils, CoreUtils, CoreWS } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import type { CoreLogger } from '@/singletons/logger';
import { translatedError } from '../translated-error';
import type { CoreSiteRequestPreSets } from './types';

/** The function of a site that runs several others in one request. */
const BATCH_FUNCTION = 'tool_mobile_call_external_functions';
const SETTING_PREFIX = 'tavlinwssetting';

/** One call on its way to the site. */
export interface CoreSiteCall {
  cacheId: string;
  method: string;
  /** Already converted to text. */
  data: Record<string, unknown>;
  preSets: CoreSiteRequestPreSets;
  wsPreSets: CoreWSCallPreSets;
  /** Its data was invalidated after it began: the answer may be from before the change. */
  isOutdated?: boolean;
}

export interface CoreSiteQueuedRequest extends CoreSiteCall {
  deferred: PromiseWithResolvers<unknown>;
}

interface BatchReply {
  responses?: { error?: boolean; data?: string; exception?: string }[];
}

/** Gathers the calls of a moment and sends them as one. */
export class CoreSiteRequestQueue {
  /** The longest that a call waits for company, in milliseconds. */
  static readonly REQUEST_QUEUE_DELAY = 50;
  /** So many calls wait no longer. */
  static readonly REQUEST_QUEUE_LIMIT = 10;
  /** Send a lone call as a batch too; only for finding faults. */
  static readonly REQUEST_QUEUE_FORCE_WS: boolean = false;

  protected requestQueue: CoreSiteQueuedRequest[] = [];
  protected requestQueueTimeout?: ReturnType<typeof setTimeout>;

  constructor(
    protected readonly site: CoreSite,
    protected readonly logger: CoreLogger,
  ) {}

  callOrEnqueueRequest(call: CoreSiteCall): Promise<unknown> {
    if (call.preSets.skipQueue || !this.site.wsAvailable(BATCH_FUNCTION)) {
      return CoreWS.instance.call(call.method, call.data, call.wsPreSets);
    }
    const waiting = call.preSets.reusePending && this.requestQueue.find(({ cacheId }) => cacheId === call.cacheId);
    return waiting
      ? // Each caller may change its own answer.
        waiting.deferred.promise.then((answer) => CoreUtils.instance.clone(answer))
      : this.enqueueRequest({ ...call, deferred: CoreUtils.instance.promiseDefer<unknown>() });
  }

  protected enqueueRequest(request: CoreSiteQueuedRequest): Promise<unknown> {
    this.requestQueue.push(request);
    if (this.requestQueue.length >= CoreSiteRequestQueue.REQUEST_QUEUE_LIMIT) {
      void this.processRequestQueue();
    } else {
      this.requestQueueTimeout ??= setTimeout(
        () => void this.processRequestQueue(),
        CoreSiteRequestQueue.REQUEST_QUEUE_DELAY,
      );
    }
    return request.deferred.promise;
  }

  protected async processRequestQueue(): Promise<void> {
    this.logger.debug(`Processing request queue (${this.requestQueue.length} requests)`);
    clearTimeout(this.requestQueueTimeout);
    this.requestQueueTimeout = undefined;
    const requests = this.requestQueue;
    this.requestQueue = [];

    if (requests.length === 1 && !CoreSiteRequestQueue.REQUEST_QUEUE_FORCE_WS) {
      const [{ method, data, wsPreSets, deferred }] = requests;
      deferred.resolve(CoreWS.instance.call(method, data, wsPreSets));
      return;
    }
    try {
      this.settle(requests, await this.callBatch(requests));
    } catch (error) {
      requests.forEach(({ deferred }) => deferred.reject(error));
    }
  }

  protected callBatch(requests: CoreSiteQueuedRequest[]): Promise<BatchReply> {
    return CoreWS.instance.call<BatchReply>(
      // The extension plugin may be the one that offers it.
      this.site.wsAvailable(BATCH_FUNCTION, false) ? BATCH_FUNCTION : `${CoreConstants.WS_PREFIX}${BATCH_FUNCTION}`,
      { requests: requests.map(batchEntry) },
      { siteUrl: this.site.siteUrl, wsToken: this.site.token ?? '' },
    );
  }

  protected settle(requests: CoreSiteQueuedRequest[], { responses }: BatchReply): void {
    // A list without any answer too: calls sent again because of it would be sent without end.
    if (!Array.isArray(responses) || !responses.some(Boolean)) {
      throw translatedError('core.errorinvalidresponse');
    }
    requests.forEach((request, index) => {
      const response = responses[index];
      if (!response) {
        void this.enqueueRequest(request);
      } else if (response.error) {
        request.deferred.reject(CoreTextUtils.instance.parseJSON(response.exception ?? ''));
      } else {
        request.deferred.resolve(parseAnswer(response.data, request.preSets));
      }
    });
  }
}

function batchEntry({ method, data }: CoreSiteQueuedRequest): Record<string, unknown> {
  const settings: Record<string, unknown> = {};
  const args: Record<string, unknown> = {};
  for (const [name, value] of Object.entries(data)) {
    if (!name.startsWith(SETTING_PREFIX)) {
      args[name] = value;
    } else {
      const setting = name.slice('tavlinws'.length);
      const isFlag = setting === 'settingfilter' || setting === 'settingfileurl';
      settings[setting] = isFlag ? (value === 'true' ? '1' : '0') : value;
    }
  }
  return { function: method, arguments: JSON.stringify(args), ...settings };
}

async function parseAnswer(data: string | undefined, preSets: CoreSiteRequestPreSets): Promise<unknown> {
  let answer: unknown;
  try {
    answer = data ? JSON.parse(data) : {};
  } catch {
    // Half an answer must not be stored as a whole one.
    throw translatedError('core.errorinvalidresponse');
  }
  return preSets.responseExpected === false && (answer === null || answer === '') ? {} : answer;
}
