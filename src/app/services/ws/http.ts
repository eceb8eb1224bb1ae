import { Observable, firstValueFrom, timeout } from 'rxjs';
import type { HttpResponse } from '@angular/common/http';
import { CoreError } from '@/classes/errors';
import { CoreApp, CoreFile } from '@/singletons/companions';
import { Http, NativeHttp } from '@/singletons/platform';
import { CoreFileProvider } from '../file';
import { requestTimeout } from './timeout';
import type { CoreWSHttpOptions, CoreWSHttpResponse } from './types';

/** Any request. On iOS the native stack sends it: the web view itself may not ask foreign hosts there. */
export async function sendHTTPRequest(url: string, options: CoreWSHttpOptions): Promise<CoreWSHttpResponse> {
  // Both defaults are written into the caller's object. A `timeout` of 0 survives `??=` and
  // switches the limit off in `sendThroughWebView`.
  options.responseType ||= 'json';
  options.timeout ??= requestTimeout();

  if (!CoreApp.instance.isIOS()) {
    return sendThroughWebView(url, options);
  }
  if (url.startsWith('file://')) {
    return readLocalFile(url, options.responseType);
  }
  const { CoreNativeHttpResponse } = await import('./native-response');
  return new CoreNativeHttpResponse(await NativeHttp.instance.sendRequest(url, options));
}

async function sendThroughWebView(url: string, options: CoreWSHttpOptions): Promise<CoreWSHttpResponse> {
  let reply = requestThroughWebView(url, options);
  if (options.timeout) {
    reply = reply.pipe(timeout(options.timeout));
  }
  // Taking the first value also starts the request, as Angular's observables send nothing before
  // someone subscribes. Its `url` can be null, so the address asked for fills in.
  const { body, headers, status, statusText, url: finalUrl } = await firstValueFrom(reply);
  return { body, headers, status, statusText, url: finalUrl ?? url };
}

function requestThroughWebView(url: string, options: CoreWSHttpOptions): Observable<HttpResponse<unknown>> {
  const { headers, params } = options;
  // The cast just picks an overload of Angular's client; 'text' still arrives as 'text'.
  const common = { headers, observe: 'response', responseType: options.responseType as 'json' } as const;
  switch (options.method) {
    case 'get':
      return Http.instance.get(url, { ...common, params });
    case 'post':
      return Http.instance.post(
        url,
        options.serializer === 'json' ? JSON.stringify(options.data) : options.data,
        common,
      );
    case 'head':
      return Http.instance.head(url, common);
    default:
      throw new CoreError('Method not implemented yet.');
  }
}

async function readLocalFile(url: string, type: 'json' | 'text'): Promise<CoreWSHttpResponse> {
  const format = type === 'json' ? CoreFileProvider.FORMATJSON : CoreFileProvider.FORMATTEXT;
  const body = await CoreFile.instance.readFile(url, format);
  // A file has no headers, so each name gives null, as a header that a server left out would.
  return { body, headers: { get: () => null }, status: 200, statusText: 'OK', url };
}
