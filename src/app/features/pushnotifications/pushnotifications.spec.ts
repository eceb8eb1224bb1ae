/*
 * Tests push notifications with a made-up phone in place of the device's push service. The tests
 * push ids and notifications through the phone's subjects, then check what the demo site has
 * registered, what was opened or heard, and the number on the badge. Most of them touch the push
 * service before using the phone, because that creates it and lets it listen.
 */
import { ReplaySubject, Subject } from 'rxjs';
import { CoreContentLinksDelegate } from '@/core/content-links/services/delegate';
import { DevicePush, DevicePushNotification } from '@/device/push';
import { CoreInit, CoreSites } from '@/singletons/companions';
import { restartClient, setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { AddonPushNotifications, AddonPushNotificationsDelegate } from './index';
import { TestBed } from '@angular/core/testing';

/** A phone: its push service gives ids and brings notifications when the test says so. */
class Phone extends DevicePush {
  /**
   * Remembers the latest id, so a service that subscribes late, for example after a restart, still
   * gets it.
   */
  readonly ids = new ReplaySubject<string>(1);
  /**
   * Keeps nothing: a notification sent before anybody listens is lost.
   */
  readonly arrivals = new Subject<DevicePushNotification>();
  badge = 0;

  register = () => this.ids;
  notifications = () => this.arrivals;
  createChannel = async () => undefined;
  async setBadge(count: number): Promise<void> {
    this.badge = count;
  }
}

describe('push notifications', () => {
  // The factory reads the variable when the service is created, not when it is provided, so each
  // test gets the phone made for it.
  let phone = new Phone();
  setUpClient({ provide: DevicePush, useFactory: () => phone });
  beforeEach(() => void (phone = new Phone()));

  interface SiteDevice {
    id: number;
    pushid: string;
    enable: boolean;
  }
  // Asks the site for the user's devices by way of `elsewhere`, not through the app under test.
  // The device `old-phone` is left out, so that the lists hold only what the test registered.
  const devicesOf = async (demo: DemoSite, username = 'student'): Promise<SiteDevice[]> => {
    const answer = await demo.elsewhere(username, 'message_airnotifier_get_user_devices', { appid: 'x' });
    return (answer as { devices: SiteDevice[] }).devices.filter(({ pushid }) => pushid !== 'old-phone');
  };
  const idsOf = async (...place: Parameters<typeof devicesOf>) =>
    (await devicesOf(...place)).map(({ pushid }) => pushid);

  it('reach this device once for each account, also when its id changes, and no longer when the account is deleted', async () => {
    const push = AddonPushNotifications.instance;
    const demo = demoSite();
    const site = await signIn(demo);
    const devices = (username?: string) => idsOf(demo, username);

    phone.ids.next('first');
    await eventually(async () => expect(await devices()).toEqual(['first']));
    phone.ids.next('second');
    // The whole list is compared: the new id must take the place of the first, not stand beside
    // it.
    await eventually(async () => expect(await devices()).toEqual(['second']));
    expect(push.getPushId()).toBe('second');

    await signIn(demo, 'teacher');
    await eventually(async () => expect(await devices('teacher')).toEqual(['second']));
    // The student's account goes while the teacher is signed in. Only the student's registration
    // may end; the teacher keeps the same id.
    await CoreSites.instance.deleteSite(site.getId());
    await eventually(async () => expect(await devices()).toEqual([]));
    expect(await devices('teacher')).toEqual(['second']);
  });

  it('end with the session where leaving means signing out', async () => {
    const demo = demoSite();
    await demo.control({ settings: { config: { tool_mobile_forcelogout: '1' } } });
    const site = await signIn(demo);
    // Hands the site its configuration with the forced logout, so that it is known when `logout`
    // runs.
    site.setConfig(await site.getConfig());
    // Besides showing that there is no id yet, this creates the push service, which must be
    // listening when the phone sends one.
    expect(AddonPushNotifications.instance.getPushId()).toBe('');
    phone.ids.next('phone');
    await eventually(async () => expect(await idsOf(demo)).toEqual(['phone']));
    await CoreSites.instance.logout();
    await eventually(async () => expect(await idsOf(demo)).toEqual([]));
  });

  it('stay off when the device gets another id', async () => {
    const demo = demoSite();
    await signIn(demo);
    expect(AddonPushNotifications.instance.getPushId()).toBe('');
    phone.ids.next('first');
    await eventually(async () => expect(await devicesOf(demo)).toMatchObject([{ pushid: 'first', enable: true }]));
    const [{ id }] = await devicesOf(demo);
    // Turns the device off at the site, as if from another place; the app itself isn't told.
    await demo.elsewhere('student', 'message_airnotifier_enable_device', { deviceid: `${id}`, enable: '0' });
    phone.ids.next('second');
    // The new id must take over the setting of the old one. Registering it as a fresh device would
    // turn notifications on again.
    await eventually(async () => expect(await devicesOf(demo)).toMatchObject([{ pushid: 'second', enable: false }]));
  });

  it('come to those who listen; a tap opens what it is about, but only for an account of this device', async () => {
    const site = await signIn(demoSite());
    expect(AddonPushNotifications.instance.getPushId()).toBe('');
    const delegate = TestBed.inject(AddonPushNotificationsDelegate);
    const [heard, opened]: string[][] = [[], []];
    delegate.notifications.subscribe(({ title }) => heard.push(title));
    TestBed.inject(CoreContentLinksDelegate).registerHandler({
      name: 'posts',
      handles: (url) => url.includes('/post/'),
      isEnabled: () => true,
      getActions: (_siteIds, url) => [{ action: (siteId) => opened.push(`${siteId} ${url}`) }],
    });

    // Data of a notification about a post, naming this account's site and an address that the
    // handler above accepts.
    const about = (post: number) => ({ site: site.getId(), contexturl: `${site.getURL()}/post/${post}` });
    // Four cases: the first isn't tapped and is only heard; the second is tapped but names an
    // unknown account; the third has data that isn't an object; the fourth is a proper tap. Only
    // post 3 may be opened.
    phone.arrivals.next({ title: 'New post', data: about(1), tapped: false });
    phone.arrivals.next({ title: 'Elsewhere', data: { ...about(2), site: 'deleted' }, tapped: true });
    phone.arrivals.next({ title: 'Broken', data: 'x', tapped: true });
    phone.arrivals.next({ title: 'Reply', data: about(3), tapped: true });
    // The taps came before the app's start processes ran, so the valid one has to be kept until
    // then.
    CoreInit.instance.executeInitProcesses();
    await eventually(() => expect(opened).toEqual([`${site.getId()} ${about(3).contexturl}`]));
    expect(heard).toEqual(['New post']);
  });

  it('are counted for each account, also after a restart', async () => {
    const count = (addon: string, number: number, siteId: string) =>
      AddonPushNotifications.instance.updateAddonCounter(addon, number, siteId);
    await Promise.all([count('messages', 2, 'a'), count('notifications', 3, 'a'), count('messages', 4, 'b')]);
    // A new number replaces the old one of the same addon and account. The badge is then 1 + 3 for
    // `a` and 4 for `b`, which makes 8; adding instead would give 10.
    await count('messages', 1, 'a');
    expect(phone.badge).toBe(8);
    await restartClient();
    // After the restart nobody counts anew, so 1 + 3 must come from what was stored.
    await eventually(() => expect(AddonPushNotifications.instance.getSiteCounter('a')).toBe(4));
    // An account without any counters has 0, not undefined.
    expect(AddonPushNotifications.instance.getSiteCounter('c')).toBe(0);
  });
});
