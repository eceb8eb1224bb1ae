/*
 * Runs CoreWS as on iOS, with a device stack written for the test in place of the real one.
 * `nativeApp('ios')` makes `sendHTTPRequest` choose the native way, and `TestNativeHttp` answers
 * two known requests and fails the others with a 404.
 */
import { CoreAjaxError } from '@/classes/errors';
import { DeviceNativeHttp, NativeHttpOptions, NativeHttpResponse } from '@/device/native-http';
import { CoreWS } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { nativeApp } from '@testing/device';

const SITE = 'https://school.example';

/** A stack that knows one file and one function. */
class TestNativeHttp extends DeviceNativeHttp {
  readonly headers: string[] = [];

  setHeader(...header: [host: string, name: string, value: string]): void {
    this.headers.push(...header);
  }

  async sendRequest(url: string, { method, data }: NativeHttpOptions): Promise<NativeHttpResponse> {
    if (method === 'head' && url === `${SITE}/essay.html`) {
      return { status: 200, headers: { 'content-type': 'text/html; charset=utf-8', 'content-length': '2048' } };
    }
    if (method === 'post' && url.startsWith(`${SITE}/lib/ajax/service.php`)) {
      // Sends the received body back inside a reply of the AJAX form, so the test can see what was
      // asked.
      return { status: 200, headers: {}, data: [{ data: { asked: data } }] };
    }
    // A plain object, no Error: code that looks for the status must cope with that.
    throw { status: 404, headers: {} } satisfies NativeHttpResponse;
  }
}

describe('on iOS', () => {
  const device = new TestNativeHttp();
  setUpClient(nativeApp('ios'), { provide: DeviceNativeHttp, useValue: device });

  it('the device sends requests, in the name of the web view', async () => {
    expect(await CoreWS.instance.getRemoteFileMimeType(`${SITE}/essay.html`)).toBe('text/html');
    expect(await CoreWS.instance.getRemoteFileSize(`${SITE}/essay.html`)).toBe(2048);
    expect(await CoreWS.instance.urlWorks(`${SITE}/gone.html`)).toBe(false);
    // `setHeader` adds its three arguments to one flat list, so three entries mean that it was
    // called once.
    expect(device.headers).toEqual(['*', 'User-Agent', navigator.userAgent]);
  });

  it('functions are called without a token, and a site without them is told from a broken one', async () => {
    const call = (siteUrl: string): Promise<unknown> => CoreWS.instance.callAjax('core_x', { a: 1 }, { siteUrl });
    // The number 1 has become '1', and both wrappings of the reply are gone.
    expect(await call(SITE)).toEqual({ asked: [{ index: 0, methodname: 'core_x', args: { a: '1' } }] });
    const error = await call('https://other.example').catch((reason: unknown) => reason);
    expect(error).toBeInstanceOf(CoreAjaxError);
    expect(error).toHaveProperty('available', -1);
  });
});
