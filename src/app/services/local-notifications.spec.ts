/*
 * Runs the notification service against a fake device, once as in a browser and once as on
 * Android. The tests go through the service's own calls and then look at what the fake device
 * holds in `scheduled` and `cancelled`, or feed it triggers and taps. Device and version are made
 * anew before each test, while settings and codes are reached through a client that a test can
 * restart midway.
 */
import { DeviceInformation } from '@/device/information';
import { DeviceLocalNotifications } from '@/device/local-notifications';
import { DevicePush } from '@/device/push';
import { CoreConfig } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { restartClient, setUpClient } from '@testing/client';
import { TestNotifications, nativeApp } from '@testing/device';
import { eventually } from '@testing/eventually';
import { CoreLocalNotifications } from './local-notifications';

let device: TestNotifications;
let version: string;
const channels: string[] = [];
/**
 * Taken once, a minute ahead, so that every test compares with the very same number.
 */
const at = Date.now() + 60000;

beforeEach(() => {
  device = new TestNotifications();
  version = '7.1.2';
});

/**
 * Device and version come from factories because this list is built before `beforeEach` has filled
 * them. A restarted client therefore finds the same device with its notifications, but a version
 * changed in between.
 */
const fakes = [
  { provide: DeviceLocalNotifications, useFactory: () => device },
  { provide: DeviceInformation, useFactory: () => ({ version }) },
  { provide: DevicePush, useValue: { createChannel: async ({ id }: { id: string }) => void channels.push(id) } },
];

describe('notifications in a browser', () => {
  setUpClient(...fakes);

  // The number is site code * 100000000 + component code * 10000000 + own id. Codes count from 0
  // in order of appearance: "b" and "forum" both get 1, so 5 becomes 100000005 for calendar in "b"
  // and 10000005 for forum in "a".
  it('have numbers that stay the same, apart by site and component', async () => {
    const id = (notification: number, component: string, site: string): Promise<number> =>
      CoreLocalNotifications.instance.getUniqueNotificationId(notification, component, site);
    // Asked at once: each new name still gets a code of its own.
    expect(
      await Promise.all([id(5, 'calendar', 'a'), id(5, 'calendar', 'b'), id(5, 'forum', 'a'), id(6, 'calendar', 'a')]),
    ).toEqual([5, 100000005, 10000005, 6]);

    // The new name takes over code 1 of the old one, and the restart shows that codes outlive the
    // running client: 100000000 + 10000000 + 5.
    await CoreLocalNotifications.instance.updateComponentName('forum', 'discussions');
    await restartClient();
    expect(await id(5, 'discussions', 'b')).toBe(110000005);
    await expect(id(5, '', 'a')).rejects.toThrow('Site ID or component not supplied.');
  });

  it('know whose they are', async () => {
    await CoreLocalNotifications.instance.schedule({ id: 3, trigger: { at }, data: { event: 8 } }, 'calendar', 'a');
    expect([...device.scheduled.values()]).toEqual([
      { id: 3, trigger: { at }, data: { event: 8, component: 'calendar', siteId: 'a' }, foreground: true },
    ]);
  });

  // The device isn't ready until both calls have been made, so the cancelling has to wait for the
  // scheduling instead of overtaking it.
  it('are gone when they are cancelled while the device still takes them', async () => {
    const answer = Promise.withResolvers<void>();
    device.ready = answer.promise;
    const scheduled = CoreLocalNotifications.instance.schedule({ id: 3, trigger: { at } }, 'calendar', 'a');
    const cancelled = CoreLocalNotifications.instance.cancel(3, 'calendar', 'a');
    setTimeout(() => answer.resolve(), 50);
    await Promise.all([scheduled, cancelled]);
    expect(device.scheduled.size).toBe(0);
  });

  // A refusal reaches the caller, yet must not block what is scheduled next.
  it('fail for the one who sets them when the device refuses', async () => {
    device.refuses = true;
    await expect(CoreLocalNotifications.instance.schedule({ id: 3 }, 'calendar', 'a')).rejects.toThrow('refused');
    device.refuses = false;
    await CoreLocalNotifications.instance.schedule({ id: 3 }, 'calendar', 'a');
    expect(device.scheduled.size).toBe(1);
  });

  // A `Date` and a number for the same moment count as equal. One millisecond later is a new time,
  // and it replaces the remembered one, so the old time no longer counts as triggered.
  it('are not shown twice for the same time', async () => {
    const notifications = CoreLocalNotifications.instance;
    await notifications.schedule({ id: 3, trigger: { at: new Date(at) } }, 'calendar', 'a');
    await notifications.trigger(device.scheduled.get(3)!);
    await notifications.schedule({ id: 3, trigger: { at } }, 'calendar', 'a');
    expect(device.scheduled.size).toBe(0);

    await notifications.schedule({ id: 3, trigger: { at: at + 1 } }, 'calendar', 'a');
    expect(device.scheduled.size).toBe(1);
    expect(await notifications.isTriggered({ id: 3, trigger: { at } })).toBe(false);
  });

  it('go with their site', async () => {
    const notifications = CoreLocalNotifications.instance;
    await notifications.schedule({ id: 3 }, 'calendar', 'a');
    await notifications.schedule({ id: 4 }, 'calendar', 'b');
    await notifications.schedule({ id: 5 }, 'calendar', 'a');
    // One notification carries its data as JSON text, which must be matched to its site as well.
    const text = device.scheduled.get(5)!;
    text.data = JSON.stringify(text.data);

    CoreEvents.trigger(CoreEvents.SITE_DELETED, { id: 'a', getId: () => 'a' });
    // Nobody waits for the event's handlers, hence the polling. Site "b" has code 1, so its 4 is
    // kept as 100000004.
    await eventually(() => expect([...device.scheduled.keys()]).toEqual([100000004]));
    expect(device.cancelled).toContainEqual([3, 5]);
  });

  it('tell their own component when they are tapped', async () => {
    const notifications = CoreLocalNotifications.instance;
    const taps: unknown[] = [];
    const first = notifications.registerClick('calendar', () => taps.push('first'));
    notifications.registerClick('calendar', ({ event }) => taps.push(event));
    notifications.registerClick('forum', () => taps.push('forum'));
    // Listening to the device starts with a delay; until then there is no "click" entry to send a
    // tap through.
    await eventually(() => expect(device.events.size).toBe(6));

    device.events.get('click')!.next({ data: { component: 'calendar', event: 8 } });
    first.off();
    device.events.get('click')!.next({ data: '{"component":"calendar","event":9}' });
    // Without data there is no component to tell, so nobody is called.
    device.events.get('click')!.next({});
    expect(taps).toEqual(['first', 8, 9]);
  });
});

