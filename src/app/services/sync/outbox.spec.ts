/*
 * Runs the outbox and its synchronisation against a demo site and checks what is sent, what stays
 * waiting and what is marked as refused. Two small features drive it: one writes ticks through the
 * signed-in site, the other keeps its "site" in memory so that a test can decide exactly how a try
 * ends. The outbox of the tests and the one inside the tick feature carry the same name, so they
 * read and write the same rows. Before each test there is a new demo site, a sign-in and an
 * emptied request log. Tests set up faults before the step that should meet them, then look at the
 * rows, the requests and the events.
 */
import type { DeviceFileEntry } from '@/device/file';
import { CoreApp, CoreFile, CoreSites, CoreSync } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { restartClient, setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { wordsOf } from './content-marks';
import { outboxJob } from './job';
import { CoreOutbox, CoreOutboxEntry, CoreUnsendableError } from './outbox';
import { CoreOutboxPlace, CoreOutboxSync } from './outbox-sync';
import { OUTBOX_SCHEMA, OUTBOX_TABLE } from './outbox-table';
import { getRefusedWork } from './refused-work';

/**
 * Holds just the new state. Which activity it is about stands in the key of the entry, so a later
 * tick of the same activity replaces the earlier one.
 */
interface Tick {
  completed: boolean;
}

/**
 * Faults are aimed at this function, and requests are counted by it, so it must be the same one
 * that `send` calls.
 */
const TICK = 'core_completion_update_activity_completion_status_manually';
const SYNCED = 'ticks_synced';
const COURSE = 2;

/** The smallest feature that works offline: activities ticked off by hand, by course. */
class TickSync extends CoreOutboxSync<Tick> {
  /** The ticks on the site that look like the one that is sent. */
  same: number[] = [];
  /**
   * Keys in the order in which entries were found to be on the site. It shows an arrival even
   * where no further request was made.
   */
  readonly deliveries: string[] = [];

  constructor() {
    super(new CoreOutbox<Tick>('Ticks'), 'ticks', SYNCED);
  }

  /**
   * The outbox stores items as text, so '2' has to become the number 2 again for those who listen
   * by course.
   */
  protected getEventData(item: string): object {
    return { courseId: Number(item) };
  }

  /**
   * The key comes back from the database as text: '209' is sent as `cmid` 209. The fields of the
   * data are spread beside it, so an extra field that a test puts there reaches the site too.
   */
  protected async send({ key, data }: CoreOutboxEntry<Tick>, siteId: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    await site.write(TICK, { cmid: Number(key), ...data });
  }

  /**
   * What counts is the difference to the numbers noted before sending. With none before and [1]
   * now, the change has arrived; with [1] both times, nothing new is there and it is sent again.
   */
  protected override async findSame(): Promise<number[]> {
    return this.same;
  }

  protected override async delivered({ key = '' }: CoreOutboxEntry<Tick>): Promise<void> {
    this.deliveries.push(key);
  }
}

/**
 * `basedOn` is the version of the page that the user had in front of them. Once the site is at
 * another version, somebody has written in between.
 */
interface Page {
  html: string;
  basedOn: number;
}

/** A page that several people write. The site tells its version, and gives back the words without their markup. */
class PageSync extends CoreOutboxSync<Page> {
  /**
   * Each write that gets through replaces this object and raises the version by one, so the first
   * one leads from 1 to 2.
   */
  site = { version: 1, html: 'One' };
  /** How the next tries end: before or after the site has written. */
  failures: ('before' | 'after' | 'refused after')[] = [];
  /**
   * Counts every try, also one that ends before anything is written.
   */
  sent = 0;

  constructor() {
    super(new CoreOutbox<Page>('Pages'), 'pages', 'pages_synced');
  }

  protected getEventData(): object {
    return {};
  }

  /**
   * The mark leaves out markup, so 'One' and '<b>One</b>' have the same one. That is why the
   * version is reported beside it: words alone can't tell whether a change of markup has arrived.
   */
  protected override async readPlace({ data }: CoreOutboxEntry<Page>): Promise<CoreOutboxPlace> {
    return { isUntouched: this.site.version === data.basedOn, mark: wordsOf(this.site.html) };
  }

  /**
   * Has to reduce the text in the same way as `readPlace`, or a page that did arrive would not be
   * recognised.
   */
  protected override async markOf({ data }: CoreOutboxEntry<Page>): Promise<string> {
    return wordsOf(data.html);
  }

  /**
   * Takes the next planned failure from the front of the list; once the list is empty, tries
   * succeed. 'before' leaves the page alone, the other two write it and then fail all the same.
   */
  protected async send({ data }: CoreOutboxEntry<Page>): Promise<void> {
    const failure = this.failures.shift();
    this.sent++;
    if (failure !== 'before') {
      this.site = { version: this.site.version + 1, html: data.html };
    }
    // The class of the error matters: `CoreUnsendableError` is treated like a refusal by the site,
    // a plain error like a lost connection, after which the change goes on waiting.
    if (failure) {
      throw failure === 'refused after' ? new CoreUnsendableError('There already') : new Error('No answer');
    }
  }
}

describe('work that waits to be sent', () => {
  setUpClient();

  // Rows are found by this name, so whatever is put in here is what `sync` sends.
  const outbox = new CoreOutbox<Tick>('Ticks');
  let demo: DemoSite;
  let siteId: string;
  let sync: TickSync;

  beforeEach(async () => {
    demo = demoSite();
    siteId = (await signIn(demo)).id!;
    sync = new TickSync();
    // Signing in makes requests of its own. They are dropped here so that the tests count from
    // zero.
    await demo.control({ clearRequests: true });
  });

  // A tick has no words to show, so `isWhole` says that it is worth keeping by itself.
  const about = { written: [], isWhole: true };
  const tick = (key: number, completed = true) => outbox.put({ item: COURSE, key, data: { completed }, about });
  // Counts requests, not calls: one request that carries the function twice would count once.
  const sentTicks = async () =>
    (await demo.requests()).filter(({ functions }) => functions.some(({ name }) => name === TICK)).length;
  // Keys come back as text. A refusal that is undefined means that the entry is still due to be
  // sent.
  const waiting = async () => (await outbox.list(COURSE)).map(({ key, refusal }) => [key, refusal]);

  // Three changes leave two entries, since the second one for 209 replaces the first. Both that
  // remain are completed, hence [true, true] and two requests.
  it('outlives the app, and is sent once, also when two ask for it', async () => {
    await tick(209, false);
    await tick(209);
    await tick(203);
    await restartClient();
    expect((await outbox.list(COURSE, siteId)).map(({ data }) => data.completed)).toEqual([true, true]);

    const [first, second] = await Promise.all([sync.sync(COURSE, siteId), sync.sync(COURSE, siteId)]);
    expect(first).toEqual({ updated: true, warnings: [] });
    // Compares identity: the second call gets the very result of the first, which shows that it
    // joined the running synchronisation instead of starting its own.
    expect(second).toBe(first);
    expect(await sentTicks()).toBe(2);
    expect(await outbox.has(COURSE, siteId)).toBe(false);
    expect(Date.now() - (await sync.getSyncTime(COURSE, siteId))).toBeLessThan(60_000);
  });

  // `put` reads the former entry and then writes the new row. A marking that slips in between
  // would hit the old row unnoticed, and the new one would not know that its predecessor was sent.
  // The lock makes the marking wait; by then the row has another id, so nothing is updated and it
  // gives false.
  it('knows what may have arrived of it, also when it is written anew just as it is sent', async () => {
    await tick(209);
    // Bound before the spy is set, so that the replacement can call the real method and not
    // itself.
    const get = outbox.get.bind(outbox);
    let sending: Promise<boolean> | undefined;
    vi.spyOn(outbox, 'get').mockImplementationOnce(async (...place) => {
      const former = await get(...place);
      sending = outbox.markSending(former!);
      // Leaves time for a marking that isn't held back by the lock to reach the database before
      // `put` goes on.
      await outbox.list();
      return former;
    });
    await tick(209, false);
    const isSent = await sending;
    // Either order is fine as long as both sides agree: marked in time means one earlier version,
    // too late means none.
    expect((await outbox.list(COURSE)).map(({ earlier }) => earlier.length)).toEqual([isSent ? 1 : 0]);
  });

  // The fault hits the first tick, 209; the one for 203 still goes through. So the same run
  // reports an update and a warning.
  it('what the site refuses stays, marked, until the user decides, and holds up nothing else', async () => {
    await demo.control({
      faults: [{ kind: 'error', function: TICK, error: { errorcode: 'locked', message: 'Locked by a teacher' } }],
    });
    await tick(209);
    await tick(203);
    const events: unknown[] = [];
    CoreEvents.on(SYNCED, (data) => events.push(data), siteId);

    await sync.syncAll();
    expect(events).toEqual([{ updated: true, warnings: ['Locked by a teacher'], courseId: COURSE, siteId }]);
    expect(await waiting()).toEqual([[String(209), 'Locked by a teacher']]);
    // It stands in the list of refused work, though nobody has written a word.
    expect((await getRefusedWork()).map(({ entry }) => entry.key)).toEqual([String(209)]);
    // Neither a further run nor a screen that opens may try the refused tick again, so the count
    // stays at two requests.
    await sync.syncAll();
    expect(await sync.syncIfNeeded(COURSE)).toBe(undefined);
    expect(await sentTicks()).toBe(2);

    // Counts as the decision of the user: the refusal no longer holds the tick back, and this time
    // the site takes it.
    expect(await sync.syncNow(COURSE)).toEqual({ updated: true, warnings: [] });
    expect(await waiting()).toEqual([]);
    // Other screens show it too, whichever asked.
    expect(events).toHaveLength(2);
  });

  it('stays, marked, also when the site has lost the function that takes it', async () => {
    await tick(209);
    await demo.control({ settings: { withoutFunctions: [TICK] } });
    // The client has to read the site info again to learn that the function is gone.
    await CoreSites.instance.updateSiteInfo();
    await sync.sync(COURSE);
    expect(await waiting()).toEqual([[String(209), expect.stringContaining("doesn't offer this")]]);
  });

  // The crab is all there is in `words`, so nothing remains of that text on a site without emoji.
  // The tick for 203 must get through nevertheless.
  it('stays, marked, also when nothing is left of it that the site can store', async () => {
    await demo.control({ settings: { storesEmoji: false } });
    await outbox.put({ item: COURSE, key: 209, data: { completed: true, words: '🦀' } as Tick, about });
    await tick(203);
    await sync.sync(COURSE);
    expect(await waiting()).toEqual([[String(209), expect.stringContaining('characters that this site')]]);
  });

  // The tick for 209 is refused and the answer to 203 is lost. Because the site did answer once,
  // the run gives both as warnings instead of failing, and 203 stays without a refusal.
  it('makes cached answers expire also when the site refuses it, since the site has gone on', async () => {
    const refusal = { kind: 'error', function: TICK, error: { errorcode: 'locked', message: 'Gone' } } as const;
    await demo.control({ faults: [refusal, { kind: 'lost', function: TICK, skip: 1 }] });
    const site = await CoreSites.instance.getSite(siteId);
    const readCourse = () => site.read('core_course_get_contents', { courseid: COURSE });
    // Fills the cache. Without the expiry, the same read further down would be answered from it
    // and make no request.
    await readCourse();
    await tick(209);
    await tick(203);
    // Also when the connection is lost at the next one.
    expect(await sync.sync(COURSE)).toEqual({ updated: false, warnings: ['Gone', expect.any(String)] });
    await demo.control({ clearRequests: true });
    await readCourse();
    expect(await demo.requests()).toHaveLength(1);
    expect(await waiting()).toEqual([
      [String(209), 'Gone'],
      [String(203), undefined],
    ]);
  });

  it('waits on when the site does not answer, and asks whether it arrived before it is sent again', async () => {
    await demo.control({ faults: [{ kind: 'lost', function: TICK }] });
    await tick(209);
    await expect(sync.sync(COURSE)).rejects.toThrow();
    expect(await waiting()).toEqual([[String(209), undefined]]);
    const sent = await sentTicks();

    // Now the site shows number 1, which wasn't there before sending. The entry is taken as
    // delivered, and the count of requests stays as it was.
    sync.same = [1];
    expect(await sync.sync(COURSE)).toEqual({ updated: true, warnings: [] });
    expect(await sentTicks()).toBe(sent);
    expect(await waiting()).toEqual([]);
    expect(sync.deliveries).toEqual(['209']);
  });

  // Number 1 is there before the first try and is noted as known, so finding it again proves
  // nothing.
  it('is sent again when the site only has an earlier one that looks the same', async () => {
    sync.same = [1];
    await demo.control({ faults: [{ kind: 'refuse', function: TICK }] });
    await tick(209);
    await expect(sync.sync(COURSE)).rejects.toThrow();
    const sent = await sentTicks();
    expect(await sync.sync(COURSE)).toEqual({ updated: true, warnings: [] });
    expect(await sentTicks()).toBeGreaterThan(sent);
  });

  it('is known to have arrived at once, when only the answer to who saves it got lost', async () => {
    await demo.control({ faults: [{ kind: 'lost', function: TICK }] });
    const findSame = vi.spyOn(sync as unknown as { findSame(): Promise<number[]> }, 'findSame');
    // The first answer belongs to the look before sending, the later ones to the look after it.
    // Number 1 is new, so the same call to `save` can already report success.
    findSame.mockResolvedValueOnce([]).mockResolvedValue([1]);
    expect(await sync.save({ item: COURSE, key: 209, data: { completed: true }, about })).toBe(true);
  });

  it('is known to have arrived at once also when it was sent by itself', async () => {
    await demo.control({ faults: [{ kind: 'lost', function: TICK }] });
    const findSame = vi.spyOn(sync as unknown as { findSame(): Promise<number[]> }, 'findSame');
    findSame.mockResolvedValueOnce([]).mockResolvedValue([1]);
    await tick(209);
    await sync.syncAll();
    expect(await waiting()).toEqual([]);
    expect(sync.deliveries).toEqual(['209']);
  });

  // `save` gives false when the answer takes too long, while the sending goes on. The event tells
  // the end of it, and the single request shows that nothing was sent a second time.
  it('keeps nobody waiting for a slow site: lists hear when it was sent', async () => {
    await demo.control({ faults: [{ kind: 'slow', function: TICK, delay: 1500 }] });
    const event = new Promise((resolve) => CoreEvents.on(SYNCED, resolve, siteId));
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    try {
      const saved = sync.save({ item: COURSE, key: 209, data: { completed: true }, about });
      // The entry is marked just before it is sent. Moving the clock before that could pass over a
      // wait that hasn't begun.
      await eventually(async () => expect((await outbox.list(COURSE))[0]?.maybeSent).toBe(true));
      vi.advanceTimersByTime(10_000);
      expect(await saved).toBe(false);
    } finally {
      vi.useRealTimers();
    }
    expect(await event).toMatchObject({ updated: true, courseId: COURSE });
    expect(await waiting()).toEqual([]);
    expect(await sentTicks()).toBe(1);
  });

  describe('on what several people write', () => {
    // Every text claims to be based on version 1, which fits the site until the first write has
    // arrived.
    const write = (pages: PageSync, html: string) =>
      pages['outbox'].put({ item: 1, key: 'page', data: { html, basedOn: 1 }, about });
    const refusalsIn = async (pages: PageSync) => (await pages['outbox'].list()).map(({ refusal }) => refusal);

    // With 'before', the version is still 1 at the second try, so the page is sent again although
    // its words look the same. With 'after', the site is at version 2 and says 'Two', so one try
    // is enough. In the last case the refusal comes from a page that already says 'Two', and no
    // refusal may remain.
    it.each<{ what: string; tries: PageSync['failures']; html: string; sent: number }>([
      {
        what: 'is sent again when it never arrived, also if only a word was made bold',
        tries: ['before'],
        html: '<b>One</b>',
        sent: 2,
      },
      { what: 'is sent once when only the answer got lost', tries: ['after'], html: 'Two', sent: 1 },
      {
        what: 'has arrived when a slow site refuses it as a second one',
        tries: ['before', 'refused after'],
        html: 'Two',
        sent: 2,
      },
    ])('$what', async ({ tries, html, sent }) => {
      const pages = new PageSync();
      // A copy, since `send` takes the failures out of the list one by one.
      pages.failures = [...tries];
      await write(pages, html);
      // How the first try ends is of no interest here; the state after the second one is what is
      // checked.
      await pages.sync(1).catch(() => undefined);
      await pages.sync(1);
      expect([pages.site.html, pages.sent, await refusalsIn(pages)]).toEqual([html, sent, []]);
    });

    it('takes the place of its own earlier version, whose answer got lost, and never of a colleague’s', async () => {
      const pages = new PageSync();
      pages.failures = ['after'];
      // Keeps the device from finding out at once that 'Two' arrived, so the entry stays marked as
      // maybe sent.
      vi.spyOn(pages as unknown as { hasArrived(): Promise<boolean> }, 'hasArrived').mockRejectedValueOnce('Offline');
      await write(pages, 'Two');
      await expect(pages.sync(1)).rejects.toThrow();
      // The site is at version 2 and not at 1, but it says 'Two', which the new entry carries as
      // its earlier version. So 'Three' may replace it.
      await write(pages, 'Three');
      await pages.sync(1);
      expect([pages.site.html, await refusalsIn(pages)]).toEqual(['Three', []]);

      // The former entry is gone after its delivery, so this one has no earlier version. Based on
      // 1 while the site is at 3, it counts as written over someone else's text and is refused.
      await write(pages, 'Four');
      await pages.sync(1);
      expect([pages.site.html, await refusalsIn(pages)]).toEqual(['Three', [expect.stringContaining('changed')]]);
    });

    it('has arrived, also when a colleague wrote over it before the device could see that', async () => {
      const pages = new PageSync();
      await write(pages, 'Two');
      const read = vi.spyOn(pages as unknown as { readPlace(): Promise<CoreOutboxPlace> }, 'readPlace');
      // The look before sending succeeds, the one after it fails: the site has the page, but the
      // device can't read what stands there now.
      read.mockResolvedValueOnce({ isUntouched: true, mark: 'One' }).mockRejectedValueOnce(new Error('No answer'));
      await expect(pages.sync(1)).rejects.toThrow('No answer');
      // Until then a form begins with it.
      expect(await refusalsIn(pages)).toEqual([undefined]);
      // Sending led to version 2, so 3 is the colleague's. The words no longer match, yet the page
      // must not be sent again: the count stays at 1.
      pages.site = { version: 3, html: 'Three' };
      expect(await pages.sync(1)).toEqual({ updated: true, warnings: [] });
      expect([pages.site.html, pages.sent, await refusalsIn(pages)]).toEqual(['Three', 1, []]);
    });

    it('can be taken back until it is on its way', async () => {
      const pages = new PageSync();
      await write(pages, 'Two');
      expect(await pages.takeBack(1, 'page')).toBe(true);
      await pages.sync(1);
      expect(pages.sent).toBe(0);

      // Even a try that never reached the site leaves the entry marked as sent. Taking back
      // deletes just unmarked rows, so it gives false and the entry stays.
      pages.failures = ['before', 'before'];
      await write(pages, 'Two');
      await expect(pages.sync(1)).rejects.toThrow();
      expect(await pages.takeBack(1, 'page')).toBe(false);
    });
  });

  // With an empty outbox the answer is a plain result, even offline. The error appears once
  // something waits, and then without any request.
  it('without a network nothing is tried, and with nothing to send nothing fails', async () => {
    CoreApp.instance.setForceOffline(true);
    expect(await sync.sync(COURSE)).toEqual({ updated: false, warnings: [] });
    await tick(209);
    await expect(sync.sync(COURSE)).rejects.toThrow('You are offline');
    expect(await sentTicks()).toBe(0);
  });

  it('leaves alone what is being edited, and loads the feature only when something waits', async () => {
    const load = vi.fn(async () => sync);
    const job = outboxJob('Ticks', load);
    await job.execute?.();
    expect(load).not.toHaveBeenCalled();

    await tick(209);
    // The same name and item as the synchronisation uses, as if a form of that course were open.
    // The job loads the feature, finds the item blocked and sends nothing.
    CoreSync.instance.blockOperation('ticks', COURSE);
    await job.execute?.();
    expect([load.mock.calls.length, await sentTicks()]).toEqual([1, 0]);
    // The next run of the job may be far off.
    CoreSync.instance.unblockOperation('ticks', COURSE);
    await eventually(async () => expect(await waiting()).toEqual([]));
    expect(await sentTicks()).toBe(1);

    // A screen that is opened right after that sends what was written since.
    await tick(203);
    // The last synchronisation was only a moment ago, but that must not hold back a tick that was
    // made after it.
    expect(await sync.syncIfNeeded(COURSE)).toEqual({ updated: true, warnings: [] });
  });

  // The statement alongside fails because its table doesn't exist. The batch is undone as a whole,
  // so the change isn't stored either.
  it('is written together with the local change or not at all', async () => {
    const broken = outbox.put({ item: 1, data: { completed: true }, about }, siteId, [
      'INSERT INTO nowhere VALUES (1)',
    ]);
    await expect(broken).rejects.toThrow();
    expect(await outbox.has()).toBe(false);
  });

  it('keeps the words of changes that have waited since before these said what they are about', async () => {
    const db = await CoreSites.instance.getSiteDb(siteId);
    // Brings the table back to the shape without the four added columns. The row has a refusal so
    // that it turns up among the refused work.
    await db.executeBatch([
      `ALTER TABLE ${OUTBOX_TABLE} DROP COLUMN about`,
      `ALTER TABLE ${OUTBOX_TABLE} DROP COLUMN known`,
      `ALTER TABLE ${OUTBOX_TABLE} DROP COLUMN mark`,
      `ALTER TABLE ${OUTBOX_TABLE} DROP COLUMN earlier`,
      `INSERT INTO ${OUTBOX_TABLE} (outbox, item, data, time, files, refusal)
        VALUES ('Ticks', '1', '{"reply":{"id":5,"message":"<p>Mine</p>"}}', 1, '[]', 'No')`,
    ]);
    await OUTBOX_SCHEMA.migrate?.(db, 1, siteId);
    // A second run finds all columns and adds none; adding one that exists would be an error in
    // SQLite.
    await OUTBOX_SCHEMA.migrate?.(db, 1, siteId);
    const [{ entry }] = await getRefusedWork();
    // Without `about`, the words are searched for in the data: the number 5 is passed over, while
    // the message counts as words because it contains a '<'.
    expect(entry).toMatchObject({ about: { written: ['<p>Mine</p>'] }, known: [], earlier: [], refusal: 'No' });
  });

  it('keeps its files for as long as it waits, and says when one is gone', async () => {
    const data = { completed: true };
    const pick = (name: string) => CoreFile.instance.writeFile(`tmp/picked/${name}`, name);
    const first = [await pick('first.txt')];
    await outbox.put({ item: 1, key: 'report', data, about, files: first });
    const [sent] = await outbox.list(1);
    await outbox.put({ item: 1, key: 'report', data, about, files: [...first, await pick('second.txt')] });
    // Empties the place the files were picked from. What is found afterwards can come only from
    // the copies that belong to the change.
    await CoreFile.instance.clearTmpFolder();

    // The first version was on its way when the second one was stored.
    await outbox.remove(sent);
    const [entry] = await outbox.list(1);
    // The second version took over the `filesId` of the first. Removing the first finds a row that
    // still uses it and leaves the files alone.
    const files = await outbox.getFiles(entry);
    expect(files.map((file) => (file as DeviceFileEntry).name)).toEqual(['first.txt', 'second.txt']);
    expect(await outbox.uploadFiles(entry, siteId)).toBeGreaterThan(0);

    await CoreFile.instance.removeFileByFileEntry(files[0] as DeviceFileEntry);
    // The list names two files but one is left, so trying again can't help. That turns the failed
    // upload into an error that marks the change.
    await expect(outbox.uploadFiles(entry, siteId)).rejects.toBeInstanceOf(CoreUnsendableError);
    await outbox.remove(entry);
    expect(await outbox.getFiles(entry)).toEqual([]);
  });

  // Gives the number of files and of the draft area. Without a list and a former change there is
  // neither; without a list later on, the former file is carried over; an empty list removes it
  // but still yields an area, so that the site is told.
  it('changes no files unless it is about them, and can take the last one off the site', async () => {
    const stored = async (files?: DeviceFileEntry[]) => {
      await outbox.put({ item: 1, key: 'report', data: { completed: true }, about, files });
      const [entry] = await outbox.list(1);
      return [entry.files.length, await outbox.uploadFiles(entry, siteId)];
    };
    expect(await stored()).toEqual([0, undefined]);
    await stored([await CoreFile.instance.writeFile('tmp/picked/a.txt', 'a')]);
    // The user only went over the text again.
    expect(await stored()).toEqual([1, expect.any(Number)]);
    // The number of an area that is always empty.
    expect(await stored([])).toEqual([0, 1]);
  });

  it('what the site refuses while its form is open leaves the form all its files', async () => {
    await demo.control({ faults: [{ kind: 'error', function: TICK, error: { errorcode: 'locked', message: 'No' } }] });
    const files = [await CoreFile.instance.writeFile('tmp/picked/report.txt', 'all of it')];
    // The form keeps what it has for a crash before the outbox forgets it.
    const resume = vi.fn(async () => expect(await outbox.has()).toBe(true));
    const form = { isClosed: false, release: vi.fn(), resume };
    const change = { item: COURSE, key: 209, data: { completed: true }, about, files };
    // While the form is open, the refusal goes to the form as an error, and the outbox gives the
    // change up instead of keeping it marked.
    await expect(sync.save(change, siteId, form)).rejects.toThrow('No');
    expect(resume).toHaveBeenCalledOnce();
    expect(await outbox.has()).toBe(false);
    // Saving the same files again works only if giving the change up has left them on the device.
    expect(await sync.save({ item: COURSE, key: 209, data: { completed: true }, about, files })).toBe(true);
  });

  it('what the site refuses after its form was left stays, marked', async () => {
    await demo.control({ faults: [{ kind: 'error', function: TICK, error: { errorcode: 'locked', message: 'No' } }] });
    const left = { isClosed: true, release: vi.fn(), resume: vi.fn() };
    // Nobody is there to see an error, so the call gives false and the refusal is written on the
    // entry instead.
    expect(await sync.save({ item: COURSE, key: 209, data: { completed: true }, about }, siteId, left)).toBe(false);
    expect(await waiting()).toEqual([['209', 'No']]);
    expect(left.release).toHaveBeenCalled();
  });

  // The site does answer with an error here, but it is about the session and not about the tick.
  // Marked as refused, the tick would no longer be sent by itself after the next sign-in.
  it('isn’t taken for refused when the session has expired', async () => {
    const error = { errorcode: 'accessexception', message: 'Invalid token - token expired' };
    await demo.control({ faults: [{ kind: 'error', function: TICK, error }] });
    await tick(209);
    await expect(sync.sync(COURSE)).rejects.toThrow();
    expect(await waiting()).toEqual([['209', undefined]]);
  });
});
