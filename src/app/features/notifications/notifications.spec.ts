/*
 * Tests how the text of a notification is formatted, and then the list and the settings page in a
 * real browser page against a demo site. Each test of the pages signs in to a fresh demo site,
 * opens a route and acts through the visible buttons and switches. What it expects is checked on
 * the screen, at the site or both. Faults and changes made elsewhere are asked of the demo site,
 * and pushes come from a fake device.
 */
import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';
import { page } from 'vitest/browser';
import { CoreContentLinksDelegate } from '@/core/content-links/services/delegate';
import { DevicePush, DevicePushNotification } from '@/device/push';
import { AddonMessageOutputModule } from '@/features/messageoutput/messageoutput.module';
import { AddonPushNotifications, AddonPushNotificationsDelegate } from '@/features/pushnotifications';
import { CoreInit, CoreNavigator, CoreSites } from '@/singletons/companions';
import { setUpClient, withFeatures } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { AddonNotificationsModule, NOTIFICATIONS_ROUTES } from './notifications.module';
import { AddonNotificationsHelper } from './services/notification-text';
import { AddonNotifications, AddonNotificationsProvider } from './services/notifications';

describe('the text of a notification', () => {
  setUpClient();
  const formatText = (texts: Parameters<typeof AddonNotificationsHelper.instance.formatText>[0]) =>
    AddonNotificationsHelper.instance.formatText(texts);

  // Markup is escaped, and all three kinds of line ending become `<br>`. A line of dashes alone
  // vanishes, which leaves two breaks in a row, while the dashes within "four---five" stay. A link
  // ends before a quote, and the bracket and full stop after an address stay outside it. A missing
  // text gives an empty one.
  it.each([
    ['Ada <ada@school.example> & a<b', 'Ada &lt;ada@school.example&gt; &amp; a&lt;b'],
    ['one\r\ntwo\rthree\n----------\nfour---five', 'one<br>two<br>three<br><br>four---five'],
    [
      'See <https://x.example/a?b=1&c="2">, or (https://y.example/).',
      'See &lt;<a href="https://x.example/a?b=1&amp;c=">https://x.example/a?b=1&amp;c=</a>&quot;2&quot;&gt;, or (<a href="https://y.example/">https://y.example/</a>).',
    ],
    [undefined, ''],
  ])('stands there as it was written: %j', (mobiletext, expected) => {
    expect(formatText({ mobiletext, component: 'mod_forum', eventtype: 'posts' }).mobiletext).toBe(expected);
  });

  // The same data is formatted twice with only the component changed: the forum digest gives its
  // full HTML, dashes included, and the other component gives the short text "x".
  it('is the whole message only for digests of forums', () => {
    const fullmessagehtml = '<p>--------</p>\n';
    const digest = { component: 'mod_forum', eventtype: 'digests', mobiletext: 'x', fullmessagehtml };
    expect(formatText(digest)).toEqual({ displayfullhtml: true, mobiletext: fullmessagehtml });
    expect(formatText({ ...digest, component: 'other' }).mobiletext).toBe('x');
  });
});

