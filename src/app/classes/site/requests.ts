import type { CoreSite } from '@/classes/site';
import { CoreApp, CoreDomUtils, CoreTextUtils, CoreUtils, CoreWS } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import type { CoreLogger } from '@/singletons/logger';
import { Translate } from '@/singletons/platform';
import { CoreWSError, CoreWSErrorSource } from '../errors';
import { translatedError } from '../translated-error';
import type { CoreSiteCache } from './cache';
import type { CoreSiteCall, CoreSiteRequestQueue } from './queue';
import type { CoreSiteRequestPreSets } from './types';
import { MINIMUM_TAVLIN_VERSION } from './versions';

/** Milliseconds that the hint about lost characters stays on screen. */
const UNICODE_TOAST_DURATION = 3000;

interface OngoingRequest {
  call: CoreSiteCall;
  outcome: Promise<unknown>;
  /** Others wait for it too, so nobody may get the answer itself. */
  shared: boolean;
}

/** A call, and what must be known to repeat it. */
interface RequestRun {
  method: string;
  data: object;
  preSets: CoreSiteRequestPreSets;
  /** The token when the request began. */
  initialToken: string;
  retrying: boolean;
}

function translate(key: string, params?: object): string {
  return Translate.instance.instant(key, params);
}

/** As if the site itself had answered: what waits to be sent must not wait for ever. */
function refusal(message: string, errorcode: string): CoreWSError {
  return new CoreWSError({ message: translate(message), errorcode });
}

function isExpiredTokenError({ errorcode, message }: CoreWSErrorSource): boolean {
  return (
    errorcode === 'invalidtoken' ||
    (errorcode === 'accessexception' && !!message?.includes('Invalid token - token expired'))
  );
}

/** By these codes the site asks something of the user. What is stored answers for it meanwhile, unless it is final. */
const demands: ReadonlyMap<string, { event: string; message: string; isFinal?: true }> = new Map([
  ['userdeleted', { event: CoreEvents.USER_DELETED, message: 'core.userdeleted', isFinal: true }],
  [
    'forcepasswordchangenotice',
    { event: CoreEvents.PASSWORD_CHANGE_FORCED, message: 'core.forcepasswordchangenotice' },
  ],
  ['usernotfullysetup', { event: CoreEvents.USER_NOT_FULLY_SETUP, message: 'core.usernotfullysetup' }],
  [
    'sitepolicynotagreed',
    { event: CoreEvents.SITE_POLICY_NOT_AGREED, message: 'core.login.sitepolicynotagreederror', isFinal: true },
  ],
]);

function isMissingRight({ exception, errorcode }: CoreWSErrorSource): boolean {
  return exception === 'required_capability_exception' || errorcode === 'nopermission' || errorcode === 'notingroup';
}

/** Some sites send these in place of a text. */
const codesAsMessages: ReadonlyMap<string, string> = new Map([
  ['error/nopermission', 'core.nopermissionerror'],
  ['error/notingroup', 'core.notingroup'],
]);

/** The road of each request: shared with an equal one, answered from the cache, or sent; and what follows a failure. */
export class CoreSiteRequests {
  protected readonly ongoingRequests = new Map<string, OngoingRequest>();

  constructor(
    protected readonly site: CoreSite,
    protected readonly cache: CoreSiteCache,
    protected readonly queue: CoreSiteRequestQueue,
    protected readonly logger: CoreLogger,
  ) {}

  async request(
    method: string,
    data: object = {},
    options: CoreSiteRequestPreSets = {},
    retrying = false,
  ): Promise<unknown> {
    const initialToken = this.site.token ?? '';
    let preSets = options;
    if (this.site.isOfflineDisabled()) {
      if (!CoreApp.instance.isOnline()) {
        throw translatedError('core.errorofflinedisabled');
      }
      preSets = { ...options, getFromCache: false, saveToCache: false, emergencyCache: false };
    }

    const call = this.prepareCall(this.findFunction(method), data, preSets);
    const ongoing = this.ongoingRequests.get(call.cacheId);
    // A retry must not wait for the request that it repeats, nor a reader for what was asked before a change, nor who
    // only wants what the device has for a slow site.
    if (ongoing && !ongoing.call.isOutdated && preSets.getFromCache && !preSets.forceOffline && !retrying) {
      ongoing.shared = true;
      const answer = ongoing.outcome.catch((error: unknown) => {
        if (preSets.emergencyCache === false || CoreUtils.instance.isWebServiceError(error)) {
          throw error;
        }
        // Whoever asked first may have wanted no old answer.
        return this.useEmergencyCache(call, error as CoreWSError, false);
      });
      return CoreUtils.instance.clone(await answer);
    }

    const outcome = this.answerOfNow(call, { method, data, preSets, initialToken, retrying });
    if (preSets.forceOffline) {
      // It fails where others can still ask the site, so they must not join it.
      return outcome;
    }
    const registration: OngoingRequest = { call, outcome, shared: false };
    this.ongoingRequests.set(call.cacheId, registration);
    this.cache.openCalls.add(call);
    try {
      const answer = await outcome;
      // Copying a large answer takes as long as reading it: an answer for one alone is handed over as it is.
      return registration.shared ? CoreUtils.instance.clone(answer) : answer;
    } finally {
      this.cache.openCalls.delete(call);
      if (this.ongoingRequests.get(call.cacheId) === registration) {
        this.ongoingRequests.delete(call.cacheId);
      }
    }
  }

