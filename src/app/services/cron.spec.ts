/*
 * Drives the cron delegate with a fake clock and checks when, in what order and how often jobs
 * run. Each test registers handlers built by `job`, moves time with `pass`, and reads the shared
 * `runs`, which a handler's default `execute` fills with its name. The database still answers in
 * real time, so `pass` settles pending reads and writes around each move of the clock. The first
 * screen has to be shown before a job can run by itself, because the delegate sets no timer until
 * then.
 */
import { Subject } from 'rxjs';
import { ConnectionType, DeviceNetwork } from '@/device/network';
import { CoreApp, CoreConfig, CoreCron, CoreInit } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { restartClient, setUpClient } from '@testing/client';
import { CoreCronJobHandler } from './cron';

const MINUTE = 60000;

describe('periodic jobs', () => {
  const connected = new Subject<void>();
  const network: { type?: ConnectionType; onConnect(): Subject<void> } = { onConnect: () => connected };
  setUpClient({ provide: DeviceNetwork, useValue: network });

  let runs: string[];
  beforeEach(async () => {
    runs = [];
    network.type = 'wifi';
    // Reading waits until the table has been created, so that this work is over while the timers
    // are still real.
    await CoreCron.instance.getHandlerLastExecutionTime('');
    await showFirstScreen();
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], now: new Date(2026, 4, 4) });
  });
  afterEach(() => vi.useRealTimers());

  async function showFirstScreen(): Promise<void> {
    CoreInit.instance.executeInitProcesses();
    await CoreInit.instance.firstScreenShown;
  }

  /** Moves the clock on, and lets everything that is due happen. */
  async function pass(minutes: number): Promise<void> {
    // Jobs registered just before must have set their timers before the clock moves, or their
    // delays would count from the later time. The second settling lets the runs that came due
    // finish and be stored. Even 0 minutes run a new job: with no last run its delay comes out
    // below zero and is raised to 0.
    await settle();
    await vi.advanceTimersByTimeAsync(minutes * MINUTE);
    await settle();
  }

  async function settle(): Promise<void> {
    for (let round = 0; round < 30; round++) {
      // The database answers in order: what the jobs asked for before this has come.
      await CoreCron.instance.getHandlerLastExecutionTime('');
      // Fires what is due at this very moment without moving the clock. What fires can ask the
      // database again, hence the many rounds.
      await vi.advanceTimersByTimeAsync(0);
    }
  }

  // `more` comes last, so it can replace the default `execute`. Without it a job runs hourly,
  // needs the network and counts as a synchronisation.
  function job(name: string, more: Partial<CoreCronJobHandler> = {}): CoreCronJobHandler {
    return { name, execute: () => void runs.push(name), ...more };
  }

  it('run at once, and then on their interval, but never more often than every five minutes', async () => {
    CoreCron.instance.register(job('hourly'));
    // The minute asked for is raised to the minimum of 300000 ms, so the second run comes at
    // minute 5.
    CoreCron.instance.register(job('hurried', { getInterval: () => MINUTE }));
    CoreCron.instance.register(job('hourly'));
    await pass(0);
    expect(runs).toEqual(['hourly', 'hurried']);
    await pass(4);
    expect(runs).toHaveLength(2);
    await pass(1);
    expect(runs).toEqual(['hourly', 'hurried', 'hurried']);
    // 4 + 1 + 55 makes minute 60, when 'hourly' is due again. 'hurried' came due in between too,
    // so the names are filtered.
    await pass(55);
    expect(runs.filter((name) => name === 'hourly')).toHaveLength(2);
  });

  it('run at once when the network is back or an account opens, if something has waited for it', async () => {
    CoreCron.instance.register(job('news'));
    CoreCron.instance.register(job('unsent replies', { runsWhenConnected: true }));
    // Both jobs have run after this and are not due for an hour, so whatever runs after an event
    // was started by that event.
    await pass(1);
    for (const event of [() => connected.next(), () => CoreEvents.trigger(CoreEvents.LOGIN, {}, 'site')]) {
      runs = [];
      event();
      await pass(0);
      expect(runs).toEqual(['unsent replies']);
    }
  });

  it('wait for a month when they run once a month', async () => {
    // These 2592000000 ms are more than a timer can take (2147483647). Passed on uncapped, the
    // delay would count as none, and the hour below would show a second run.
    CoreCron.instance.register(job('monthly', { getInterval: () => 30 * 24 * 60 * MINUTE }));
    await pass(0);
    await pass(60);
    expect(runs).toEqual(['monthly']);
  });

  it('run when the device wakes up, if their time came while it slept', async () => {
    CoreCron.instance.register(job('hourly'));
    await pass(0);
    // Moves the date but fires no timer, as when a device sleeps. The job is now 60 minutes
    // overdue, so setting its timer anew gives a delay of 0.
    vi.setSystemTime(Date.now() + 120 * MINUTE);
    document.dispatchEvent(new Event('visibilitychange'));
    await pass(0);
    expect(runs).toEqual(['hourly', 'hourly']);
    // Waking up again must not bring a run forward: the timer is set anew for the same due time,
    // 60 minutes after the last run.
    document.dispatchEvent(new Event('visibilitychange'));
    await pass(59);
    expect(runs).toHaveLength(2);
  });

  it('keep their interval over a restart, also when the clock had been ahead', async () => {
    CoreCron.instance.register(job('kept'));
    await pass(0);

    // No job has this name yet, so the time goes into the table alone.
    await CoreCron.instance.setHandlerLastExecutionTime('ahead', Date.now() + 1000 * MINUTE);

    const restart = Date.now() + 30 * MINUTE;
    // Timers of the old client would otherwise go on running its jobs and add to the same `runs`.
    vi.clearAllTimers();
    vi.setSystemTime(restart);
    await restartClient();
    await showFirstScreen();
    runs = [];
    CoreCron.instance.register(job('kept'));
    CoreCron.instance.register(job('ahead'));
    // 'kept' ran 30 minutes before the restart and is due 30 minutes after it. For 'ahead' the sum
    // is 1000 + 60 - 30 = 1030 minutes, which is cut to its interval of 60.
    await pass(29);
    expect(runs).toEqual([]);
    await pass(1);
    expect(runs).toEqual(['kept']);
    await pass(30);
    expect(runs).toEqual(['kept', 'ahead']);
  });

  it('are tried again after five minutes when they fail', async () => {
    let fails = true;
    const execute = (): void => {
      runs.push('fragile');
      if (fails) {
        throw new Error('broken');
      }
    };
    CoreCron.instance.register(job('fragile', { execute }));
    await pass(0);
    // A failed run stores no time. The next try comes from the fixed delay of five minutes
    // instead.
    expect(await CoreCron.instance.getHandlerLastExecutionTime('fragile')).toBe(0);
    fails = false;
    await pass(5);
    expect(runs).toHaveLength(2);
    await pass(59);
    expect(runs).toHaveLength(2);
  });

  it('that need the network stop without it, and start with it', async () => {
    CoreApp.instance.setForceOffline(true);
    CoreCron.instance.register(job('online'));
    CoreCron.instance.register(job('local', { usesNetwork: () => false }));
    await pass(120);
    expect(new Set(runs)).toEqual(new Set(['local']));

    // The order matters: while the app still counts as offline, the restarted job would be stopped
    // again at its first check.
    CoreApp.instance.setForceOffline(false);
    connected.next();
    await pass(0);
    expect(runs).toContain('online');
  });

  it('that synchronise wait for Wi-Fi when the user wants that, unless forced', async () => {
    await CoreConfig.instance.set(CoreConstants.SETTINGS_SYNC_ONLY_ON_WIFI, 1);
    network.type = 'cellular';
    CoreCron.instance.register(job('sync'));
    CoreCron.instance.register(job('other', { isSync: () => false }));
    await pass(0);
    expect(runs).toEqual(['other']);

    // Forcing skips the Wi-Fi check. 'other' is no synchronisation and so is not run a second
    // time.
    await CoreCron.instance.forceSyncExecution();
    expect(runs).toEqual(['other', 'sync']);
  });

  it('run one after the other; one that hangs holds the others back for two minutes', async () => {
    CoreCron.instance.register(job('hanging', { execute: () => new Promise(() => runs.push('hanging')) }));
    CoreCron.instance.register(job('next'));
    await pass(1);
    expect(runs).toEqual(['hanging']);
    await pass(1);
    expect(runs).toEqual(['hanging', 'next']);
    // A run cut off by the time limit counts as a good one, so its time is stored at minute 2.
    expect(await CoreCron.instance.getHandlerLastExecutionTime('hanging')).toBe(Date.now());
  });

  it('are all done when a manual synchronisation tells of a failure', async () => {
    const sites: unknown[] = [];
    const execute = (siteId?: string, force?: boolean): void => void sites.push([siteId, force]);
    CoreApp.instance.setForceOffline(true);
    const jobs = [
      job('first', { execute }),
      job('second', { execute: () => Promise.reject(new Error('broken')) }),
      job('third', { execute }),
      job('never', { canManualSync: () => false }),
    ];
    jobs.forEach((handler) => CoreCron.instance.register(handler));
    // The jobs' own first runs are refused offline and their timers stop, so that the forced runs
    // alone are recorded below.
    await pass(0);
    CoreApp.instance.setForceOffline(false);

    await expect(CoreCron.instance.forceSyncExecution('site')).rejects.toThrow("Execution of handler 'second' failed.");
    expect(sites).toEqual([
      ['site', true],
      ['site', true],
    ]);
    expect(runs).toEqual([]);
  });
});