describe('notifications', () => {
  // Shared by the fake device below, so that a test can let a push arrive by calling `next`.
  const arrivals = new Subject<DevicePushNotification>();
  // `register` gives a stream that never emits, so the device never gets a push id. The last test
  // relies on that.
  class Phone extends DevicePush {
    register = () => new Subject<string>();
    notifications = () => arrivals;
    createChannel = async () => undefined;
    setBadge = async () => undefined;
  }
  setUpClient(
    withFeatures(AddonNotificationsModule, AddonMessageOutputModule),
    ...providePages([{ path: 'home', children: NOTIFICATIONS_ROUTES }]),
    { provide: DevicePush, useClass: Phone },
  );

  let demo: DemoSite;
  // Must run first in each test of this group, since `demo` is set only here.
  const start = async (): Promise<void> => {
    demo = demoSite();
    await signIn(demo);
  };
  const button = (name: string) => page.getByRole('button', { name });

  it('are read when what they are about was opened, or all at once', async () => {
    await start();
    const open = vi.fn();
    // Takes links to assignments, so that "View" on such a notification calls the spy instead of
    // opening a page.
    TestBed.inject(CoreContentLinksDelegate).registerHandler({
      name: 'Test',
      handles: (url) => url.includes('/mod/assign/'),
      isEnabled: () => true,
      getActions: () => [{ action: open }],
    });
    await openPages('/home/notifications');
    expect(await AddonNotifications.instance.getUnreadNotificationsCount()).toBe(2);
    await button('View').first().click();
    // The page marks a notification as read without waiting for the site, so the count is polled
    // until it falls from 2 to 1.
    await eventually(async () => expect(await AddonNotifications.instance.getUnreadNotificationsCount()).toBe(1));
    expect(open).toHaveBeenCalled();

    await button('Mark all as read').click();
    await expect.element(button('Mark all as read')).not.toBeInTheDocument();
    await expect.element(page.getByRole('img', { name: 'Unread' })).not.toBeInTheDocument();
    expect(await AddonNotifications.instance.getUnreadNotificationsCount()).toBe(0);
  });

  it('that come while one reads further down leave everything in its place', async () => {
    await start();
    await openPages('/home/notifications');
    const cards = () => [...document.querySelectorAll('ion-card')];
    // Each attempt scrolls to the last card, which makes the list load more, until there are more
    // cards than one page holds.
    await eventually(() => {
      cards().at(-1)?.scrollIntoView();
      expect(cards().length).toBeGreaterThan(AddonNotificationsProvider.LIST_LIMIT);
    });
    const before = cards().length;
    const request = { userid: '11', requesteduserid: '3' };
    await demo.elsewhere('sam', 'core_message_create_contact_request', request);
    // The push has no text of its own. It only tells the list to look again, so the name expected
    // below must have come from the site.
    TestBed.inject(AddonPushNotificationsDelegate).received({ title: '', message: '' });
    await eventually(() => expect(cards()[0].textContent).toContain('Sam Li'));
    // Exactly one more card: the further pages that were loaded before must not be dropped when
    // the newest one is fetched again.
    expect(cards()).toHaveLength(before + 1);
  });

  // Gives the names of the ways of sending that are switched on at the site for the first
  // notification of the first component, in one of its two states.
  const chosen = async (state: 'loggedin' | 'loggedoff') => {
    const { components } = await AddonNotifications.instance.getNotificationPreferences({ readingStrategy: 2 });
    const [{ processors }] = components[0].notifications;
    return processors.filter((processor) => processor[state].checked).map(({ name }) => name);
  };
  const toggle = (name: string) => page.getByRole('switch', { name }).first();

  it('come as the user has chosen, also when the switches are tapped quickly or the site is slow', async () => {
    await page.viewport(1024, 768);
    await start();
    // Slow saving makes the second tap come while the first is still on its way. Both lists
    // expected below contain `airnotifier`, so neither change may overwrite the other.
    await demo.control({ faults: [{ kind: 'slow', function: 'core_user_update_user_preferences', delay: 700 }] });
    await openPages('/home/notification-settings');
    const online = toggle('Assignment notifications, Online');
    await online.click();
    await toggle('Assignment notifications, Offline').click();
    await expect.element(online).toBeChecked();
    await eventually(async () => {
      expect(await chosen('loggedin')).toEqual(['popup', 'email', 'airnotifier']);
      expect(await chosen('loggedoff')).toEqual(['popup', 'email', 'airnotifier']);
    });

    // This time saving fails. Once the message is closed, the switch must be back on, as it was
    // before the tap.
    await demo.control({ faults: [{ kind: 'error', function: 'core_user_update_user_preferences' }] });
    await online.click();
    await button('OK').click();
    await expect.element(online).toBeChecked();
  });

  it('come as the user has chosen meanwhile in a browser, and as the site has it when its answer gets lost', async () => {
    await page.viewport(1024, 768);
    await start();
    await openPages('/home/notification-settings');
    const online = toggle('Assignment notifications, Online');
    await expect.element(online).toBeVisible();
    const { components } = await AddonNotifications.instance.getNotificationPreferences();
    const key = components[0].notifications[0].preferencekey;
    // Changes the choice at the site while the page still shows the old one: online, only `email`
    // is left.
    await demo.elsewhere('student', 'core_user_update_user_preferences', {
      'preferences[0][type]': `${key}_loggedin`,
      'preferences[0][value]': 'email',
    });
    // The site carries out the change, but its answer never arrives.
    await demo.control({ faults: [{ kind: 'lost', function: 'core_user_update_user_preferences' }] });
    await online.click();
    // `popup` must be missing here. If the page had built its change on the preferences it showed,
    // it would have brought back what was switched off in the browser.
    await eventually(async () => expect(await chosen('loggedin')).toEqual(['email', 'airnotifier']));
    await expect.element(online).toBeEnabled();
    await expect.element(online).toBeChecked();
    // The change did reach the site, so the user must not be told of a failure.
    expect(document.querySelector('ion-alert')).toBe(null);
  });

  it('can be chosen after a failure, which stands in their place', async () => {
    await start();
    // The message of the fault has to stand in the page itself, and a successful second attempt
    // has to replace it with the preferences.
    await demo.control({ faults: [{ kind: 'error', function: 'core_message_get_user_notification_preferences' }] });
    await openPages('/home/notification-settings');
    await expect.element(page.getByText('This fault was asked for')).toBeVisible();
    await button('Try again').click();
    await expect.element(page.getByText('Assignment notifications').first()).toBeVisible();
    await expect.element(button('Try again')).not.toBeInTheDocument();
  });

  it('can be chosen too where the site reaches no devices', async () => {
    await start();
    // The page first looks for the way that sends to devices. Without it, another one has to be
    // shown, and no error.
    await demo.control({ settings: { pushNotifications: false } });
    await openPages('/home/notification-settings');
    await expect.element(page.getByText('Assignment notifications').first()).toBeInTheDocument();
    expect(document.querySelector('ion-alert')).toBe(null);
  });

  it('that the app has no page for are in the list, in the account that they are for', async () => {
    await start();
    const site = CoreSites.instance.getCurrentSiteId();
    await openPages('/home/notification-settings');
    // Keeps the app from really moving to another page; only the redirect is of interest here.
    const push = vi.spyOn(CoreNavigator.instance, 'push').mockResolvedValue(true);
    expect(AddonPushNotifications.instance.getPushId()).toBe('');
    const { CoreLoginHelper } = await import('@/core/login/services/helper');
    // Has to be in place before the push arrives, or the real redirect would run.
    const redirect = vi.spyOn(CoreLoginHelper.instance, 'redirect').mockResolvedValue();
    CoreInit.instance.executeInitProcesses();
    // The data names a site but nothing to open, so the tap is expected to lead to the list, in
    // the account of that site.
    arrivals.next({ title: 'Fire drill', data: { site }, tapped: true });
    await eventually(() => expect(redirect).toHaveBeenCalledWith('AddonNotificationsListPage', undefined, site));
    push.mockRestore();
  });
});
