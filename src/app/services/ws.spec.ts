/*
 * Checks CoreWS against a demo site instead of mocked replies. Before each test a new sign-in
 * gives the token; `demo.control` then makes the site misbehave, and `demo.requests` tells what
 * reached it. A fault has to be set before the call that should meet it, and the overload tests
 * move a faked clock by hand while the traffic with the site goes on in real time.
 */
import { HttpErrorResponse } from '@angular/common/http';
import { CoreAjaxError, CoreWSError } from '@/classes/errors';
import { CoreInterceptor } from '@/classes/interceptor';
import { CoreWS } from '@/singletons/companions';
import { CoreLogger } from '@/singletons/logger';
import { DemoSite, demoSite } from '@testing/demo-site';
import { setUpClient } from '@testing/client';
import { CoreWSRetryQueue } from './ws/retry-queue';
import type { Fault } from '../../../demo-site/commands';

const REST = '/webservice/rest/server.php';

describe('CoreWSProvider', () => {
  setUpClient();

  let demo: DemoSite;
  let options: { siteUrl: string; wsToken: string };

  beforeEach(async () => {
    demo = demoSite();
    options = { siteUrl: demo.url, wsToken: (await demo.signIn()).token };
  });

  const call = (method: string, data = {}): Promise<unknown> => CoreWS.instance.call(method, data, { ...options });

  it('turns arguments into the texts that sites expect', () => {
    const data = { a: true, b: 2.5, c: null, tavlinwssettingfilter: false, d: [true, null, 'x'], e: { f: 1 } };
    expect(CoreWS.instance.convertValuesToString(data)).toEqual({
      a: '1',
      b: '2.5',
      tavlinwssettingfilter: 'false',
      d: ['1', 'x'],
      e: { f: '1' },
    });
  });

  it('leaves out what a site cannot store, but never sends a text that became blank', () => {
    // The crab goes but the space before it stays, since nothing is trimmed. In the next line a
    // lone space is left, and one such text deep in a list makes the whole result null.
    expect(CoreWS.instance.convertValuesToString({ text: 'Über uns 🦀' }, true)).toEqual({ text: 'Über uns ' });
    expect(CoreWS.instance.convertValuesToString({ list: [{ text: '🦀 ' }] }, true)).toBeNull();
  });

  it('writes lists and records as fields of a form', () => {
    // Null and the empty list write no field at all. `half` is one half of a surrogate pair, for
    // which a bare `encodeURIComponent` would throw; it goes out as U+FFFD, which is EF BF BD in
    // UTF-8.
    const data = { a: ['x', 'y'], b: { c: 'd e' }, none: null, empty: [], half: '\ud83e' };
    expect(CoreInterceptor.serialize(data)).toBe('a%5B0%5D=x&a%5B1%5D=y&b%5Bc%5D=d%20e&half=%EF%BF%BD');
  });

  it('gives the answer of a function', async () => {
    await expect(call('core_webservice_get_site_info')).resolves.toMatchObject({ username: 'student' });
  });

  it('fails with the error record of the site', async () => {
    await demo.control({ removeTokens: 'student' });
    const error = await call('core_webservice_get_site_info').catch((reason: unknown) => reason);
    expect(error).toBeInstanceOf(CoreWSError);
    expect(error).toMatchObject({ errorcode: 'invalidtoken' });
  });

  // The rows fail at different steps: the page and the cut answer are no JSON, `checkReply` stops
  // the missing content, and the last two fail as requests. None is a 429, so no retry queue steps
  // in.
  it.each<[string, Fault, string]>([
    ['a page of another program', { kind: 'html' }, "isn't responding"],
    ['no content', { kind: 'empty' }, "isn't responding"],
    ['half an answer', { kind: 'cut' }, "isn't responding"],
    ['a broken server', { kind: 'status', status: 503 }, "isn't responding"],
    ['a closed connection', { kind: 'refuse' }, "isn't responding"],
  ])('says that the site cannot be reached when it gets %s', async (_, fault, message) => {
    await demo.control({ faults: [{ ...fault, path: REST, times: 0 }] });
    await expect(call('core_webservice_get_site_info')).rejects.toThrow(message);
  });

  // The last column is the result or a piece of the error message. '12abc' must fail although
  // `parseInt` would read 12 from it, and an error record must be noticed even where a text is
  // expected.
  it.each<[string, 'number' | 'boolean' | 'string', unknown]>([
    ['0', 'number', 0],
    [' 12 ', 'number', 12],
    ['12abc', 'number', 'answer that the app'],
    ['false', 'boolean', false],
    ['True', 'boolean', 'answer that the app'],
    ['plain', 'string', 'plain'],
    ['{"exception":"x","errorcode":"invalidtoken","message":"Invalid token"}', 'string', 'Invalid token'],
    ['{"exception":"x","errorcode":"invalidtoken","message":"Invalid token"}', 'number', 'Invalid token'],
  ])('reads %j as the %s that a function answers with', async (text, typeExpected, expected) => {
    const { checkReply } = await import('./ws/reply');
    const { CoreLogger } = await import('@/singletons/logger');
    const read = (): unknown =>
      checkReply(text, { method: 'x', type: typeExpected, responseExpected: true }, CoreLogger.getInstance('Test'));
    // A text that differs from the input is a piece of a message; 'plain' equals its input and so
    // counts as a result.
    if (typeof expected === 'string' && expected !== text) {
      expect(read).toThrow(expected);
    } else {
      expect(read()).toBe(expected);
    }
  });

  describe('when a site is overloaded', () => {
    beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
    afterEach(() => void vi.useRealTimers());

    /** Waits for the site itself, since the clock stands still. */
    const restCalls = async (site: DemoSite, count: number): Promise<string[]> => {
      // Needs no pause, as each question is itself a round trip. Calls beyond `count` are returned
      // too, so the length shows a surplus; a `count` of 0 gives the present state at once.
      for (;;) {
        const calls = (await site.requests()).filter(({ path }) => path === REST);
        if (calls.length >= count) {
          return calls.map(({ functions }) => functions[0].name);
        }
      }
    };

    it('holds the calls to it, and to no other site, for as long as it asks, then sends them one by one', async () => {
      const other = demoSite();
      const otherOptions = { siteUrl: other.url, wsToken: (await other.signIn()).token };
      await demo.control({ faults: [{ kind: 'overload', retryAfter: 120 }] });

      const first = call('core_webservice_get_site_info');
      await restCalls(demo, 1);
      // The request has reached the site, but its refusal may still be on the way back. A timer
      // shows that the queue has it; without this wait `second` could be sent at once instead of
      // being held.
      await vi.waitUntil(() => vi.getTimerCount() > 0, { interval: 1 }).catch(() => undefined);
      const second = call('tool_mobile_get_config');
      await expect(CoreWS.instance.call('tool_mobile_get_config', {}, otherOptions)).resolves.toHaveProperty(
        'settings',
      );

      vi.advanceTimersByTime(119_000);
      expect(await restCalls(demo, 1)).toHaveLength(1);

      // About 120.2 of the 120 seconds have now passed. One held call has gone out, which makes
      // two requests; a third would mean that both left together.
      vi.advanceTimersByTime(1_200);
      expect(await restCalls(demo, 2)).toHaveLength(2);

      vi.advanceTimersByTime(400);
      await expect(first).resolves.toMatchObject({ username: 'student' });
      await expect(second).resolves.toHaveProperty('settings');
    });

    it.each([
      ['asks for an hour', 3600, 1],
      ['stays so', 1, 5],
    ])('tells the user when it %s', async (_, retryAfter, tries) => {
      await demo.control({ faults: [{ kind: 'overload', retryAfter, times: 0 }] });
      const outcome = call('core_webservice_get_site_info').catch(String);
      // Steps through the waits: with 5 tries four rounds of 1.2 seconds, with 1 try none, since
      // the hour is refused without waiting.
      for (let tried = 1; tried < tries; tried++) {
        await restCalls(demo, tried);
        await vi.waitUntil(() => vi.getTimerCount() > 0, { interval: 1 });
        vi.advanceTimersByTime(retryAfter * 1000 + 200);
      }
      expect(await outcome).toContain('very busy');
      expect(await restCalls(demo, 0)).toHaveLength(tries);
    });

    it('tells it within half a minute to all who wait', async () => {
      const refusal = new HttpErrorResponse({ status: 429 });
      // Each sending ends in a new refusal without a `Retry-After`, so the calls go round until
      // the queue gives up. The callback may name `queue` because it runs after the assignment.
      const queue: CoreWSRetryQueue<{ refusals: number }> = new CoreWSRetryQueue(
        (refused) => queue.addOverloaded(refused, refusal),
        CoreLogger.getInstance('test'),
      );
      const outcomes = Array.from({ length: 12 }, () => queue.addOverloaded({ refusals: 0 }, refusal).catch(String));
      await vi.advanceTimersByTimeAsync(30_000);
      for (const outcome of await Promise.all(outcomes)) {
        expect(outcome).toContain('very busy');
      }
    });
  });

  it('waits for the answer of a blocking call', async () => {
    const ask = (method = 'tool_mobile_get_config'): unknown => CoreWS.instance.syncCall(method, {}, { ...options });
    expect(ask()).toHaveProperty('settings');
    expect(() => ask('core_no_such_function')).toThrow(CoreWSError);
    // Here the text of the site's answer becomes the message, whereas `call` replaces it with a
    // general one.
    await demo.control({ faults: [{ kind: 'status', status: 500 }] });
    expect(() => ask()).toThrow('The server has a problem');
  });

  describe('AJAX calls', () => {
    it('need no token, and equal ones share a request', async () => {
      const ask = (): Promise<unknown> =>
        CoreWS.instance.callAjax('tool_mobile_get_public_config', {}, { siteUrl: demo.url });
      const answers = await Promise.all([ask(), ask()]);
      expect(answers).toEqual([answers[0], expect.objectContaining({ sitename: 'Harbour School' })]);

      const ajax = async (): Promise<number> =>
        (await demo.requests()).filter(({ path }) => path.startsWith('/lib/ajax/')).length;
      // The two calls overlapped and shared one request. The next starts after their outcome, so
      // it is sent anew: outcomes are shared, not cached.
      expect(await ajax()).toBe(1);
      await ask();
      expect(await ajax()).toBe(2);
    });

    it('tell a site without them from one that has a problem', async () => {
      // The faults are used up in order, one for each request: the 404 gives -1, the 500 gives 0.
      await demo.control({
        faults: [
          { kind: 'status', status: 404, path: '/lib/ajax' },
          { kind: 'status', status: 500, path: '/lib/ajax' },
        ],
      });
      const available = (): Promise<unknown> =>
        CoreWS.instance
          .callAjax('tool_mobile_get_public_config', {}, { siteUrl: demo.url })
          .catch((error: unknown) => error instanceof CoreAjaxError && error.available);
      expect(await available()).toBe(-1);
      expect(await available()).toBe(0);
    });
  });
});
