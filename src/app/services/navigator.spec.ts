/*
 * Checks how the navigator turns a page's name and parameters into an address and records, and how
 * a page gets them back. The first group compares addresses, using one empty page for every route.
 * The second opens typed pages over each other and reads their inputs, the page below and the
 * records. Each test registers its own pages before it opens any by name.
 */
import { Component, input } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { idParam, numberParam, switchParam } from '@/singletons/params';
import { setUpClient } from '@testing/client';
import { openPage, openPages, providePages } from '@testing/pages';
import { CoreNavigatorProvider } from './navigator';

@Component({ selector: 'app-page', template: '' })
class Page {
  readonly records = TestBed.inject(CoreNavigatorProvider).getRecords<{ module: { id: number } }>();
}

describe('opening pages by name', () => {
  // The wildcard lets any address open, so the tests can compare `router.url` without real routes.
  setUpClient(provideRouter([{ path: '**', component: Page }]));

  it('puts plain values into the address and gives records to the page', async () => {
    const navigator = TestBed.inject(CoreNavigatorProvider);
    const router = TestBed.inject(Router);
    navigator.registerPages({ AddonForumPage: 'forum/:cmId', CoreLoginSitesPage: '/login/sites' });
    await router.navigateByUrl('/home?x=1');

    const module = { id: 7 };
    // The tab comes from `/home?x=1` without its query. The slash in `a/b` is encoded, so the id
    // stays one segment; `tab` isn't in the route and goes behind it, the object becomes a record,
    // and `undefined` is dropped.
    expect(navigator.addressOf('AddonForumPage', { cmId: 'a/b', tab: 2, module, none: undefined })).toEqual({
      path: '/home/forum/a%2Fb;tab=2',
      records: { module },
    });
    await navigator.push('AddonForumPage', { cmId: 7, tab: 2, module });
    expect(router.url).toBe('/home/forum/7;tab=2');
    expect(navigator.getRecords()).toEqual({ module });

    // A route that begins with "/" isn't put inside the current tab.
    await navigator.push('CoreLoginSitesPage', {}, { root: true });
    expect(router.url).toBe('/login/sites');
    expect(navigator.getRecords()).toEqual({});
  });

  it('refuses what has no page, and a page without what it needs', async () => {
    const navigator = TestBed.inject(CoreNavigatorProvider);
    navigator.registerPages({ AddonForumPage: 'forum/:cmId' });
    // `addressOf` throws, but within the async `push`, so callers get a rejected promise.
    await expect(navigator.push('NoPage')).rejects.toThrow('NoPage');
    await expect(navigator.push('AddonForumPage')).rejects.toThrow('cmId');
  });
});

describe('what a page was opened with', () => {
  @Component({ selector: 'app-typed', template: '' })
  class TypedPage {
    /**
     * Inputs arrive as text from the address; the transforms give them their types, while `title`
     * stays as it is.
     */
    readonly wikiId = input.required({ transform: idParam });
    readonly pageId = input(undefined, { transform: numberParam });
    readonly canEdit = input(undefined, { transform: switchParam });
    readonly title = input<string>();
  }

  setUpClient(...providePages([{ path: 'home/wiki/:wikiId', component: TypedPage }]));

  it('keeps its types, also after a reload, and a page opens over another of its own kind', async () => {
    const navigator = TestBed.inject(CoreNavigatorProvider);
    navigator.registerPages({ AddonWikiPage: 'wiki/:wikiId' });
    const pages = await openPages('/home/wiki/7;pageId=5;canEdit=false;title=A%20%281.2%29');
    const first = openPage<TypedPage>(pages);
    expect([first.wikiId(), first.pageId(), first.canEdit(), first.title()]).toEqual([7, 5, false, 'A (1.2)']);

    // Records of activities carry functions, which the browser can't keep.
    const module = { id: 7, action: () => undefined };
    // The function makes `structuredClone` throw, so the record is copied through JSON, which
    // drops `action`. `title` is null and reaches neither the address nor the records.
    expect(await navigator.push('AddonWikiPage', { wikiId: 7, pageId: 6, module, title: null })).toBe(true);
    const second = openPage<TypedPage>(pages);
    expect(second).not.toBe(first);
    // `canEdit` and `title` belonged to the address of the first page and don't carry over to the
    // second.
    expect([second.pageId(), second.canEdit(), second.title()]).toEqual([6, undefined, undefined]);
    expect(first.pageId()).toBe(5);
    // Read back from the address of the page below, so the values are text: '7', not 7.
    const below = { name: 'AddonWikiPage', params: { wikiId: '7', pageId: '5', canEdit: 'false', title: 'A (1.2)' } };
    expect(navigator.getPageBelow()).toEqual(below);
    expect(navigator.getRecords()).toEqual({ module: { id: 7 } });
  });

  // Each row holds the raw value, then the number and the switch expected from it. '0' is valid as
  // both, '12abc' is refused as a whole and not cut to 12, and a list gives neither.
  it.each<[unknown, number | undefined, boolean | undefined]>([
    ['12', 12, undefined],
    ['-1.5', -1.5, undefined],
    ['0', 0, false],
    ['', undefined, undefined],
    ['12abc', undefined, undefined],
    [['1', '2'], undefined, undefined],
    [undefined, undefined, undefined],
    [true, undefined, true],
    ['false', undefined, false],
  ])('reads %j as the number %s and the switch %s', (value, number, isOn) => {
    expect([numberParam(value), switchParam(value)]).toEqual([number, isOn]);
  });
});
