/*
 * Tests `CoreApp` twice over: in a browser, where a changeable network object and a mocked
 * `navigator.onLine` decide the connection, and inside the native app, once for each system. There
 * the device plug-ins are replaced by subjects that the tests fire and by functions that write
 * their calls into a list. Whatever depends on waiting runs on fake timers, so that ten seconds or
 * a minute pass at once and the limits can be checked to the millisecond.
 */
import { Subject } from 'rxjs';
import { DeviceKeyboard } from '@/device/keyboard';
import { ConnectionType, DeviceNetwork } from '@/device/network';
import { DeviceStatusBar } from '@/device/status-bar';
import { CoreApp } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { Platform } from '@/singletons/platform';
import { setUpClient } from '@testing/client';
import { nativeApp } from '@testing/device';

describe('in a browser', () => {
  // The injector hands out this same object, so a test changes the reported connection by setting
  // `type` on it.
  const network: { type?: ConnectionType } = {};
  setUpClient({ provide: DeviceNetwork, useValue: network });
  afterEach(() => vi.restoreAllMocks());

  // Each row holds the device's type, the browser's word and the result. The browser decides only
  // where the device says nothing, "none" or "unknown"; a type such as "wifi" wins even over a
  // browser that is offline.
  it.each<[ConnectionType | undefined, boolean, { online: boolean; limited: boolean; wifi: boolean }]>([
    [undefined, true, { online: true, limited: false, wifi: true }],
    [undefined, false, { online: false, limited: false, wifi: false }],
    // The device is wrong at times; the browser then knows better.
    ['none', true, { online: true, limited: false, wifi: true }],
    ['unknown', false, { online: false, limited: false, wifi: false }],
    ['wifi', false, { online: true, limited: false, wifi: true }],
    ['ethernet', true, { online: true, limited: false, wifi: true }],
    ['cellular', true, { online: true, limited: true, wifi: false }],
    ['4g', true, { online: true, limited: true, wifi: false }],
  ])('a connection of type %s, with the browser online: %s', (type, browserOnline, expected) => {
    network.type = type;
    vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(browserOnline);

    const app = CoreApp.instance;
    expect({ online: app.isOnline(), limited: app.isNetworkAccessLimited(), wifi: app.isWifi() }).toEqual(expected);

    // Being forced offline outweighs every row, including those that were online just before.
    app.setForceOffline(true);
    expect([app.isOnline(), app.isWifi()]).toEqual([false, false]);
  });

  describe('the wait for a sign-on', () => {
    beforeEach(() => vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] }));
    afterEach(() => vi.useRealTimers());

    // A promise can't be asked whether it has settled. The callback sets a flag instead, and
    // advancing by 0 ms lets the pending callbacks run before the flag is read.
    async function hasEnded(wait: Promise<void>): Promise<boolean> {
      let ended = false;
      void wait.then(() => (ended = true));
      await vi.advanceTimersByTimeAsync(0);
      return ended;
    }

    it('ends when the sign-on does, or after ten seconds', async () => {
      const app = CoreApp.instance;
      // Without a sign-on under way there is nothing to wait for.
      expect(await hasEnded(app.waitForSSOAuthentication())).toBe(true);

      app.startSSOAuthentication();
      const first = app.waitForSSOAuthentication();
      expect(await hasEnded(first)).toBe(false);
      app.finishSSOAuthentication();
      expect(await hasEnded(first)).toBe(true);
      expect(app.isSSOAuthenticationOngoing()).toBe(false);

      app.startSSOAuthentication();
      const second = app.waitForSSOAuthentication();
      // Nobody finishes this sign-on: the time limit both releases the waiter and ends the ongoing
      // state.
      await vi.advanceTimersByTimeAsync(10000);
      expect(await hasEnded(second)).toBe(true);
      expect(app.isSSOAuthenticationOngoing()).toBe(false);
    });

    it('is not cut short by an earlier sign-on, whose waiters are released too', async () => {
      const app = CoreApp.instance;
      app.startSSOAuthentication();
      const first = app.waitForSSOAuthentication();
      await vi.advanceTimersByTimeAsync(6000);
      app.startSSOAuthentication();
      const second = app.waitForSSOAuthentication();

      // Now at 11 s: the first sign-on's limit, at 10 s, has passed, while the second began at 6 s
      // and has until 16 s. The old timer may release its own waiters but must not end the newer
      // sign-on.
      await vi.advanceTimersByTimeAsync(5000);
      expect(await hasEnded(first)).toBe(true);
      expect(await hasEnded(second)).toBe(false);
      expect(app.isSSOAuthenticationOngoing()).toBe(true);
    });
  });

  it('keeps a redirect until it is cleared', () => {
    const app = CoreApp.instance;
    app.storeRedirect('site1', '/main/more', { courseId: 3 });
    expect(app.getRedirect()).toMatchObject({ siteId: 'site1', page: '/main/more', params: { courseId: 3 } });
    expect(Date.now() - app.getRedirect().timemodified!).toBeLessThan(20000);

    // Stored text that can't be parsed counts as no redirect and must not throw.
    localStorage.setItem('CoreRedirectParams', '{broken');
    expect(app.getRedirect()).toEqual({});

    // Empty strings come back as undefined, so callers need to check for one kind of absence only.
    app.storeRedirect('', '', {});
    expect(app.getRedirect()).toMatchObject({ siteId: undefined, page: undefined, params: {} });
  });

  it('takes a back-button action off once', () => {
    const off = CoreApp.instance.registerBackButtonAction(() => undefined);
    // The result tells whether the action was still registered, so a second call does no harm.
    expect([off(), off()]).toEqual([true, false]);
  });

  it('knows which main menu is open', () => {
    const app = CoreApp.instance;
    // Each call gives a new id, by which the menus are told apart.
    const [first, second] = [app.getMainMenuId(), app.getMainMenuId()];
    app.setMainMenuOpen(first, true);
    expect(app.isMainMenuOpen()).toBe(true);
    app.setMainMenuOpen(second, true);
    // The new menu opens before the old one closes, so closing the old one must not mark the new
    // one as closed.
    app.setMainMenuOpen(first, false);
    expect(app.isMainMenuOpen()).toBe(true);
    app.setMainMenuOpen(second, false);
    expect(app.isMainMenuOpen()).toBe(false);
  });
});

