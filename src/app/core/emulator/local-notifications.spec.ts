/*
 * Checks the browser's notifications with a real service worker and a permission set through the
 * browser's debugging protocol. Reminders are scheduled, then followed through events, the list of
 * those waiting and the ones on display. A restarted client plays the app opened again, and a
 * second LocalNotificationsMock plays another tab, as both share the same localStorage. Each test
 * that schedules something cancels it, so that the next one starts with nothing waiting.
 */
import { firstValueFrom, merge } from 'rxjs';
import { cdp } from 'vitest/browser';
import { DeviceNotificationEvent } from '@/device/local-notifications';
import { LocalNotifications } from '@/singletons/platform';
import { restartClient, setUpClient } from '@testing/client';
import { deviceFilesReady } from './file-worker';
import { LocalNotificationsMock } from './local-notifications';

/**
 * Only the part of the protocol session that allow() uses.
 */
interface Session {
  send(method: string, params: object): Promise<{ targetInfo: { browserContextId: string } }>;
}

describe('notifications of a browser', () => {
  setUpClient();

  async function allow(setting: 'granted' | 'denied'): Promise<void> {
    const session = cdp() as unknown as Session;
    // The permission is set for one browser context; without its id it would go to the default
    // one, which need not be that of this page.
    const { targetInfo } = await session.send('Target.getTargetInfo', {});
    await session.send('Browser.setPermission', {
      permission: { name: 'notifications' },
      setting,
      origin: location.origin,
      browserContextId: targetInfo.browserContextId,
    });
  }

  // Events are not repeated for late subscribers, so this must be called before the event can
  // happen.
  function next(event: DeviceNotificationEvent): Promise<unknown> {
    return new Promise((resolve) => LocalNotifications.instance.on(event).subscribe(({ id }) => resolve(id)));
  }

  it('appear at their time, and also when the app was closed then', async () => {
    await allow('granted');
    expect(Notification.permission).toBe('granted');
    await deviceFilesReady();
    const shown = next('trigger');
    await LocalNotifications.instance.schedule({ id: 1, title: 'Essay due', trigger: { at: Date.now() + 50 } });
    const at = Date.now() + 3600_000;
    await LocalNotifications.instance.schedule({ id: 2, title: 'Quiz opens', trigger: { at } });
    expect(await shown).toBe(1);
    expect(await LocalNotifications.instance.isTriggered(1)).toBe(true);
    expect((await LocalNotifications.instance.getAllScheduled()).map(({ id }) => id)).toEqual([2]);

    // Only the date jumps, by an hour; timers stay real. The time of id 2 is now reached, so the
    // restarted client waits 0 ms for it.
    vi.setSystemTime(at);
    await restartClient();
    expect(await next('trigger')).toBe(2);
    await LocalNotifications.instance.cancel([1, 2]);
    expect(await LocalNotifications.instance.isTriggered(2)).toBe(false);
    vi.useRealTimers();
  });

  it('set in one tab are kept by another', async () => {
    await allow('granted');
    const at = Date.now() + 3600_000;
    // Created before id 3 is set, so its own list lacks it. Scheduling id 4 must read the storage
    // again, or id 3 would be overwritten; likewise cancelling 3 must not lose 4.
    const otherTab = new LocalNotificationsMock();
    await LocalNotifications.instance.schedule({ id: 3, trigger: { at } });
    await otherTab.schedule({ id: 4, trigger: { at } });
    await LocalNotifications.instance.cancel(3);

    await restartClient();
    expect((await LocalNotifications.instance.getAllScheduled()).map(({ id }) => id)).toEqual([4]);
    await LocalNotifications.instance.cancel(4);
  });

  it('cancelled in one tab do not appear in another', async () => {
    await allow('granted');
    await deviceFilesReady();
    const at = Date.now() + 1000;
    await LocalNotifications.instance.schedule({ id: 5, trigger: { at } });
    // Created while id 5 waits, so it has a timer of its own for it. Had the cancelling not
    // reached it, 5 would come 200 ms before 6 and be the first event.
    const otherTab = new LocalNotificationsMock();
    const shown = firstValueFrom(merge(otherTab.on('trigger'), LocalNotifications.instance.on('trigger')));
    await LocalNotifications.instance.cancel(5);
    await LocalNotifications.instance.schedule({ id: 6, trigger: { at: at + 200 } });
    expect((await shown).id).toBe(6);
    await LocalNotifications.instance.cancel(6);
  });

  it('that are blocked tell the user what he misses', async () => {
    await allow('denied');
    await expect(LocalNotifications.instance.schedule({ id: 1 })).rejects.toThrow('reminders');
  });
});
