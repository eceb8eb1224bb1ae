import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { setUpClient } from '@testing/client';
import { CoreNavigatorProvider } from './navigator';

@Component({ selector: 'app-page', template: '' })
class Page {
  readonly records = TestBed.inject(CoreNavigatorProvider).getRecords<{ module: { id: number } }>();
}

describe('opening pages by name', () => {
  setUpClient(provideRouter([{ path: '**', component: Page }]));

  it('puts plain values into the address and gives records to the page', async () => {
    const navigator = TestBed.inject(CoreNavigatorProvider);
    const router = TestBed.inject(Router);
    navigator.registerPages({ AddonForumPage: 'forum/:cmId', CoreLoginSitesPage: '/login/sites' });
    await router.navigateByUrl('/home?x=1');

    const module = { id: 7 };
    expect(navigator.addressOf('AddonForumPage', { cmId: 'a/b', tab: 2, module, none: undefined })).toEqual({
      path: '/home/forum/a%2Fb',
      query: { tab: 2 },
      records: { module },
    });
    await navigator.push('AddonForumPage', { cmId: 7, tab: 2, module });
    expect(router.url).toBe('/home/forum/7?tab=2');
    expect(navigator.getRecords()).toEqual({ module });

    await navigator.push('CoreLoginSitesPage', {}, { root: true });
    expect(router.url).toBe('/login/sites');
    expect(navigator.getRecords()).toEqual({});
  });

  it('refuses what has no page, and a page without what it needs', async () => {
    const navigator = TestBed.inject(CoreNavigatorProvider);
    navigator.registerPages({ AddonForumPage: 'forum/:cmId' });
    await expect(navigator.push('NoPage')).rejects.toThrow('NoPage');
    await expect(navigator.push('AddonForumPage')).rejects.toThrow('cmId');
  });
});