  /** The name under which the site offers the function. Before the site's info is known, every function is tried. */
  protected findFunction(method: string): string {
    if (!this.site.getInfo() || this.site.wsAvailable(method, false)) {
      return method;
    }
    const compatible = `${CoreConstants.WS_PREFIX}${method}`;
    if (this.site.wsAvailable(compatible, false)) {
      this.logger.info(`Using compatibility WS method '${compatible}'`);
      return compatible;
    }
    this.logger.error(`WS function '${method}' is not available, even in compatibility mode.`);
    throw refusal('core.wsfunctionnotavailable', 'servicenotavailable');
  }

  protected prepareCall(method: string, args: object, preSets: CoreSiteRequestPreSets): CoreSiteCall {
    const cleanUnicode = this.site.cleanUnicode && CoreTextUtils.instance.hasUnicodeData(args);
    if (cleanUnicode) {
      void CoreDomUtils.instance.showToast('core.unicodenotsupported', true, UNICODE_TOAST_DURATION);
    }

    const settings = {
      tavlinwssettingfilter: preSets.filter !== false,
      tavlinwssettingfileurl: preSets.rewriteurls !== false,
    };
    const data = CoreWS.instance.convertValuesToString({ ...args, ...settings }, cleanUnicode);
    if (!data) {
      throw refusal('core.unicodenotsupportedcleanerror', 'unicodenotsupported');
    }

    return {
      cacheId: this.cache.getCacheId(method, data, preSets.secretArguments),
      method,
      data,
      preSets,
      wsPreSets: {
        siteUrl: this.site.siteUrl,
        wsToken: this.site.token ?? '',
        cleanUnicode,
        typeExpected: preSets.typeExpected,
        responseExpected: preSets.responseExpected,
      },
    };
  }

  /** Who asked before something was changed gets the answer from after it. The old one will do if need be. */
  protected async answerOfNow(call: CoreSiteCall, run: RequestRun): Promise<unknown> {
    const answer = await this.answer(call, run);
    return call.isOutdated && run.preSets.saveToCache && !run.retrying ? this.retry(run).catch(() => answer) : answer;
  }

  protected async answer(call: CoreSiteCall, run: RequestRun): Promise<unknown> {
    let answer: unknown;
    try {
      answer = await this.cache.getFromCache(call.cacheId, call.preSets);
    } catch {
      answer = await this.askSite(call, run);
    }
    // Some refusals are remembered as the answer.
    if (typeof answer === 'object' && answer !== null && ('exception' in answer || 'errorcode' in answer)) {
      throw new CoreWSError(answer as CoreWSErrorSource);
    }
    return answer;
  }

  protected async askSite(call: CoreSiteCall, run: RequestRun): Promise<unknown> {
    if (call.preSets.forceOffline) {
      throw translatedError('core.cannotconnect', { $a: MINIMUM_TAVLIN_VERSION });
    }
    let answer: unknown;
    try {
      answer = await this.queue.callOrEnqueueRequest(call);
    } catch (error) {
      return this.recover(call, run, error);
    }
    if (call.preSets.saveToCache) {
      this.store(call, answer);
    }
    return answer;
  }

  /** Nobody waits for it, and no request fails because of it. */
  protected store(call: CoreSiteCall, answer: unknown): void {
    if (call.isOutdated && !this.ongoingRequests.has(call.cacheId)) {
      // Somebody has asked again since, and that answer came first. It is the newer one.
      return;
    }
    void CoreUtils.instance.ignoreErrors(this.cache.saveToCache(call, answer));
  }

