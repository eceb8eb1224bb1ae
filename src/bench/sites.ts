/*
 * Measures the cache of replies that a site keeps: how fast one is read, how many requests go out
 * for many reads at once, and whether a large cache slows down opening, sizing and invalidating.
 * For the comparisons of size, `signIn` gives two accounts, whose databases `fillCache` fills
 * directly, without asking the server. `missedPictures` watches the frames of the screen rather
 * than the time that the work takes.
 */
import { CoreSite, WS_CACHE_TABLE } from '@/classes/site';
import { CoreSites } from '@/singletons/companions';
import { Benchmark, BenchmarkContext, compare } from './benchmark';

/** A function whose answer is small, and one whose arguments can differ. */
const SMALL = 'tool_mobile_get_config';
const WITH_ARGUMENTS = 'core_group_get_activity_groupmode';

async function signIn({ site: url }: BenchmarkContext, username = 'student'): Promise<CoreSite> {
  const { token, privateToken } = await CoreSites.instance.getUserToken(url, username, 'school');
  return CoreSites.instance.getSite(await CoreSites.instance.newSite(url, token, privateToken));
}

async function fillCache(site: CoreSite, count: number): Promise<void> {
  const db = site.getDb();
  // About 1,900 characters each, so 20,000 of them come to some 38 MB.
  const data = JSON.stringify({ text: 'The tide comes in. '.repeat(100) });
  for (let from = 0; from < count; from += 1000) {
    // A thousand at a time, and the rest at the end: 20 replies make one batch of 20, and 20,000
    // make twenty batches.
    const rows = Array.from({ length: Math.min(1000, count - from) }, (_, index) => from + index);
    await db.executeBatch(
      rows.map((id) => [
        `INSERT OR REPLACE INTO ${WS_CACHE_TABLE} (id, data, key, expirationTime) VALUES (?, ?, ?, ?)`,
        [`reply${id}`, data, `key:${id}`, Date.now()],
      ]),
    );
  }
}

export const benchmarks: Benchmark[] = [
  {
    name: 'reading a cached answer of a site, against reading one record of its database',
    atMost: 2,
    measure: async (context) => {
      const site = await signIn(context);
      await site.read(SMALL);
      // Taking `id` out of an empty list would throw, so the read above has to put a reply there
      // first.
      const [{ id }] = await site.getDb().getRecords<{ id: string }>(WS_CACHE_TABLE);
      return compare(
        () => site.read(SMALL),
        () => site.getDb().getRecord(WS_CACHE_TABLE, { id }),
        300,
      );
    },
  },
  {
    name: 'requests for 100 reads that start together',
    atMost: 11,
    measure: async (context) => {
      const site = await signIn(context);
      const count = async (): Promise<number> =>
        ((await (await fetch(`${context.site}/__control`)).json()) as { requests: unknown[] }).requests.length;
      // Taken after signing in, whose requests would otherwise count as well.
      const before = await count();
      // The arguments differ, so no two reads ask for the same thing. A read that fails doesn't
      // end the count.
      await Promise.allSettled(Array.from({ length: 100 }, (_, cmid) => site.read(WITH_ARGUMENTS, { cmid })));
      return (await count()) - before;
    },
  },
  {
    // A picture is drawn when its callback runs; one that comes more than half a picture late was missed.
    name: 'pictures that the screen misses while a cached answer of 1 MB is handed out',
    atMost: 0,
    measure: async (context) => {
      const site = await signIn(context);
      // As JSON, an entry takes about 104 characters, so together they make a little over 1 MB.
      const settings = Array.from({ length: 10_000 }, (_, id) => ({ name: `setting${id}`, value: 'x'.repeat(70) }));
      // There has to be a row before the update, which changes rows and adds none.
      await site.read(SMALL);
      await site.getDb().updateRecords(WS_CACHE_TABLE, { data: JSON.stringify({ settings }) });

      return missedPictures(() => site.read(SMALL));
    },
  },
  {
    name: 'opening an account whose cache holds 20,000 replies, against one that holds 20',
    atMost: 1.2,
    measure: async (context) => {
      const [full, empty] = [await signIn(context), await signIn(context, 'teacher')];
      await fillCache(full, 20_000);
      await fillCache(empty, 20);
      const open = async (site: CoreSite): Promise<void> => {
        await CoreSites.instance.loadSite(site.getId());
        // What loading puts off until the first read is counted too.
        await site.read(SMALL, {}, { omitExpires: true });
      };
      return compare(
        () => open(full),
        () => open(empty),
      );
    },
  },
  {
    name: 'what an activity takes among 20,000 replies, against 20',
    atMost: 1.2,
    measure: async (context) => {
      const [full, empty] = [await signIn(context), await signIn(context, 'teacher')];
      await fillCache(full, 20_000);
      await fillCache(empty, 20);
      return compare(
        () => full.getComponentCacheSize('mod_forum', 7),
        () => empty.getComponentCacheSize('mod_forum', 7),
      );
    },
  },
  {
    name: 'invalidating replies among 20,000 by their key and by how it begins, against 20',
    atMost: 25,
    measure: async (context) => {
      const [full, empty] = [await signIn(context), await signIn(context, 'teacher')];
      await fillCache(full, 20_000);
      await fillCache(empty, 20);
      const invalidate = async (site: CoreSite): Promise<void> => {
        await site.invalidateWsCacheForKey('key:7');
        // In the full account more rows have to change, not just be searched: `key:17` begins 1 +
        // 10 + 100 + 1,000 = 1,111 of the 20,000 keys, but one of the 20.
        await site.invalidateWsCacheForKeyStartingWith('key:17');
      };
      return compare(
        () => invalidate(full),
        () => invalidate(empty),
      );
    },
  },
];

/** Measured where it counts: a picture is drawn after its callback, and a late callback means that one was left out. */
async function missedPictures(work: () => Promise<unknown>): Promise<number> {
  const rounds: number[] = [];
  for (let round = 0; round < 15; round++) {
    const times: number[] = [];
    let running = true;
    const watch = (time: number): void => {
      times.push(time);
      if (running) {
        requestAnimationFrame(watch);
      }
    };
    requestAnimationFrame(watch);
    // The quiet time on both sides shows the usual distance between pictures, and lets a late one
    // still come in.
    await new Promise((resolve) => setTimeout(resolve, 100));
    await work();
    await new Promise((resolve) => setTimeout(resolve, 100));
    running = false;
    // The slice moves the list by one, so `times[index]` is the picture before `time`.
    const gaps = times.slice(1).map((time, index) => time - times[index]);
    const usual = [...gaps].sort((a, b) => a - b)[Math.floor(gaps.length / 2)];
    // With a usual gap of 16 ms, one of 48 is three pictures long and means 2 missed; one of 20
    // rounds to one picture and means none.
    rounds.push(gaps.reduce((missed, gap) => missed + Math.round(gap / usual) - 1, 0));
  }
  return rounds.sort((a, b) => a - b)[Math.floor(rounds.length / 2)];
}
