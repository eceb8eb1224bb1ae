/*
 * Drives the calendar through its services against a demo site, with a device that records the
 * notifications scheduled on it. A test signs in with start, then saves or deletes through the
 * sync service, often offline or with a fault set on the site. It then reads the site again and
 * compares. The helper named drops cached answers before it reads, so that it doesn't compare with
 * what was seen earlier. The device is replaced before each test, and the tests of reminders look
 * at what is scheduled there.
 */
import { TestBed } from '@angular/core/testing';
import { CoreContentLinks } from '@/core/content-links/services/delegate';
import { DeviceLocalNotifications } from '@/device/local-notifications';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { restartClient, setUpClient, withFeatures } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { TestNotifications } from '@testing/device';
import { eventually, found } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { AddonCalendarModule } from './calendar.module';
import { AddonCalendarScreen } from './components/screen';
import { AddonCalendar } from './services/calendar';
import { AddonCalendarHelper } from './services/calendar-helper';
import { AddonCalendarOffline } from './services/calendar-offline';
import type { AddonCalendarEvent } from './services/calendar-records';
import { AddonCalendarReminders, USUAL } from './services/calendar-reminders';
import { AddonCalendarSync } from './services/calendar-sync';
import type { AddonCalendarForm } from './services/calendar-ws';
import { contentOfEvent } from './services/event-content';
import { addDays, dateOf, startOfDay } from './services/event-time';
import { newFilter } from './services/event-types';

/** Events of the demo site. */
const DENTIST = 101;
/**
 * One date of a series of six. Two of the six lie in the two weeks that named reads, which is why
 * the test of the series counts to two.
 */
const ROWING = 104;
/**
 * In seconds, like the times of events.
 */
const HOUR = 3600;

/**
 * Date.now() counts milliseconds, event times count seconds.
 */
const now = (): number => Math.floor(Date.now() / 1000);
/**
 * Cuts off the app alone: demo.control still reaches the site, so a test can change an event there
 * while the app is offline.
 */
const offline = (isOffline: boolean): void => CoreApp.instance.setForceOffline(isOffline);
const siteId = (): string => CoreSites.instance.getCurrentSiteId();

/**
 * The name holds characters that HTML reserves, to see in which form they come back. The time is
 * taken anew at each call, and 50 hours ahead lies inside the 14 days that named reads.
 */
const form = (more: Partial<AddonCalendarForm> = {}): AddonCalendarForm => ({
  name: 'Sea & <land>',
  timestart: now() + 50 * HOUR,
  eventtype: 'user',
  location: '',
  description: '<p>Bring boots.</p>',
  duration: 0,
  ...more,
});

/**
 * The provider below reads this variable in a factory, when the device is first needed. Given as a
 * plain value it would be undefined, because the body of describe runs before beforeEach does.
 */
let device: TestNotifications;