  /** Gives the answer that a retry or the cache has, or fails with what the user should know. */
  protected async recover(call: CoreSiteCall, run: RequestRun, reason: unknown): Promise<unknown> {
    const error = new CoreWSError(toErrorSource(reason));
    // Known by its code and its message, which changes below.
    const isRefusal = CoreUtils.instance.isWebServiceError(error);
    const { preSets } = call;
    const siteId = this.site.id;

    if (isExpiredTokenError(error)) {
      if (!siteId && !this.site.getInfo()) {
        // Somebody is just signing in. No session has ended, so nobody else says why it fails.
        throw translatedError('core.login.invalidaccount');
      }
      if ((this.site.token ?? '') !== run.initialToken && !run.retrying) {
        // The user signed in again while the call was on its way.
        return this.retry(run);
      }
      if (CoreApp.instance.isSSOAuthenticationOngoing()) {
        await CoreApp.instance.waitForSSOAuthentication();
        return this.retry(run);
      }
      const isRead = !mayChange(preSets) || !!preSets.changesNothing;
      CoreEvents.trigger(CoreEvents.SESSION_EXPIRED, { isRead }, siteId);
      // Without its message "accessexception" would say that the site refused the request itself.
      error.errorcode = 'invalidtoken';
      error.message = translate('core.lostconnection');
      return this.useEmergencyCache(call, error, isRefusal);
    }

    const demand = demands.get(error.errorcode ?? '');
    if (demand) {
      CoreEvents.trigger(demand.event, error.errorcode === 'userdeleted' ? { params: call.data } : {}, siteId);
      error.message = translate(demand.message);
      if (demand.isFinal) {
        throw error;
      }
      return this.useEmergencyCache(call, error, isRefusal);
    }

    if (error.errorcode === 'dmlwriteexception' && CoreTextUtils.instance.hasUnicodeData(call.data)) {
      // Also when another call found it out meanwhile: this one still went out with them.
      this.site.cleanUnicode = true;
      return this.request(run.method, run.data, preSets);
    }
    if (error.errorcode === 'invalidrecord') {
      // The site only names a table of its database.
      error.message = translate('core.gone');
    }
    if (isMissingRight(error)) {
      const message = codesAsMessages.get(error.message);
      error.message = message ? translate(message) : error.message;
      this.store(call, toRecord(error));
      throw error;
    }
    if (error.errorcode && preSets.cacheErrors?.includes(error.errorcode)) {
      this.store(call, toRecord(error));
      throw error;
    }
    if (preSets.emergencyCache === false) {
      this.logger.debug(`WS call '${call.method}' failed. Emergency cache is forbidden, rejecting.`);
      throw error;
    }
    return this.useEmergencyCache(call, error, isRefusal);
  }

  protected retry({ method, data, preSets }: RequestRun): Promise<unknown> {
    return this.request(method, data, { ...preSets, getFromCache: false }, true);
  }

  protected async useEmergencyCache(call: CoreSiteCall, error: CoreWSError, isRefusal: boolean): Promise<unknown> {
    if (mayChange(call.preSets)) {
      // An old answer would report a failed change as done.
      throw error;
    }
    if (call.preSets.deleteCacheIfWSError && isRefusal) {
      void CoreUtils.instance.ignoreErrors(this.cache.deleteFromCache(call.cacheId));
      throw error;
    }

    this.logger.debug(`WS call '${call.method}' failed. Trying to use the emergency cache.`);
    const preSets = { ...call.preSets, omitExpires: true, getFromCache: true };
    try {
      return await this.cache.getFromCache(call.cacheId, preSets, true);
    } catch {
      throw error;
    }
  }
}

/** Whether a request may have been meant to change something on the site. */
function mayChange({ emergencyCache, saveToCache }: CoreSiteRequestPreSets): boolean {
  return emergencyCache === false && !saveToCache;
}

/** What the cache keeps of an error. */
function toRecord(error: CoreWSError): CoreWSErrorSource {
  const { message, exception, errorcode, warningcode, link, moreinfourl, debuginfo, backtrace } = error;
  return { message, exception, errorcode, warningcode, link, moreinfourl, debuginfo, backtrace };
}

/** A failed entry of a batch is a plain record, or a text when even that could not be read. */
function toErrorSource(reason: unknown): CoreWSErrorSource {
  return typeof reason === 'object' && reason !== null ? reason : { message: String(reason) };
}
