/*
 * Sends one function call as a list of one and unpacks the list of one that comes back.
 * `performAjax` checks address and network, turns the arguments into texts and leaves the sending
 * to `askPatiently`; `checkAjaxReply` then takes the body apart. A failed request or a malformed
 * body becomes a CoreAjaxError, an error that the site reports a CoreAjaxWSError.
 */
import { CoreAjaxError, CoreAjaxWSError, CoreSiteError } from '@/classes/errors';
import { CoreApp } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { askPatiently } from './busy-site';
import { sendHTTPRequest } from './http';
import { CoreWSErrorRecord, isRecord } from './reply';
import type { CoreWSCallPreSets, CoreWSHttpResponse } from './types';
import { convertValuesToString } from './values';

function ajaxError(key: string, available = 0): CoreAjaxError {
  return new CoreAjaxError(Translate.instance.instant(key), available);
}

/** Calls a function through the endpoint of the site's own pages, which needs no token. */
export async function performAjax(method: string, data: object, preSets: CoreWSCallPreSets): Promise<unknown> {
  if (!preSets?.siteUrl) {
    throw ajaxError('core.unexpectederror');
  }
  if (!CoreApp.instance.isOnline()) {
    throw ajaxError('core.networkerrormsg');
  }
  // Fills in the caller's own object; a given false stays false.
  preSets.responseExpected ??= true;

  const calls = [{ index: 0, methodname: method, args: convertValuesToString(data) }];
  const script = preSets.noLogin ? 'service-nologin.php' : 'service.php';
  // The name in the address is for those who read the site's log.
  const url = `${preSets.siteUrl}/lib/ajax/${script}?info=${encodeURIComponent(method)}`;

  let response: CoreWSHttpResponse;
  try {
    response = await askPatiently(() =>
      preSets.noLogin && preSets.useGet
        ? sendHTTPRequest(`${url}&args=${encodeURIComponent(JSON.stringify(calls))}`, { method: 'get' })
        : sendHTTPRequest(url, { method: 'post', data: calls, serializer: 'json' }),
    );
  } catch (error) {
    // The site is still busy after the last try, and the user should read just that.
    if (error instanceof CoreSiteError) {
      throw error;
    }
    // `available` is -1 when the endpoint doesn't exist. Native failures are plain objects, hence
    // a look at `status` instead of the error's class.
    throw ajaxError('core.serverconnection', isRecord(error) && error.status === 404 ? -1 : 0);
  }
  return checkAjaxReply(response.body, preSets.responseExpected);
}

function checkAjaxReply(body: unknown, responseExpected: boolean): unknown {
  if (!body && !responseExpected) {
    return {};
  }
  if (!isRecord(body)) {
    throw ajaxError('core.serverconnection');
  }
  // An error of the whole request comes as a record in place of the list; one of the single call
  // sits inside its entry, below.
  if (body.error) {
    throw new CoreAjaxWSError(body);
  }
  const [reply] = Array.isArray(body) ? (body as unknown[]) : [];
  if (!isRecord(reply)) {
    throw ajaxError('core.serverconnection');
  }
  if (reply.error) {
    throw new CoreAjaxWSError(isRecord(reply.exception) ? (reply.exception as CoreWSErrorRecord) : {});
  }
  return reply.data;
}