describe('the calendar', () => {
  beforeEach(() => (device = new TestNotifications()));
  setUpClient(withFeatures(AddonCalendarModule), { provide: DeviceLocalNotifications, useFactory: () => device });

  // The site is returned so that a test can set faults on it or change its events behind the app's
  // back.
  async function start(username = 'student'): Promise<DemoSite> {
    const demo = demoSite();
    await signIn(demo, username);
    return demo;
  }

  // Without this a later read could be answered from the cache, and a test would not notice what
  // has changed on the site.
  const forget = (): Promise<void> => CoreSites.instance.getCurrentSite()!.invalidateWsCache();

  /** The events with a name, from the two weeks ahead. */
  async function named(name: string): Promise<AddonCalendarEvent[]> {
    await forget();
    // The hour before now leaves room for events that have just begun. An event more than 14 days
    // ahead is not found, whatever its name.
    const events = await AddonCalendar.instance.getEventsBetween(now() - HOUR, now() + 14 * 24 * HOUR);
    return events.filter((event) => event.name === name);
  }

  // Builds what saveEvent takes for an event that exists: its present content with the new fields
  // laid over it, and that same content unchanged as basedOn. The latter lets a change by somebody
  // else be noticed later. The course and the series are not copied, so a test that needs them
  // passes them in.
  async function change(eventId: number, more: Partial<AddonCalendarForm>) {
    const event = await AddonCalendar.instance.getEventToEdit(eventId);
    const { name, description, location, timestart, eventtype } = contentOfEvent(event);
    const data = { name, description, location, timestart, eventtype, duration: 0 as const, ...more };
    return { eventId, form: data, basedOn: contentOfEvent(event) };
  }

  describe('keeps what the user does, and sends it once:', () => {
    it('a new event, also when its answer is lost and it is written again', async () => {
      const demo = await start();
      // The form reaches the site but its answer gets lost, so sending it again blindly would
      // leave two events there.
      await demo.control({ faults: [{ kind: 'lost', function: 'core_calendar_submit_create_update_form' }] });
      const sync = AddonCalendarSync.instance;
      const eventId = await AddonCalendarOffline.instance.getNewId();
      expect((await sync.saveEvent({ eventId, form: form() }, siteId())).isSent).toBe(true);
      // The site gives the reserved characters back as numeric character references, so the search
      // has to spell them that way.
      expect(await named('Sea &#38; &#60;land&#62;')).toHaveLength(1);

      offline(true);
      // Ids of events that only the device has are below zero, so one less is another such id: -1
      // would give -2.
      const other = { eventId: eventId - 1, form: form({ name: 'Ferry' }) };
      const { event, isSent } = await sync.saveEvent(other, siteId());
      expect([event.id, event.offline, isSent]).toEqual([other.eventId, true, false]);
      // The same id again replaces what waits. After sending there must be no Ferry and one Last
      // ferry, not both.
      await sync.saveEvent({ ...other, form: form({ name: 'Last ferry' }) }, siteId());
      offline(false);
      // Two runs at the same time must not send the event twice; the count of one below would
      // become two.
      await Promise.all([sync.syncEvents(), sync.syncEvents()]);
      expect([(await named('Ferry')).length, (await named('Last ferry')).length]).toEqual([0, 1]);
      expect(await AddonCalendarOffline.instance.hasOfflineData()).toBe(false);
    });

    it('a change and a deletion, and a deletion can be taken back', async () => {
      await start();
      const sync = AddonCalendarSync.instance;
      const data = await change(DENTIST, { name: 'Dentist, at last' });
      offline(true);
      await sync.saveEvent(data, siteId());
      const [changed] = (await AddonCalendarOffline.instance.getUnsent()).events;
      await sync.deleteEvent(changed, false, siteId());
      const unsent = await AddonCalendarOffline.instance.getUnsent();
      // addTo merges what waits into a list for a span of time. An empty list and an endless span
      // leave just the waiting events, here the one marked as deleted.
      expect(unsent.addTo([], 0, Infinity)).toMatchObject([{ id: DENTIST, offline: true, deleted: true }]);
      // Takes back the deletion alone. The new name still waits, and the next run sends it.
      await AddonCalendarOffline.instance.discard(DENTIST, 'delete');
      offline(false);
      const { events, deleted } = await sync.syncEvents();
      expect([events.map(({ name }) => name), deleted]).toEqual([['Dentist, at last'], []]);

      const [event] = await named('Dentist, at last');
      expect(await sync.deleteEvent(event, false, siteId())).toBe(true);
      expect(await named('Dentist, at last')).toEqual([]);
    });

    it('a bold word too, when the site has failed once', async () => {
      const demo = await start();
      const bold = '<p>Bring <strong>boots</strong>.</p>';
      // This first save makes the description differ from the next one by its tags alone. A
      // comparison of the bare text would find both equal and take the bold word for already
      // saved.
      await AddonCalendarSync.instance.saveEvent(
        await change(DENTIST, { description: '<p>Bring boots.</p>' }),
        siteId(),
      );
      const data = await change(DENTIST, { description: bold });
      await demo.control({ faults: [{ kind: 'refuse', function: 'core_calendar_submit_create_update_form' }] });
      await AddonCalendarSync.instance.saveEvent(data, siteId());
      // An error of this run is swallowed, so that the description on the site alone decides the
      // test.
      await ignoreErrors(AddonCalendarSync.instance.syncEvents());
      expect((await named('Dentist'))[0].description).toBe(bold);
    });

    it('nothing of a new event that was given up, also when it had arrived without an answer', async () => {
      const demo = await start();
      const eventId = await AddonCalendarOffline.instance.getNewId();
      const submit = 'core_calendar_submit_create_update_form';
      // The lost answer leaves open whether the event arrived, and the refused reads keep
      // saveEvent from finding out. So it reports the event as not sent although the site has it.
      await demo.control({
        faults: [
          { kind: 'lost', function: submit },
          { kind: 'refuse', function: 'core_calendar_get_calendar_events', skip: 1, times: 0 },
        ],
      });
      const { isSent } = await AddonCalendarSync.instance.saveEvent(
        { eventId, form: form({ name: 'Ferry' }) },
        siteId(),
      );
      // The faults must go before named runs, as it reads through the same function that is
      // refused.
      await demo.control({ clearFaults: true });
      expect([isSent, (await named('Ferry')).length]).toEqual([false, 1]);
      await AddonCalendarSync.instance.discardNewEvent(eventId, siteId());
      // The copy on the site may disappear after discardNewEvent has resolved, so both checks are
      // repeated until they hold.
      await eventually(async () => expect(await named('Ferry')).toEqual([]));
      await eventually(async () => expect(await AddonCalendarOffline.instance.hasOfflineData()).toBe(false));
    });

    it('a deletion, also after the site has refused a change of the event', async () => {
      const demo = await start();
      const sync = AddonCalendarSync.instance;
      const data = await change(DENTIST, { name: 'My dentist' });
      offline(true);
      await sync.saveEvent(data, siteId());
      // The site changes the name while another name for the same event waits on the device, which
      // makes the two conflict.
      await demo.control({ calendar: { change: { id: DENTIST, name: 'Her dentist' } } });
      offline(false);
      await sync.syncEvents();
      const [mine] = (await AddonCalendarOffline.instance.getUnsent()).events;
      const seen = await AddonCalendar.instance.getEvent(DENTIST);
      // The refused change stays on the device with its reason, and the site keeps its own name.
      expect([mine.refusal !== undefined, seen.name]).toEqual([true, 'Her dentist']);
      // The event as the site has it now goes along as the last argument. The deletion also clears
      // the refused change, so nothing waits afterwards.
      expect(await sync.deleteEvent(mine, false, siteId(), seen)).toBe(true);
      expect([await named('Her dentist'), await AddonCalendarOffline.instance.hasOfflineData()]).toEqual([[], false]);
    });

    it('an event of each week, with the dates that the site will make of it', async () => {
      await start();
      // A negative id stands for a new event, and four repeats must give four dates before the
      // site has heard of it.
      const data = { eventId: -5, form: form({ name: 'Choir', repeats: 4 }) };
      offline(true);
      await AddonCalendarSync.instance.saveEvent(data, siteId());
      const dates = (await AddonCalendarOffline.instance.getUnsent()).addTo([], 0, Infinity);
      expect(dates).toHaveLength(4);
      offline(false);
      await AddonCalendarSync.instance.syncEvents();
      // The two weeks of named would be too short: the dates lie about 2, 9, 16 and 23 days ahead,
      // so just two of them would be found.
      const onSite = await AddonCalendar.instance.getEventsBetween(now(), now() + 60 * 24 * HOUR);
      const choir = onSite.filter(({ name }) => name === 'Choir');
      // Compared to the second, so the device must repeat the event exactly as the site does, also
      // across a change of the clocks.
      expect(choir.map(({ timestart }) => timestart)).toEqual(dates.map(({ timestart }) => timestart));
    });

    it('one event of a series, or all of them', async () => {
      await start('teacher');
      const rowing = await AddonCalendar.instance.getEvent(ROWING);
      expect(rowing.eventcount).toBe(6);
      // change() leaves out the course and the series, so both are given here.
      const where = { eventtype: 'course', courseid: 20, repeatid: rowing.repeatid } as const;
      // With repeateditall 0 one date is changed, with 1 the whole series.
      const [one, all] = [
        { ...where, name: 'Rowing race', repeateditall: 0 },
        { ...where, name: 'Rowing in the rain', repeateditall: 1 },
      ] as const;
      await AddonCalendarSync.instance.saveEvent(await change(ROWING, one), siteId());
      // Of the two dates in reach one has the new name and the other keeps the old one.
      expect([(await named('Rowing race')).length, (await named('Rowing practice')).length]).toEqual([1, 1]);
      await AddonCalendarSync.instance.saveEvent(await change(ROWING, all), siteId());
      // The date that was renamed on its own before gets the new name too, hence two and not one.
      expect(await named('Rowing in the rain')).toHaveLength(2);
      const [event] = await named('Rowing in the rain');
      // With true as its second argument the deletion takes the whole series, so both dates in
      // reach are gone.
      await AddonCalendarSync.instance.deleteEvent(event, true, siteId());
      expect(await named('Rowing in the rain')).toEqual([]);
    });

    it('but never over what somebody else has changed or deleted meanwhile', async () => {
      const demo = await start();
      const sync = AddonCalendarSync.instance;
      // Read before the site changes the place, so its basedOn is outdated by the time it is sent.
      const data = await change(DENTIST, { name: 'My dentist' });
      offline(true);
      await sync.saveEvent(data, siteId());
      await demo.control({ calendar: { change: { id: DENTIST, location: 'Harbour Street 1' } } });
      offline(false);
      const { updated, warnings } = await sync.syncEvents();
      expect([updated, warnings]).toEqual([false, [expect.stringContaining('My dentist')]]);
      const { events } = await AddonCalendarOffline.instance.getUnsent();
      expect(events).toMatchObject([{ name: 'My dentist', refusal: expect.stringContaining('changed') }]);

      // The user has seen both, and wants the own one.
      const { basedOn } = await change(DENTIST, {});
      // The form is the one that was refused; basedOn alone is new and now matches the site, so
      // the change goes through.
      await sync.saveEvent({ ...data, basedOn }, siteId());
      expect(await named('My dentist')).toMatchObject([{ id: DENTIST }]);

      await demo.control({ calendar: { remove: DENTIST } });
      // With the event gone there is nothing to write over, and the save rejects instead of making
      // a new event.
      await expect(sync.saveEvent({ ...data, basedOn }, siteId())).rejects.toThrow('deleted');
    });
  });

  it('shows each event on the day of the device, whatever the time zone of the site', async () => {
    const demo = await start();
    const { timestart } = await AddonCalendar.instance.getEvent(DENTIST);
    // These zones are 25 hours apart, so their dates differ at every moment and at least one of
    // them differs from the device's date.
    for (const zone of ['Pacific/Kiritimati', 'Pacific/Pago_Pago']) {
      await demo.control({ calendar: { zone } });
      // The first and the last minute of a month lie in another one there.
      const month = { ...dateOf(timestart), day: 1 };
      // Sixty seconds inside either end of the month. In December this asks for month 13, which
      // startOfDay has to carry over into January.
      const [first, last] = [startOfDay(month) + 60, startOfDay({ ...month, month: month.month + 1 }) - 60];
      for (const time of [first, last]) {
        await demo.control({ calendar: { change: { id: DENTIST, timestart: time, timeduration: 0 } } });
        await forget();
        const ids = async (date = dateOf(time)): Promise<number[]> =>
          (await AddonCalendar.instance.getDayEvents(date)).map(({ id }) => id);
        expect(await ids()).toContain(DENTIST);
        // The neighbour is taken inside the same month: the 2nd for the first minute, the last day
        // but one for the last minute.
        expect(await ids(addDays(dateOf(time), time === first ? 1 : -1))).not.toContain(DENTIST);
      }
    }
  });

  it('opens without a network what a list has shown, also after the app was closed', async () => {
    await start();
    await AddonCalendar.instance.getMonth(dateOf(now()));
    // On the last day of a month tomorrow belongs to the next one, so that month has to be read as
    // well.
    await AddonCalendar.instance.getMonth(dateOf(now() + 24 * HOUR));
    offline(true);
    expect((await AddonCalendar.instance.getEvent(DENTIST)).name).toBe('Dentist');
    // The reminder is stored in the background after a list was read, so it may come a little
    // later.
    await eventually(async () => expect(await AddonCalendar.instance.getEventReminders(DENTIST)).toHaveLength(1));
    const id = siteId();
    // What was held in memory is gone after this, so the reads below depend on what was stored on
    // the device.
    await restartClient();
    await CoreSites.instance.loadSite(id);
    offline(true);
    expect((await AddonCalendar.instance.getEvent(DENTIST)).name).toBe('Dentist');
    expect((await AddonCalendar.instance.getEventToEdit(DENTIST)).name).toBe('Dentist');
  });

  it('has a list without a network on the next day too, also where the site has no months', async () => {
    await start();
    // Window 0 read tomorrow must equal one of these two, as nothing else has been loaded when the
    // network goes.
    const [first, second] = [await AddonCalendar.instance.getWindow(0), await AddonCalendar.instance.getWindow(1)];
    offline(true);
    // Only the date is faked. With faked timers too, whatever waits for a timer inside getWindow
    // would hang.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 24 * HOUR * 1000 });
    const tomorrow = await AddonCalendar.instance.getWindow(0);
    vi.useRealTimers();
    expect([first, second]).toContainEqual(tomorrow);
  });

  it('gives nobody a form for an event that is gone', async () => {
    const demo = await start();
    await AddonCalendar.instance.getEventToEdit(DENTIST);
    await demo.control({ calendar: { remove: DENTIST } });
    // The read above may have left a copy that would do for a form. Here the site is asked first,
    // and its answer that the event is gone must win over that copy.
    const options = { readingStrategy: ReadingStrategy.PreferNetwork };
    await expect(AddonCalendar.instance.getEventToEdit(DENTIST, options)).rejects.toThrow('deleted');
  });

  it('hides types, and with a course chosen the events of other courses and categories', async () => {
    await start();
    const events = await AddonCalendar.instance.getEventsBetween(now() - HOUR, now() + 14 * 24 * HOUR);
    // Category 4 lies in category 1, which is at the top. An event of a parent category counts for
    // the courses below it.
    const categories = new Map([
      [4, { id: 4, parent: 1 }],
      [1, { id: 1, parent: 0 }],
    ]);
    // Names each event by type and course, such as 'course 20'; without a course the trimmed type
    // remains. The set folds events that read alike.
    const shown = (filter: object): Set<string> =>
      new Set(
        AddonCalendarHelper.instance
          .getFilteredEvents(events, { ...newFilter(), ...filter }, categories)
          .map(({ formattedType, course }) => `${formattedType} ${course?.id ?? ''}`.trim()),
      );
    expect(shown({})).toEqual(new Set(['user', 'course 20', 'course 2', 'group 2', 'category', 'site']));
    // Hiding course events leaves 'group 2', although that group belongs to a course: the types
    // are switched one by one.
    expect(shown({ course: false, site: false })).toEqual(new Set(['user', 'group 2', 'category']));
    expect(shown({ courseId: 2, categoryId: 4 })).toEqual(new Set(['user', 'course 2', 'group 2', 'category', 'site']));
    // Neither course 4 nor category 2 has events here, so those of courses, groups and categories
    // all go. Events of the user and the site stay whatever course is chosen.
    expect(shown({ courseId: 4, categoryId: 2 })).toEqual(new Set(['user', 'site']));
  });

  it('shows the events of its category too when a link names a course', async () => {
    await start();
    // The screen is a plain class and not created by Angular, so it needs an injection context
    // around its constructor.
    const screen = TestBed.runInInjectionContext(() => new AddonCalendarScreen(() => Promise.resolve()));
    // Given the course alone; load has to find its category, 4, by itself.
    screen.filter.set(newFilter(2));
    await screen.load();
    expect(screen.filter()).toMatchObject({ courseId: 2, categoryId: 4 });
  });

  // Months count from 1 in the address and in the app alike. The day is worked out with dateOf, so
  // the row holds in whatever zone the tests run. In the last row the event named after the # wins
  // over the day.
  it.each([
    ['view.php?view=month&cal_m=3&cal_y=2031', 'AddonCalendarIndexPage', { year: 2031, month: 3 }],
    ['view.php?view=day&time=1798848000', 'AddonCalendarDayPage', dateOf(1798848000)],
    ['view.php?view=upcoming&course=2', 'AddonCalendarIndexPage', { upcoming: true, courseId: 2 }],
    ['view.php?view=day&time=1798848000#event_101', 'AddonCalendarEventPage', { id: 101 }],
  ])('opens the address %s of its site', async (address, name, params) => {
    const { url } = await start();
    const [{ action }] = await CoreContentLinks.instance.getActionsFor(`${url}/calendar/${address}`);
    const opened: unknown[] = [];
    // Stands in for the navigator and notes the name and parameters of each page instead of
    // opening it.
    await action(undefined, { push: async (...page) => void opened.push(page) });
    expect(opened).toEqual([[name, expect.objectContaining(params)]]);
  });

  describe('reminds', () => {
    // The scheduled times in seconds, grouped by title. The sort compares them as text, which is
    // right as long as all have the same number of digits.
    const times = (): Record<string, number[]> => {
      const all = [...device.scheduled.values()].map(
        ({ title, trigger }) => [title, Number(trigger?.at) / 1000] as const,
      );
      const grouped = Map.groupBy(all, ([title]) => title ?? '');
      return Object.fromEntries([...grouped].map(([title, list]) => [title, list.map(([, at]) => at).sort()]));
    };
    // Reads from two days back, so that past events are among those that could wrongly get a
    // reminder, and returns the dentist as the site has it now.
    const readMonth = async (): Promise<AddonCalendarEvent> => {
      await forget();
      await AddonCalendar.instance.getEventsBetween(now() - 48 * HOUR, now() + 14 * 24 * HOUR);
      return AddonCalendar.instance.getEvent(DENTIST);
    };

    it('at the usual time, never of the past, and follows events that move or go', async () => {
      const demo = await start();
      const { timestart } = await readMonth();
      // The usual reminder comes one hour ahead until the user chooses otherwise. It is planned
      // after the read has returned, hence the waiting.
      await eventually(() => expect(times()).toMatchObject({ Dentist: [timestart - HOUR] }));
      expect(Object.keys(times())).not.toContain('Parents’ evening');
      expect([...device.scheduled.values()].every(({ trigger }) => Number(trigger?.at) > Date.now())).toBe(true);

      // In minutes: 30 moves the reminder from one hour to half an hour before the beginning.
      await AddonCalendar.instance.setDefaultNotificationTime(30);
      expect(times()).toMatchObject({ Dentist: [timestart - HOUR / 2] });
      const own = timestart - 2 * HOUR;
      await AddonCalendarReminders.instance.add(await readMonth(), own);
      // The user's own reminder stands first because two hours ahead is earlier than half an hour.
      expect(times()).toMatchObject({ Dentist: [own, timestart - HOUR / 2] });

      await demo.control({ calendar: { change: { id: DENTIST, timestart: timestart + 24 * HOUR } } });
      await readMonth();
      // Both keep their distance when the event moves by a day: the own one moves by 24 hours, and
      // the usual one, half an hour ahead, lands at 23.5 hours after the old beginning.
      await eventually(() => expect(times()).toMatchObject({ Dentist: [own + 24 * HOUR, timestart + 23.5 * HOUR] }));
      // Zero turns the usual reminder off for all events. The own one is independent of it and
      // stays.
      await AddonCalendar.instance.setDefaultNotificationTime(0);
      expect(times()).toEqual({ Dentist: [own + 24 * HOUR] });

      await demo.control({ calendar: { remove: DENTIST } });
      await forget();
      await AddonCalendar.instance.getEventsBetween(now() - 48 * HOUR, now() + 14 * 24 * HOUR);
      await eventually(() => expect(times()).toEqual({}));
    });

    it('no more of what the user has deleted, nor with a reminder that they took away', async () => {
      await start();
      const event = await readMonth();
      await eventually(() => expect(times()).toHaveProperty('Dentist'));
      offline(true);
      await AddonCalendarSync.instance.deleteEvent(event, false, siteId());
      await eventually(() => expect(times()).not.toHaveProperty('Dentist'));
      await AddonCalendarOffline.instance.discard(DENTIST, 'delete');
      // Planning is awaited here, so the next check needs no waiting.
      await AddonCalendarReminders.instance.plan(siteId());
      expect(times()).toHaveProperty('Dentist');
      offline(false);

      const [{ id, time }] = await AddonCalendar.instance.getEventReminders(DENTIST);
      // What is stored is a marker for the usual time and not a moment of its own.
      expect(time).toBe(USUAL);
      await AddonCalendarReminders.instance.cancel(id);
      // Reading the event again must not bring back a reminder that the user has taken away.
      await readMonth();
      expect(await AddonCalendar.instance.getEventReminders(DENTIST)).toEqual([]);
      expect(times()).not.toHaveProperty('Dentist');
    });

    it('of each date of an event that only the device has, and names its owner beside another account', async () => {
      const demo = await start();
      offline(true);
      const choir = form({ name: 'Choir', repeats: 3 });
      await AddonCalendarSync.instance.saveEvent({ eventId: -5, form: choir }, siteId());
      await eventually(() => expect(times()['Choir']).toHaveLength(3));
      // Saved again with two dates instead of three, so the reminder of the third has to go.
      await AddonCalendarSync.instance.saveEvent({ eventId: -5, form: { ...choir, repeats: 2 } }, siteId());
      await eventually(() => expect(times()['Choir']).toHaveLength(2));

      const texts = (): (string | undefined)[] => [...device.scheduled.values()].map(({ text }) => text);
      const first = siteId();
      const { fullname = '' } = CoreSites.instance.getCurrentSite()?.getInfo() ?? {};
      // While this is the one account on the device, its owner's name would tell nothing and is
      // left out.
      expect(texts().some((text) => text?.includes(fullname))).toBe(false);
      offline(false);
      await signIn(demo, 'teacher');
      // Plans for the first account while the second is signed in, and now the texts must name the
      // owner.
      await AddonCalendarReminders.instance.plan(first);
      expect(texts().filter((text) => text?.includes(fullname)).length).toBeGreaterThan(0);
    });

    it('and a tap opens the event', async () => {
      await start();
      await readMonth();
      // Listens before the tap, since an event that was sent earlier would be missed.
      const opened = new Promise((resolve) => CoreEvents.on(CoreEvents.LOAD_PAGE_MAIN_MENU, resolve));
      const reminder = await found(() => [...device.scheduled.values()].find(({ title }) => title === 'Dentist'));
      CoreApp.instance.setMainMenuOpen(1, true);
      device.on('click').next(reminder);
      expect(await opened).toMatchObject({ redirectPage: 'AddonCalendarEventPage', redirectParams: { id: DENTIST } });
    });
  });
});
