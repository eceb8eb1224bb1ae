import { CoreSync } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { signIn } from '@testing/signed-in';

describe('the bookkeeping of synchronisations', () => {
  setUpClient();

  it('an item is blocked until every operation on it has ended', () => {
    const sync = CoreSync.instance;
    expect(sync.isBlocked('quiz', 1)).toBe(false);
    sync.blockOperation('quiz', 1);
    sync.blockOperation('quiz', '1', 'player');
    sync.blockOperation('quiz', 1, 'player');
    sync.unblockOperation('quiz', '1');
    expect(sync.isBlocked('quiz', 1)).toBe(true);
    expect(sync.isBlocked('quiz', 2)).toBe(false);
    sync.unblockOperation('quiz', 1, 'player');
    expect(sync.isBlocked('quiz', 1)).toBe(false);

    sync.blockOperation('quiz', 1, 'player');
    sync.clearBlocks('quiz', 1);
    expect(sync.isBlocked('quiz', 1)).toBe(false);
  });

  it('leaving a site frees its items, and no others', () => {
    const sync = CoreSync.instance;
    sync.blockOperation('quiz', 1, undefined, 'left');
    sync.blockOperation('quiz', 1, undefined, 'other');
    CoreEvents.trigger(CoreEvents.LOGOUT, undefined, 'left');
    expect([sync.isBlocked('quiz', 1, 'left'), sync.isBlocked('quiz', 1, 'other')]).toEqual([false, true]);
    CoreEvents.trigger(CoreEvents.LOGOUT);
    expect(sync.isBlocked('quiz', 1, 'other')).toBe(false);
  });

  it('the last synchronisation replaces the one before it', async () => {
    const sync = CoreSync.instance;
    await signIn(demoSite());
    await expect(sync.getSyncRecord('quiz', 1)).rejects.toThrow('No records found.');
    await sync.insertOrUpdateSyncRecord('quiz', 1, { time: 1, warnings: '["lost"]' });
    await sync.insertOrUpdateSyncRecord('quiz', '1', { time: 2 });
    expect(await sync.getSyncRecord('quiz', 1)).toEqual({ component: 'quiz', id: '1', time: 2, warnings: null });
  });
});
