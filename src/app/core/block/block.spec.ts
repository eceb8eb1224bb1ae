/*
 * Renders a block of a type without a handler and checks that its title, content and footer reach
 * the page. The data goes through the real delegate, which falls back to the component for drawn
 * blocks.
 */
import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { signIn } from '@testing/signed-in';
import { CoreBlockComponent } from './components/block';

describe('a block that no feature knows', () => {
  setUpClient();

  it('shows what the site has drawn in it', async () => {
    await signIn(demoSite());
    const contents = { title: 'Tides', content: '<p>Low water at <b>seven</b>.</p>', footer: '<p>Mind the rocks</p>' };
    const { componentRef, nativeElement } = TestBed.createComponent(CoreBlockComponent);
    // The delegate falls back only if `content` or `footer` is filled; a title alone would show
    // nothing.
    componentRef.setInput('block', { name: 'html', visible: true, instanceid: 6, contents });
    componentRef.setInput('contextLevel', 'user');
    document.body.append(nativeElement as HTMLElement);
    // `expect.element` asks again until the heading is there, which bridges the lookup and the
    // lazy import.
    await expect.element(page.getByRole('heading', { name: 'Tides' })).toBeVisible();
    await expect.element(page.getByText('Low water at seven.')).toBeVisible();
    await expect.element(page.getByText('Mind the rocks')).toBeVisible();
  });
});
