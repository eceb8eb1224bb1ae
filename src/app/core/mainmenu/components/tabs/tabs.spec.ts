import { Component, signal, viewChild } from '@angular/core';
import { By } from '@angular/platform-browser';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { splitViewRoute } from '@/components/split-view/routes';
import type { CoreMainMenuHandlerToDisplay } from '@/core/mainmenu/services/mainmenu-delegate';
import { CoreApp } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { eventually } from '@testing/eventually';
import { openPages, providePages } from '@testing/pages';
import { CoreMainMenuTabsComponent } from './tabs';

const when = signal('not all');

@Component({
  selector: 'app-list',
  imports: [CoreSplitViewComponent],
  template: '<core-split-view [when]="when">list</core-split-view>',
})
class ListPage {
  readonly panes = viewChild.required(CoreSplitViewComponent);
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
    await eventually(() => expect(tabs.isAtRoot('more')).toBe(isAtRoot));
    await tabs.select('more');
    expect(CoreApp.instance.getCurrentPage()).toBe('/more');
    await eventually(() => expect(pages.debugElement.query(By.directive(DetailPage))).toBe(null));
  });
});
