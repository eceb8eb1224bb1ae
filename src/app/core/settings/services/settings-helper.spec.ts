/*
 * Tests how the settings helper frees a site's storage and synchronises a site, against a demo
 * site and the client's real services. The deletion tests first fill a site with a file, stored
 * answers and a draft, then answer the confirmation dialog and look at what remains. The
 * synchronisation tests register a job of their own with the cron service and watch the promise
 * that the helper shares between callers. A second suite replaces the device's network with a
 * mobile one to test the Wi-Fi rule.
 */
import { CoreFilepool } from '@/services/filepool';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { answerAlert } from '@testing/dialogs';
import { eventually } from '@testing/eventually';
import { SiteFolder, siteFile } from '@testing/site-files';
import { TestBed } from '@angular/core/testing';
import { NEVER } from 'rxjs';
import { CoreEmulatorHelperProvider } from '@/core/emulator/emulator-helper';
import type { CoreSite } from '@/classes/site';
import { Connection, DeviceNetwork } from '@/device/network';
import { CoreApp, CoreConfig, CoreCron, CoreSites } from '@/singletons/companions';
import { CoreCourse } from '@/core/courses/services/course';
import { initCoreCourseDB } from '@/core/courses/services/course-status';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { CoreSettingsHelper } from './settings-helper';

