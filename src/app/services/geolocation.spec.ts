/*
 * Drives the position service through a scripted device and checks what comes back, and what the
 * user was asked, on Android, iOS and in a browser. The fake device reads its answers from shared
 * lists that are reset before each test, and notes each question and each visit to the settings in
 * `calls`. On the two native platforms a run goes through `outcome`, which turns a failure into
 * its reason, so that coordinates and refusals can be compared alike. The browser suite replaces
 * the browser's own position call instead.
 */
import { DeviceDiagnostic, LocationAuthorization } from '@/device/diagnostic';
import { DeviceGeolocation } from '@/device/geolocation';

import { setUpClient } from '@testing/client';
import { nativeApp } from '@testing/device';
import { CoreGeolocation } from './geolocation';

const { Granted, GrantedWhenInUse, NotRequested, DeniedOnce, DeniedAlways } = LocationAuthorization;
const coords = { latitude: 54.1, longitude: 8.8 };

/** What the system answers one after the other; the last answer stays. */
let statuses: LocationAuthorization[];
let enabled: boolean[];
let calls: string[];

/**
 * Takes answers off the front until one is left and then repeats it, so `[NotRequested]` means a
 * system that never gets an answer. It shortens the list it is given.
 */
const next = <Answer>(answers: Answer[]): Answer => (answers.length > 1 ? answers.shift()! : answers[0]);
const device = [
  {
    provide: DeviceDiagnostic,
    useValue: {
      getLocationAuthorizationStatus: async () => next(statuses),
      requestLocationAuthorization: async () => void calls.push('ask'),
      isLocationEnabled: async () => next(enabled),
      switchToLocationSettings: () => void calls.push('settings'),
    },
  },
  { provide: DeviceGeolocation, useValue: { getCurrentPosition: async () => ({ coords }) } },
];

async function outcome(): Promise<unknown> {
  // The waits for the user end by themselves.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  const result = CoreGeolocation.instance.getCoordinates().catch(({ reason }) => reason);
  // Longer than the 30000 ms allowed for the settings and the five waits of 500 ms after
  // questions. The catch is attached before time moves, so a failure on the way is already
  // handled.
  await vi.advanceTimersByTimeAsync(60000);
  vi.useRealTimers();
  return result;
}

beforeEach(() => {
  statuses = [Granted];
  enabled = [true];
  calls = [];
});

describe('the position on Android', () => {
  setUpClient(nativeApp('android'), ...device);

  // Status answers, number of questions, outcome. A first `DeniedOnce` may still be asked about, a
  // second one after the question is final. With `NotRequested` for ever, the sixth look at the
  // status finds five questions put and gives up.
  it.each<[string, LocationAuthorization[], number, unknown]>([
    ['allowed', [GrantedWhenInUse], 0, coords],
    ['allowed when asked', [NotRequested, Granted], 1, coords],
    ['refused when asked', [NotRequested, DeniedOnce], 1, 'permission-denied'],
    ['refused before, allowed now', [DeniedOnce, Granted], 1, coords],
    ['refused twice', [DeniedOnce, DeniedOnce], 1, 'permission-denied'],
    ['refused for good', [DeniedAlways], 0, 'permission-denied'],
    ['never answered', [NotRequested], 5, 'permission-denied'],
  ])('%s', async (_name, answers, questions, expected) => {
    // Copied because `next` shifts entries out of the list.
    statuses = [...answers];
    expect(await outcome()).toEqual(expected);
    expect(calls).toEqual(Array(questions).fill('ask'));
  });

  it('sends the user to the settings when the location is off', async () => {
    enabled = [false, true];
    expect(await outcome()).toEqual(coords);
    // A single `false` stays, so the location is still off after the visit to the settings.
    enabled = [false];
    expect(await outcome()).toBe('location-not-enabled');
    expect(calls).toEqual(['settings', 'settings']);
  });
});

describe('the position on iOS', () => {
  setUpClient(nativeApp('ios'), ...device);

  it('has no settings to open when the location is off', async () => {
    enabled = [false];
    expect(await outcome()).toBe('location-not-enabled');
    expect(calls).toEqual([]);
  });
});

describe('the position in a browser', () => {
  setUpClient();

  it('is the browser’s, and its refusal is recognised', async () => {
    // A real error keeps the names of its codes on the prototype.
    const refusal = Object.create({ PERMISSION_DENIED: 1, TIMEOUT: 3 }, { code: { value: 1 } });
    const ask = vi.spyOn(navigator.geolocation, 'getCurrentPosition');
    ask.mockImplementation((_done, fail) => fail?.(refusal));
    await expect(CoreGeolocation.instance.getCoordinates()).rejects.toMatchObject({ reason: 'permission-denied' });

    const timeout = Object.create({ PERMISSION_DENIED: 1, TIMEOUT: 3 }, { code: { value: 3 } });
    ask.mockImplementation((_done, fail) => fail?.(timeout));
    // Code 3 isn't the refusal's code 1, so the very same error object must come through, not a
    // `CoreGeolocationError`.
    await expect(CoreGeolocation.instance.getCoordinates()).rejects.toBe(timeout);
    ask.mockRestore();
  });
});
