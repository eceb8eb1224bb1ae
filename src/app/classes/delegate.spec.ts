/*
 * Checks how a handler registry decides which handlers are enabled, and when it publishes the
 * result. A small registry records the enabled keys at each publication, so the tests can see both
 * the outcome and the number of updates. Most of them sign in to a demo site, register handlers
 * before or after that, and hold back answers to put updates in a certain order.
 */
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { CoreDelegate, CoreDelegateHandler } from './delegate';

interface Handler extends CoreDelegateHandler {
  greet?(name: string): string;
}

class Registry extends CoreDelegate<Handler> {
  protected override readonly featurePrefix = 'Registry_';
  protected override readonly defaultHandler: Handler = {
    name: 'default',
    isEnabled: () => true,
    greet: (name) => `Hello ${name}`,
  };

  /**
   * One entry for each publication. The base constructor only plans its update as a microtask, so
   * this field is set before the first entry arrives.
   */
  published: string[][] = [];

  override updateData(): void {
    // A copy, because the map goes on changing with later updates.
    this.published.push([...this.enabledHandlers.keys()]);
  }

  greet(handler: string, name: string): string | undefined {
    return this.executeFunctionOnEnabled(handler, 'greet', [name]);
  }
}

describe('a handler registry', () => {
  setUpClient();

  let site: DemoSite;
  let registry: Registry;

  async function signIn(username = 'student'): Promise<void> {
    const { token, privatetoken } = await site.signIn(username);
    await CoreSites.instance.newSite(site.url, token, privatetoken);
  }

  beforeEach(() => {
    site = demoSite();
    registry = new Registry('Registry');
  });

  it('finds out what works on the site when somebody signs in', async () => {
    // The site names a handler by prefix and name, so 'Registry_' and 'off' disable the second
    // handler although it says yes.
    await site.control({ settings: { config: { tool_mobile_disabledfeatures: 'x,Registry_off' } } });
    registry.registerHandler({ name: 'on', isEnabled: async () => true, greet: (name) => `Ahoy ${name}` });
    registry.registerHandler({ name: 'off', isEnabled: () => true });
    registry.registerHandler({ name: 'no', isEnabled: () => false });
    registry.registerHandler({ name: 'broken', isEnabled: () => Promise.reject(new Error('broken')) });
    // The key is taken: the first handler stays, which is why 'on' still answers with Ahoy below.
    expect(registry.registerHandler({ name: 'on', isEnabled: () => false })).toBe(false);

    await signIn();
    await eventually(() => expect(registry.published.at(-1)).toEqual(['on']));
    // A handler that isn't enabled is passed over, and the default one greets in its place.
    expect([registry.greet('on', 'Maya'), registry.greet('off', 'Maya')]).toEqual(['Ahoy Maya', 'Hello Maya']);
    expect([registry.getHandlerName('on'), registry.getHandlerName('off')]).toEqual(['on', '']);
  });

  it('answers for work in the background before anybody has signed in', async () => {
    registry.registerHandler({ name: 'on', isEnabled: () => true });
    expect((await registry.findHandler('on'))?.name).toBe('on');
  });

  it('finds a handler that came a moment ago, and is still finding out whether it works here', async () => {
    await signIn();
    // With the first update over, only the one planned by the registration can find the late
    // handler.
    await registry.handlersInitPromise;
    registry.registerHandler({
      name: 'late',
      isEnabled: () => new Promise((resolve) => setTimeout(resolve, 20, true)),
    });
    expect((await registry.findHandler('late'))?.name).toBe('late');
  });

  it('publishes only what the latest of several updates found', async () => {
    await signIn();
    await registry.handlersInitPromise;
    registry.published = [];
    // Replaced further down: the handler reads the variable at each check, so a new promise holds
    // back the next one.
    let answer = Promise.withResolvers<boolean>();
    registry.registerHandler({ name: 'slow', isEnabled: () => answer.promise });
    // The update that follows a registration has begun.
    await Promise.resolve();
    // An update is recognised by the millisecond of its start. The faked clock puts exactly one
    // between these two, so only the second counts as the latest.
    vi.useFakeTimers({ toFake: ['Date'] });
    const first = registry.updateHandlers();
    vi.advanceTimersByTime(1);
    const second = registry.updateHandlers();
    vi.useRealTimers();
    answer.resolve(true);
    await Promise.all([first, second]);
    // Three updates waited for the same check, the planned one included, and a single one
    // published.
    expect(registry.published).toEqual([['slow']]);

    // Nobody is signed in any more when the answer comes.
    answer = Promise.withResolvers<boolean>();
    const late = registry.updateHandlers();
    await CoreSites.instance.logout();
    answer.resolve(false);
    await late;
    // The late no is dropped since the current site has changed, so the handler remains enabled
    // until the next update.
    expect(registry.hasHandler('slow', true)).toBe(true);

    CoreEvents.trigger(CoreEvents.SITE_UPDATED);
    await expect.poll(() => registry.published.at(-1)).toEqual([]);
  });

  it('knows handlers, and works itself, when they come after somebody has signed in', async () => {
    const announced = Promise.withResolvers<unknown>();
    CoreEvents.on(CoreEvents.LOGIN, announced.resolve);
    await signIn();
    // From here on no event of the site tells them to look.
    await announced.promise;
    const late = new Registry('Late');
    await late.handlersInitPromise;
    expect(late.published).toEqual([[]]);

    late.registerHandler({ name: 'first', isEnabled: () => true });
    late.registerHandler({ name: 'second', isEnabled: () => true });
    // Both registrations fall into one planned update, so there is no entry with 'first' alone.
    await eventually(() => expect(late.published).toEqual([[], ['first', 'second']]));
  });
});
