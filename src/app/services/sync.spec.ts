/*
 * Checks that editing and synchronising an item exclude each other, and that simultaneous requests
 * share one run. The first tests call the `CoreSync` singleton directly, with blocks and runs kept
 * in memory by site, component and id. The page tests drive the same singleton through
 * `CoreSyncPageBlock`, using promises resolved by hand to fix the order of saving, closing and
 * sending. The last test goes through the site's database instead, so it signs in first.
 */
import { EnvironmentInjector, createEnvironmentInjector, runInInjectionContext } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { CoreSync } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { CoreSyncBlockedError } from './sync';
import { CoreSyncPageBlock } from './sync/page-block';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';

describe('the bookkeeping of synchronisations', () => {
  setUpClient();

  it('an item is blocked until every operation on it has ended', () => {
    const sync = CoreSync.instance;
    expect(sync.isBlocked('quiz', 1)).toBe(false);
    sync.blockOperation('quiz', 1);
    // The ids 1 and '1' both give the key `quiz#1`. Its operations form a set, here '-' and
    // 'player', so blocking 'player' twice still needs only one unblock.
    sync.blockOperation('quiz', '1', 'player');
    sync.blockOperation('quiz', 1, 'player');
    sync.unblockOperation('quiz', '1');
    expect(sync.isBlocked('quiz', 1)).toBe(true);
    expect(sync.isBlocked('quiz', 2)).toBe(false);
    sync.unblockOperation('quiz', 1, 'player');
    expect(sync.isBlocked('quiz', 1)).toBe(false);

    sync.blockOperation('quiz', 1, 'player');
    // Drops the whole set of operations, so the caller needn't know that 'player' holds the block.
    sync.clearBlocks('quiz', 1);
    expect(sync.isBlocked('quiz', 1)).toBe(false);
  });

  it('leaving a site frees its items, and no others', () => {
    const sync = CoreSync.instance;
    sync.blockOperation('quiz', 1, undefined, 'left');
    sync.blockOperation('quiz', 1, undefined, 'other');
    CoreEvents.trigger(CoreEvents.LOGOUT, undefined, 'left');
    expect([sync.isBlocked('quiz', 1, 'left'), sync.isBlocked('quiz', 1, 'other')]).toEqual([false, true]);
    // Without a site id the handler clears the blocks of every site, so 'other' is freed too.
    CoreEvents.trigger(CoreEvents.LOGOUT);
    expect(sync.isBlocked('quiz', 1, 'other')).toBe(false);
  });

  it('who asks for a synchronisation while one runs gets the outcome of that one', async () => {
    const sync = CoreSync.instance;
    const site = Promise.withResolvers<string>();
    const sent = vi.fn(() => site.promise);
    const runs = [sync.runOnce('notes', 5, sent), sync.runOnce('notes', '5', sent)];
    const others = [sync.runOnce('notes', 6, sent), sync.runOnce('notes', 5, sent, 'another-site')];
    // `runOnce` registers the run at once but calls `sent` a microtask later. Four requests make
    // three calls: the two for item 5 share one, while item 6 and the other site have their own.
    await Promise.resolve();
    expect(sent).toHaveBeenCalledTimes(3);

    site.reject(new Error('no answer'));
    expect((await Promise.allSettled([...runs, ...others])).map(({ status }) => status)).toEqual(
      Array.from({ length: 4 }, () => 'rejected'),
    );
    // A failed run doesn't stand in the way of the next one.
    expect(await sync.runOnce('notes', 5, async () => 'sent')).toBe('sent');
  });

  describe('a page that edits an item', () => {
    // Each page gets its own injector, so that one can be closed while the other stays open.
    const open = () => {
      const injector = createEnvironmentInjector([], TestBed.inject(EnvironmentInjector));
      return { block: runInInjectionContext(injector, () => new CoreSyncPageBlock()), close: () => injector.destroy() };
    };
    const synchronise = () => CoreSync.instance.runOnce('forum', 1, async () => 'sent');

    it('reads only when a running synchronisation has ended, and no other begins until all such pages are closed', async () => {
      const events: string[] = [];
      const site = Promise.withResolvers<void>();
      const run = CoreSync.instance.runOnce('forum', 1, () => site.promise.then(() => events.push('sent')));
      const [first, second] = [open(), open()];
      // Not awaited here: it waits for the run, which can't end before `site` is resolved further
      // down.
      const reading = first.block.take('forum', 1).then(() => events.push('read'));
      await second.block.take('forum', 2);
      void second.block.take('forum', 1);
      expect(events).toEqual([]);
      site.resolve();
      await Promise.all([run, reading]);
      expect(events).toEqual(['sent', 'read']);

      first.close();
      // The second page has moved from item 2 to item 1, so closing the first doesn't free it.
      await expect(synchronise()).rejects.toBeInstanceOf(CoreSyncBlockedError);
      second.close();
      await Promise.resolve();
      expect(await synchronise()).toBe('sent');
    });

    it('blocks nothing once it is closed, but holds the block while its last save runs', async () => {
      const { block, close } = open();
      await block.take('forum', 1);
      const save = Promise.withResolvers<void>();
      const saved = block.hold(save.promise);
      close();
      // Were this to block the item again, the final synchronisation would never get through.
      await block.take('forum', 1);
      await expect(synchronise()).rejects.toBeInstanceOf(CoreSyncBlockedError);
      save.resolve();
      await saved;
      // The block may end slightly after `saved` does, so the attempt is repeated until it isn't
      // refused.
      await eventually(async () => expect(await synchronise()).toBe('sent'));
    });
  });

  it('the last synchronisation replaces the one before it', async () => {
    const sync = CoreSync.instance;
    await signIn(demoSite());
    await expect(sync.getSyncRecord('quiz', 1)).rejects.toThrow('No records found.');
    await sync.insertOrUpdateSyncRecord('quiz', 1, { time: 1, warnings: '["lost"]' });
    // The same primary key, since ids are stored as text. The missing warnings become null rather
    // than keeping '["lost"]'.
    await sync.insertOrUpdateSyncRecord('quiz', '1', { time: 2 });
    expect(await sync.getSyncRecord('quiz', 1)).toEqual({ component: 'quiz', id: '1', time: 2, warnings: null });
  });
});
