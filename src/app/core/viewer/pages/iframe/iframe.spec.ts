/*
 * Checks that the iframe page shows a web page when the app pushes it, but not when its address is
 * written into a link. One test tries both with the same address, so that only the way it arrives
 * differs.
 */
import { ComponentFixture } from '@angular/core/testing';
import { CoreNavigator } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { openPages, providePages } from '@testing/pages';
import { CoreViewerIframePage } from './iframe';

describe('A web page inside the app', () => {
  setUpClient(...providePages([{ path: 'more/viewer/iframe', component: CoreViewerIframePage }]));

  const frameOf = ({ nativeElement }: ComponentFixture<unknown>): HTMLIFrameElement | null =>
    nativeElement.querySelector('iframe');

  it('is one that the app chose, never one that stands in a link', async () => {
    const url = `${demoSite().url}/frames/inner.html`;
    // Encoded, so that its colon and slashes stay inside one parameter.
    const address = encodeURIComponent(url);
    // Gives title and address twice, as matrix parameters and as query parameters, to cover both
    // places in a link.
    const pages = await openPages(`/more/viewer/iframe;title=Sign%20in;url=${address}?title=Sign%20in&url=${address}`);
    await pages.whenStable();
    expect(frameOf(pages)).toBeNull();
    expect(pages.nativeElement.textContent).not.toContain('Sign in');
    expect(pages.nativeElement.querySelector('ion-back-button').defaultHref).toBe('/more');

    CoreNavigator.instance.registerPages({ CoreViewerIframePage: 'viewer/iframe' });
    await CoreNavigator.instance.push('CoreViewerIframePage', { frame: { title: 'Tides', url } });
    // The frame may be drawn only some time after the push has resolved, so this is tried until it
    // holds.
    await eventually(() => expect(frameOf(pages)?.src).toBe(url));
    expect(pages.nativeElement.textContent).toContain('Tides');
  });
});
