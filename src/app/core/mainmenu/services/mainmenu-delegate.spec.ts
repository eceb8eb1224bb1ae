/*
 * Runs the real delegate against a demo site on which one entry is disabled. Each test registers
 * made-up handlers, waits for the update and reads the list that the delegate then holds. Covered
 * are order and exclusion, the choice of tabs, badges that change later, and a logout in the
 * middle of an update.
 */
import { firstValueFrom } from 'rxjs';
import { CoreSites } from '@/singletons/companions';
import { demoSite } from '@testing/demo-site';
import { setUpClient } from '@testing/client';
import { eventually } from '@testing/eventually';
import { CoreHomeMainMenuHandler } from '../handlers/home';
import { CoreMainMenu } from './mainmenu';
import { CoreMainMenuHandler, CoreMainMenuHandlerData, CoreMainMenuHandlers } from './mainmenu-delegate';

/**
 * The record is made once and returned at every call, so a test can change it afterwards through
 * getDisplayData().
 */
function handler(name: string, priority?: number, more: Partial<CoreMainMenuHandlerData> = {}): CoreMainMenuHandler {
  const data = { icon: 'fa-star', title: name, page: name, class: '', ...more };
  return { name, priority, isEnabled: () => true, getDisplayData: () => data };
}

describe('the entries of the main menu', () => {
  setUpClient();

  beforeEach(async () => {
    const demo = demoSite();
    // The delegate's prefix followed by a handler's name: this disables the handler called
    // "forbidden".
    await demo.control({ settings: { config: { tool_mobile_disabledfeatures: 'CoreMainMenuDelegate_forbidden' } } });
    const { token, privatetoken } = await demo.signIn();
    await CoreSites.instance.newSite(demo.url, token, privatetoken);
    // The disabled features are read from the stored config, so no test may begin before it is
    // there.
    await eventually(() => expect(CoreSites.instance.getCurrentSite()?.getStoredConfig()).toBeDefined());
  });

  const register = async (...handlers: CoreMainMenuHandler[]): Promise<void> => {
    handlers.forEach((entry) => CoreMainMenuHandlers.instance.registerHandler(entry));
    await CoreMainMenuHandlers.instance.updateHandlers();
  };
  // The delegate replays its latest list to a new subscriber, so this doesn't wait for a further
  // change.
  const names = async (): Promise<string[]> =>
    (await firstValueFrom(CoreMainMenuHandlers.instance.getHandlers())).map(({ name }) => name);

  it('stand in the order of their priorities, without those that the site forbids or that fail', async () => {
    const broken = { ...handler('broken', 2000), isEnabled: () => Promise.reject(new Error('no')) };
    // "first" and "second" share priority 300 and keep the order of registration; "last" has none
    // and counts as 0. The two with higher priorities must be missing.
    await register(handler('last'), handler('first', 300), handler('forbidden', 900), broken, handler('second', 300));
    expect(await names()).toEqual(['first', 'second', 'last']);
    // A name that is taken is refused, whatever the priority.
    expect(CoreMainMenuHandlers.instance.registerHandler(handler('first', 5000))).toBe(false);
  });

  it('are the tabs, as far as they want and fit', async () => {
    // With priority 2000 "onlyMore" would lead the list, yet it must not use up a tab.
    await register(new CoreHomeMainMenuHandler(), handler('onlyMore', 2000, { onlyInMore: true }), handler('other'));
    const tabs = await CoreMainMenu.instance.getCurrentMainMenuHandlers();
    expect(tabs.map(({ page }) => page)).toEqual(['home', 'other']);
    expect(await CoreMainMenu.instance.isCurrentMainMenuHandler('onlyMore')).toBe(false);
  });

  it('keep the records of their handlers, so that a badge can change at any time', async () => {
    const entry = handler('messages', 1, { badge: '' });
    await register(entry);
    const [shown] = await firstValueFrom(CoreMainMenuHandlers.instance.getHandlers());
    // Changes the handler's own record after the list was published; the shown one must follow
    // without another update.
    entry.getDisplayData().badge = 3;
    expect(shown.badge).toBe(3);
  });

  it('go with the site, also when an update is still running', async () => {
    let answer!: (enabled: boolean) => void;
    const slow = { ...handler('slow'), isEnabled: () => new Promise<boolean>((resolve) => (answer = resolve)) };
    const update = register(handler('first'), slow);
    // The update now hangs on the slow handler, so the logout surely falls in between.
    await eventually(() => expect(answer).toBeDefined());
    await CoreSites.instance.logout();
    answer(true);
    await update;
    // The late answer must not bring back the entries that the logout cleared.
    expect(await names()).toEqual([]);
    expect(CoreMainMenuHandlers.instance.areHandlersLoaded()).toBe(false);
  });
});
