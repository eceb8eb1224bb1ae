/*
 * Walks through the badges feature in a browser against the demo site, from the list of a person's
 * badges to the details of one.
 */
import { page } from 'vitest/browser';
import { splitViewRoute } from '@/components/split-view/routes';
import { CoreSites } from '@/singletons/companions';
import { setUpClient, withFeatures } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { AddonBadgesModule } from './badges.module';
import { AddonBadgesIssuedBadgePage } from './pages/issued-badge/issued-badge';
import { AddonBadgesUserBadgesPage } from './pages/user-badges/user-badges';

describe('badges', () => {
  // The badge page is a child of the list's split view, and both are given as components, so
  // neither is loaded on demand here.
  setUpClient(
    withFeatures(AddonBadgesModule),
    ...providePages([
      {
        path: 'home',
        children: [
          splitViewRoute({ path: 'badges/:courseId/:userId', component: AddonBadgesUserBadgesPage }, [
            { path: 'badge/:courseId/:userId/:badgeHash', component: AddonBadgesIssuedBadgePage },
          ]),
        ],
      },
    ]),
  );

  it('are listed, and each tells who gave it and what for', async () => {
    await signIn(demoSite());
    // Signing in must come first, since the address contains the id of the current site's user.
    await openPages(`/home/badges/2/${CoreSites.instance.getCurrentSiteUserId()}`);
    await page.getByText('Limpet counter').click();
    await expect.element(page.getByText('For five hundred limpets, counted and written down.')).toBeVisible();
    await expect.element(page.getByText('Society of the Shore')).toBeVisible();
    // The link is found by the bare address, which is its text; the mailto: prefix is only in its
    // target.
    await expect.element(page.getByRole('link', { name: 'office@harbour.example' })).toBeVisible();
  });
});
