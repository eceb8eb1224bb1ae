/*
 * Starts the whole client with two extra features, one of which throws in its constructor. The
 * broken one may cost no more than a single logged error, while the other brings a route, a table
 * and a menu handler. The route can be looked up right after the start; the table and the enabled
 * handler need somebody signed in, so the sign-in comes in between.
 */
import { NgModule, inject } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { CoreMainMenuRoutingModule, MAIN_MENU_ROUTES } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreMainMenuDelegate, CoreMainMenuHandlers } from '@/core/mainmenu/services/mainmenu-delegate';
import { SQLiteDBMock } from '@/core/emulator/database/sqlitedb-mock';
import { CoreCronDelegate } from '@/services/cron';
import { registerSiteSchema } from '@/services/sites';
import { CoreSites } from '@/singletons/companions';
import { forgetSingletonInstances } from '@/singletons/singleton';
import { withFeatures } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { AppModule } from './app.module';

@NgModule()
class BrokenModule {
  constructor() {
    throw new Error('Broken');
  }
}

@NgModule({ imports: [CoreMainMenuRoutingModule.forChild([{ path: 'diary', children: [] }])] })
class DiaryModule {
  constructor() {
    registerSiteSchema({
      name: 'Diary',
      version: 1,
      tables: [{ name: 'diary', columns: [{ name: 'id', type: 'INTEGER', primaryKey: true }] }],
    });
    inject(CoreMainMenuDelegate).registerHandler({
      name: 'Diary',
      isEnabled: () => true,
      getDisplayData: () => ({ icon: 'fa-book', title: 'Diary', page: 'diary', class: 'diary' }),
    });
    inject(CoreCronDelegate).register({ name: 'Diary' });
  }
}

describe('the app', () => {
  it('plugs in its features, and names a broken one', async () => {
    const errors = vi.spyOn(console, 'error').mockReturnValue();
    SQLiteDBMock.folder = 'app-module/';
    forgetSingletonInstances();
    TestBed.configureTestingModule({ imports: [AppModule], providers: [withFeatures(BrokenModule, DiaryModule)] });
    TestBed.inject(AppModule);
    // The features are made while AppModule is constructed, so there is nothing to wait for.
    // Exactly one call also means that DiaryModule caused no such message.
    expect(errors).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('BrokenModule'), new Error('Broken'));
    errors.mockRestore();

    expect(TestBed.inject(MAIN_MENU_ROUTES).map(({ path }) => path)).toContain('diary');

    const site = await signIn(demoSite());
    // Zero records is the proof that the table exists, since counting in a missing one would fail.
    expect(await site.getDb().countRecords('diary')).toBe(0);
    // Whether a handler is enabled is found out asynchronously, so the answer may come after the
    // sign-in has ended.
    await eventually(() => expect(CoreMainMenuHandlers.instance.hasHandler('Diary', true)).toBe(true));
    await CoreSites.instance.logout();
  });
});