describe('notifications on Android', () => {
  setUpClient(nativeApp('android'), ...fakes);

  async function sound(): Promise<unknown> {
    await CoreLocalNotifications.instance.schedule({ id: 1, sound: 'own.mp3' }, 'calendar', 'a');
    const [notification] = device.scheduled.values();
    // A missing `sound` leaves the choice to the system, while null means silence. The caller's
    // "own.mp3" shows up in neither case.
    return 'sound' in notification ? notification.sound : 'default';
  }

  it('are silent when the user wants that, where the system has no setting for it', async () => {
    expect(await sound()).toBe('default');
    await CoreConfig.instance.set(CoreConstants.SETTINGS_NOTIFICATION_SOUND, 0);
    // What was scheduled before the setting changed is scheduled again to take it over.
    await CoreLocalNotifications.instance.rescheduleAll();
    expect([...device.scheduled.values()][0].sound).toBe(null);
    expect(await sound()).toBe(null);
    // From 8.0 on the setting no longer silences the notification. The version is read when the
    // client starts, hence the restart.
    version = '8.0';
    await restartClient();
    expect(await sound()).toBe('default');
  });

  // A colour, a list of colour, on and off, or an object are all accepted, and gaps are filled
  // with FF9900 and 1000. A 0 counts as a gap: ['00FF00', 0, 5] gives on 1000 and off 5. Only
  // false turns the light off.
  it.each([
    [undefined, { color: 'FF9900', on: 1000, off: 1000 }],
    ['00FF00', { color: '00FF00', on: 1000, off: 1000 }],
    [['00FF00', 0, 5], { color: '00FF00', on: 1000, off: 5 }],
    [{ on: 7 }, { color: 'FF9900', on: 7, off: 1000 }],
    [false, false],
  ])('blink as told: %j', async (led, expected) => {
    await CoreLocalNotifications.instance.schedule({ id: 1, led, icon: 'own' }, 'calendar', 'a');
    expect([...device.scheduled.values()][0]).toMatchObject({
      led: expected,
      icon: 'own',
      smallIcon: 'res://smallicon',
    });
    expect(channels).toContain('default-channel-id');
  });
});