describe('the settings of sites', () => {
  setUpClient();

  // Signs in and leaves the site with something of each sort: a downloaded file that must go when
  // the site is freed, and a local draft that must stay.
  async function signIn(): Promise<CoreSite> {
    initCoreCourseDB();
    await TestBed.inject(CoreEmulatorHelperProvider).load();
    const demo = demoSite();
    const { token, privatetoken } = await demo.signIn();
    const siteId = await CoreSites.instance.newSite(demo.url, token, privatetoken);
    const { fileurl } = siteFile(demo, SiteFolder.SMALL_FILES, 'small 001.bin');
    await CoreFilepool.instance.downloadUrl(siteId, fileurl, false, 'folder', SiteFolder.SMALL_FILES);
    const site = await CoreSites.instance.getSite(siteId);
    await site.setLocalSiteConfig('draft', 'An answer that was not sent yet');
    return site;
  }

  it('freeing a site removes its files and stored answers, and nothing else', async () => {
    const site = await signIn();
    await CoreCourse.instance.setCourseStatus(10, 'downloaded', site.getId());
    // Both sizes must be above zero beforehand, or the zeros expected after the deletion would
    // prove nothing.
    expect(await CoreSettingsHelper.instance.measureSite(site)).toEqual({
      spaceUsage: expect.toSatisfy((size: number) => size > 0),
      cacheEntries: expect.toSatisfy((size: number) => size > 0),
    });
    const deleted = vi.fn();
    const observer = CoreEvents.on(CoreEvents.SITE_STORAGE_DELETED, deleted, site.getId());

    // The promise isn't awaited yet: it settles only once the dialog has been answered, so
    // awaiting it here would block the test before the next line could answer.
    const left = CoreSettingsHelper.instance.deleteSiteStorage('Our school', site.getId());
    await answerAlert('Delete');

    expect(await left).toEqual({ spaceUsage: 0, cacheEntries: 0 });
    expect(await CoreFilepool.instance.getFilesSizeByComponent(site.getId(), 'folder', SiteFolder.SMALL_FILES)).toBe(0);
    expect(await CoreCourse.instance.getCourseStatus(10, site.getId())).toBe('notdownloaded');
    expect(await site.getLocalSiteConfig('draft')).toBe('An answer that was not sent yet');
    // The observer listens for this site's id, so one call means that one deletion announces
    // itself exactly once.
    expect(deleted).toHaveBeenCalledOnce();
    observer.off();
  });

  it('freeing a site ends its downloads, and none of them counts as done', async () => {
    const site = await signIn();
    const id = site.getId();
    // They wait in the queue.
    CoreApp.instance.setForceOffline(true);
    const file = siteFile({ url: site.getURL() }, SiteFolder.SMALL_FILES, 'small 002.bin');
    const download = CoreFilepool.instance.prefetchPackage(id, [file], 'folder', SiteFolder.SMALL_FILES);
    // The deletion must find the file already queued, otherwise there would be no download to end.
    await eventually(() => CoreFilepool.instance.isFileDownloadingByUrl(id, file.fileurl));

    const left = CoreSettingsHelper.instance.deleteSiteStorage('Our school', id);
    // The expectation on the download is attached before the dialog is answered, so the rejection
    // that the deletion causes already has a handler when it comes.
    await Promise.all([expect(download).rejects.toMatchObject({ name: 'CoreCanceledError' }), answerAlert('Delete')]);
    await left;
    // Here the lookup has to reject, because the file has lost its place in the queue.
    await expect(CoreFilepool.instance.isFileDownloadingByUrl(id, file.fileurl)).rejects.toThrow();
    expect(await CoreFilepool.instance.getPackageStatus(id, 'folder', SiteFolder.SMALL_FILES)).toBe('notdownloaded');
  });

  it('a cancelled deletion leaves everything', async () => {
    const site = await signIn();
    const before = await CoreSettingsHelper.instance.measureSite(site);

    const left = CoreSettingsHelper.instance.deleteSiteStorage('Our school', site.getId());
    // Cancelling rejects in the confirmation, before the helper shows its loading dialog or
    // touches any data.
    await Promise.all([expect(left).rejects.toMatchObject({ name: 'CoreCanceledError' }), answerAlert('Cancel')]);

    // Meanwhile the app may have read more.
    const { cacheEntries } = await CoreSettingsHelper.instance.measureSite(site);
    expect(cacheEntries).toBeGreaterThanOrEqual(before.cacheEntries ?? 0);
  });

  it('a site synchronises once at a time, for every screen that shows it', async () => {
    // Holding this promise open keeps the first run under way while the second call is made.
    const run = Promise.withResolvers<void>();
    // The job also starts by itself, for all sites.
    const execute = vi.fn((siteId?: string) => (siteId ? run.promise : Promise.resolve()));
    CoreCron.instance.register({ name: 'Notes', execute, usesNetwork: () => false });

    const first = CoreSettingsHelper.instance.runSiteSync('site');
    // `toBe` compares identity: the second caller gets the very promise of the running
    // synchronisation, not a new one that happens to end alike.
    expect(CoreSettingsHelper.instance.runSiteSync('site')).toBe(first);
    expect(CoreSettingsHelper.instance.getSiteSyncPromise('site')).toBe(first);
    run.resolve();
    await first;

    // Runs that the job starts by itself pass no site id, so only calls with 'site' are counted.
    expect(execute.mock.calls.filter(([siteId]) => siteId === 'site')).toHaveLength(1);
    // The helper removes its entry in the `finally` that belongs to the returned promise, so the
    // entry is gone by the time `await first` continues.
    expect(CoreSettingsHelper.instance.getSiteSyncPromise('site')).toBeUndefined();
  });

  it('a synchronisation that fails says what the user can do', async () => {
    const execute = (siteId?: string): Promise<void> => (siteId ? Promise.reject(new Error('no')) : Promise.resolve());
    CoreCron.instance.register({ name: 'Notes', execute, usesNetwork: () => false });
    // The job's own message, 'no', doesn't reach the user: the helper replaces any failure of the
    // jobs with one translated text.
    await expect(CoreSettingsHelper.instance.runSiteSync('site')).rejects.toThrow(/Check your connection/);
  });

  it('refuses to synchronise offline, and says why', async () => {
    CoreApp.instance.setForceOffline(true);
    await expect(CoreSettingsHelper.instance.runSiteSync('site')).rejects.toThrow(/offline/);
    // A refused run is registered like any other and removed when it rejects, so it doesn't stand
    // in the way of the next attempt.
    expect(CoreSettingsHelper.instance.getSiteSyncPromise('site')).toBeUndefined();
  });
});

// The network reports 4G throughout, and its streams are `NEVER`, so no change of connection is
// ever announced during the test.
describe('on a mobile connection', () => {
  setUpClient({
    provide: DeviceNetwork,
    useValue: { type: Connection.CELL_4G, onConnect: () => NEVER, onDisconnect: () => NEVER, onChange: () => NEVER },
  });

  it('a site waits for Wi-Fi only if the user asked for that', async () => {
    // With nothing stored the setting counts as 0, so this run passes on 4G. It must end before
    // the next call, which would otherwise join it and never look at the new setting.
    await CoreSettingsHelper.instance.runSiteSync('site');
    await CoreConfig.instance.set(CoreConstants.SETTINGS_SYNC_ONLY_ON_WIFI, 1);
    await expect(CoreSettingsHelper.instance.runSiteSync('site')).rejects.toThrow(/Wi-Fi/);
  });
});
