/*
 * Puts the tab bar into a small menu and checks when a tab counts as being at its first page, and
 * that selecting it again leads back there. The first group opens a detail inside the split view
 * of the `more` tab; the second takes its routes from `buildMainMenuRoutes`, with a list as a tab
 * of its own.
 */
import { Component, signal, viewChild } from '@angular/core';
import { By } from '@angular/platform-browser';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { PAGES_BESIDE_LISTS, splitViewRoute } from '@/components/split-view/routes';
import { buildMainMenuRoutes } from '@/core/mainmenu/mainmenu-routing.module';
import type { CoreMainMenuHandlerToDisplay } from '@/core/mainmenu/services/mainmenu-delegate';
import { CoreApp, CoreNavigator } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { eventually, found } from '@testing/eventually';
import { openPages, providePages } from '@testing/pages';
import { CoreMainMenuTabsComponent } from './tabs';

/**
 * As media queries, 'not all' matches no screen and 'all' matches every one, so the width of the
 * test window plays no part.
 */
const when = signal('not all');

@Component({
  selector: 'app-list',
  imports: [CoreSplitViewComponent],
  template: '<core-split-view [when]="when">list</core-split-view>',
})
class ListPage {
  readonly panes = viewChild.required(CoreSplitViewComponent);
  /**
   * Read once, when the page is created: a test has to set the signal before it opens the pages.
   */
  protected readonly when = when();
}

@Component({ selector: 'app-detail', template: 'detail' })
class DetailPage {}

@Component({
  selector: 'app-menu',
  imports: [CoreMainMenuTabsComponent],
  template: '<core-mainmenu-tabs [tabs]="tabs" [loaded]="true" />',
})
class MenuPage {
  /**
   * Empty is enough, as the bar adds the `more` tab itself.
   */
  protected readonly tabs: CoreMainMenuHandlerToDisplay[] = [];
}

describe('the tab that is open', () => {
  setUpClient(
    ...providePages([
      {
        path: '',
        component: MenuPage,
        children: [splitViewRoute({ path: 'more', component: ListPage }, [{ path: 'detail', component: DetailPage }])],
      },
    ]),
  );

  it.each([
    ['leads back from a detail to its list on a phone', 'not all', false],
    ['has nowhere to go where both are shown', 'all', true],
  ])('%s', async (_rule, size, isAtRoot) => {
    when.set(size);
    const pages = await openPages('/more');
    const tabs = pages.debugElement.query(By.directive(CoreMainMenuTabsComponent))
      .componentInstance as CoreMainMenuTabsComponent;
    const list = pages.debugElement.query(By.directive(ListPage)).componentInstance as ListPage;
    expect(tabs.isAtRoot('more')).toBe(true);

    await list.panes().pushPath('detail');
    // The tab's page is still `/more` in both cases. Only a detail that covers the list makes the
    // answer false.
    await eventually(() => expect(tabs.isAtRoot('more')).toBe(isAtRoot));
    await tabs.select('more');
    expect(CoreApp.instance.getCurrentPage()).toBe('/more');
    await eventually(() => expect(pages.debugElement.query(By.directive(DetailPage))).toBe(null));
  });
});

describe('a list that is a tab', () => {
  const pages = [splitViewRoute({ path: 'list', component: ListPage }), { path: 'detail', component: DetailPage }];
  // Only the children are taken, so that `MenuPage` can stand where the real menu page would load.
  const [{ children }] = buildMainMenuRoutes(pages);
  setUpClient(...providePages([{ path: '', component: MenuPage, children }]), {
    provide: PAGES_BESIDE_LISTS,
    useValue: pages,
  });

  it('is the first page of its tab, and can be covered as a whole', async () => {
    when.set('all');
    CoreNavigator.instance.registerPages({ Detail: 'detail' });
    const shown = await openPages('/list');
    const tabs = shown.debugElement.query(By.directive(CoreMainMenuTabsComponent))
      .componentInstance as CoreMainMenuTabsComponent;
    // The redirect has led to `/list/list`, which counts as the first page just as `/list` does.
    expect(tabs.isAtRoot('list')).toBe(true);

    await CoreNavigator.instance.push('Detail');
    const detail = await found(() => document.querySelector('app-detail'));
    // Even with room for both, the detail is a page of the tab's own stack and not a pane within
    // the list.
    expect(detail.closest('app-list')).toBe(null);
    expect(tabs.isAtRoot('list')).toBe(false);
    await tabs.select('list');
    expect(tabs.isAtRoot('list')).toBe(true);
  });
});
