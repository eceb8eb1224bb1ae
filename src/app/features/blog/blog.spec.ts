/*
 * Opens the blog's page in a browser against a demo site and checks that the toggle narrows the
 * list to the user's own entries.
 */
import { page } from 'vitest/browser';
import { setUpClient, withFeatures } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { AddonBlogModule } from './blog.module';
import { AddonBlogEntriesPage } from './pages/entries/entries';

describe('the blog', () => {
  setUpClient(
    withFeatures(AddonBlogModule),
    ...providePages([{ path: 'home', children: [{ path: 'blog', component: AddonBlogEntriesPage }] }]),
  );

  it('lists the entries of all, or only those of the user', async () => {
    await signIn(demoSite());
    await openPages('/home/blog');
    const other = page.getByRole('heading', { name: 'Notes from the survey & what comes next' });
    await expect.element(other).toBeVisible();
    await page.getByText('Only my own entries').click();
    // "Two herons" may well be listed before the click too, so the absence of the other entry is
    // what proves the filter.
    await expect.element(other).not.toBeInTheDocument();
    await expect.element(page.getByRole('heading', { name: 'Two herons' })).toBeVisible();
  });
});