describe.each(['android', 'ios'] as const)('inside the native app on %s', (system) => {
  const didShow = new Subject<number>();
  const didHide = new Subject<void>();
  const willShow = new Subject<number>();
  let calls: string[];
  // Reads `calls` only when it is called: the replacements are built once, but each test gets a
  // fresh list.
  const note =
    (call: string) =>
    (value?: unknown): void =>
      void calls.push(value === undefined ? call : `${call} ${value}`);

  setUpClient(
    nativeApp(system),
    {
      provide: DeviceKeyboard,
      useValue: {
        show: note('show'),
        hide: note('hide'),
        onKeyboardWillShow: () => willShow,
        onKeyboardDidShow: () => didShow,
        // Never fires: the tests report hiding through `didHide` alone.
        onKeyboardWillHide: () => new Subject(),
        onKeyboardDidHide: () => didHide,
      },
    },
    {
      provide: DeviceStatusBar,
      useValue: {
        overlaysWebView: note('overlay'),
        backgroundColorByHexString: note('background'),
        styleLightContent: note('light'),
        styleDefault: note('default'),
      },
    },
  );
  beforeEach(() => (calls = []));

  it('follows the keyboard', () => {
    const app = CoreApp.instance;
    const heights: unknown[] = [];
    const observer = CoreEvents.on(CoreEvents.KEYBOARD_CHANGE, (height) => heights.push(height));
    // The announcement only marks the keyboard as opening; it counts as visible once it has been
    // shown.
    willShow.next(0);
    expect([app.isKeyboardOpening(), app.isKeyboardVisible()]).toEqual([true, false]);
    didShow.next(300);
    expect([app.isKeyboardOpening(), app.isKeyboardVisible()]).toEqual([false, true]);
    expect(document.body.classList.contains('keyboard-is-open')).toBe(true);
    didHide.next();
    expect(app.isKeyboardVisible()).toBe(false);
    expect(document.body.classList.contains('keyboard-is-open')).toBe(false);
    // Only completed changes are sent, with 0 for hidden; the announcement adds no entry.
    expect(heights).toEqual([300, 0]);
    observer.off();

    app.openKeyboard();
    // On iOS the call doesn't reach the plug-in at all.
    expect(calls).toEqual(system === 'android' ? ['show'] : []);
  });

  it('colours the status bar', () => {
    CoreApp.instance.setStatusBarColor();
    // The order counts too. Android gets a darker shade and no overlay call; iOS first stops the
    // bar from lying over the page.
    const colored =
      system === 'android' ? ['background #a2460a', 'light'] : ['overlay false', 'background #b8500b', 'light'];
    expect(calls).toEqual(colored);
  });

  it('knows where to get an app', () => {
    const stores = { android: 'org.app', ios: 'id1', mobile: 'https://m', default: 'https://d' };
    expect(CoreApp.instance.getAppStoreUrl(stores)).toMatch(
      system === 'android' ? /^market:\/\/details\?id=org\.app$/ : /^itms-apps:\/\/[^/]+\/app\/id1$/,
    );
    // Without an entry for the system itself, `mobile` comes before `default`.
    expect(CoreApp.instance.getAppStoreUrl({ mobile: 'https://m', default: 'https://d' })).toBe('https://m');
    expect(CoreApp.instance.getAppStoreUrl({ default: 'https://d' })).toBe('https://d');
  });

  it('waits for the user to come back, but no longer than told', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
    const ended: string[] = [];
    void CoreApp.instance.waitForResume().then(() => ended.push('without limit'));
    void CoreApp.instance.waitForResume(500).then(() => ended.push('500 ms'));
    // One millisecond short of the limit, both must still be waiting.
    await vi.advanceTimersByTimeAsync(499);
    expect(ended).toEqual([]);
    await vi.advanceTimersByTimeAsync(1);
    expect(ended).toEqual(['500 ms']);

    // Even a minute without a resume must not end the wait that has no limit.
    await vi.advanceTimersByTimeAsync(60_000);
    expect(ended).toEqual(['500 ms']);
    // The cast makes it possible to send the event as the device would.
    (Platform.instance.resume as Subject<void>).next();
    await vi.advanceTimersByTimeAsync(0);
    expect(ended).toEqual(['500 ms', 'without limit']);
    vi.useRealTimers();
  });
});
