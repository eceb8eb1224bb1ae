import { TestBed } from '@angular/core/testing';
import { CoreDB, CoreSync } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { setUpClient } from '@testing/client';
import { CoreSitesProvider } from './sites';
import { siteSchemas } from './sites/schemas';
import { SITE_SCHEMA, initCoreSyncDB } from './sync';

describe('the bookkeeping of synchronisations', () => {
  setUpClient();
  beforeEach(() => {
    const sites = TestBed.inject(CoreSitesProvider);
    sites.getCurrentSiteId = () => 'current';
    sites.getSiteDb = async (id = 'current') => CoreDB.instance.getDB(id);
  });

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
    sync.blockOperation('quiz', 1);
    sync.blockOperation('quiz', 1, undefined, 'other');
    CoreEvents.trigger(CoreEvents.LOGOUT, undefined, 'current');
    expect([sync.isBlocked('quiz', 1), sync.isBlocked('quiz', 1, 'other')]).toEqual([false, true]);
    CoreEvents.trigger(CoreEvents.LOGOUT);
    expect(sync.isBlocked('quiz', 1, 'other')).toBe(false);
  });

  it('the last synchronisation replaces the one before it', async () => {
    initCoreSyncDB();
    await CoreDB.instance.getDB('current').createTablesFromSchema(siteSchemas.get(SITE_SCHEMA.name)!.tables!);

    const sync = CoreSync.instance;
    await expect(sync.getSyncRecord('quiz', 1)).rejects.toThrow('No records found.');
    await sync.insertOrUpdateSyncRecord('quiz', 1, { time: 1, warnings: '["lost"]' });
    await sync.insertOrUpdateSyncRecord('quiz', '1', { time: 2 });
    expect(await sync.getSyncRecord('quiz', 1)).toEqual({ component: 'quiz', id: '1', time: 2, warnings: null });
  });
});
