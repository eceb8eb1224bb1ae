/*
 * Runs the screen of a book in a browser against a demo site. The tests check which chapter is
 * shown after a link, after a reload and after a failed request, and that links are left alone
 * where books are switched off. Each test signs in to a demo site of its own before it opens a
 * page or a link.
 */
import { Location } from '@angular/common';
import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { CoreContentLinksHelper } from '@/core/content-links/services/helper';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { setUpClient, withFeatures } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { AddonModBookModule } from './book.module';
import { indexScreen } from './handlers';

/**
 * Stands in the route as cmId and in the links as id.
 */
const POCKET_GUIDE = 2050;

describe('a book', () => {
  setUpClient(
    withFeatures(AddonModBookModule),
    ...providePages([{ path: 'home', children: [moduleRoute('book/:cmId', indexScreen)] }]),
  );

  it('opens at the chapter to which a link leads, also from another of its chapters', async () => {
    const site = await signIn(demoSite());
    await openPages(`/home/book/${POCKET_GUIDE}`);
    await expect.element(page.getByText('Look first, touch later, take nothing home.')).toBeVisible();

    // The book is already open at another chapter, so this link has to change the chapter of a
    // book that is on the screen.
    const link = `${site.getURL()}/mod/book/view.php?id=${POCKET_GUIDE}&chapterid=3`;
    expect(await CoreContentLinksHelper.instance.handleLink(link)).toBe(true);
    await expect.element(page.getByText('They walk sideways, but not always.')).toBeVisible();
    // More than one button may bear the title of a chapter, and a click needs a single match.
    await page.getByRole('button', { name: 'Limpets' }).first().click();
    await expect.element(page.getByText('Each one comes back to its own scar in the rock.')).toBeVisible();
  });

  it('does not open by a link to a chapter where the site has switched books off', async () => {
    const demo = demoSite();
    // Set before signing in, so that the client meets the setting from the start.
    await demo.control({
      settings: { config: { tool_mobile_disabledfeatures: 'CoreCourseModuleDelegate_AddonModBook' } },
    });
    const site = await signIn(demo);
    // The same link as in the first test, so the refusal comes from the setting and not from the
    // address.
    const link = `${site.getURL()}/mod/book/view.php?id=${POCKET_GUIDE}&chapterid=3`;
    expect(await CoreContentLinksHelper.instance.handleLink(link)).toBe(false);
  });

  it('is open at the same chapter when the phone loads it again', async () => {
    await signIn(demoSite());
    const pages = await openPages(`/home/book/${POCKET_GUIDE}`);
    await page.getByRole('button', { name: 'Table of contents' }).click();
    await page.getByText('Seaweeds').click();
    await expect.element(page.getByText('Green at the top, brown in the middle, red below.')).toBeVisible();
    // Has to be taken before the pages are destroyed. Handing it to the new pages imitates a
    // reload, after which the component finds the recorded chapter and starts there.
    const state = TestBed.inject(Location).getState() as object;
    pages.destroy();
    await openPages(`/home/book/${POCKET_GUIDE}`, state);
    await expect.element(page.getByText('Green at the top, brown in the middle, red below.')).toBeVisible();
  });

  it('lets the others be read when one chapter is out of reach', async () => {
    const demo = demoSite();
    await signIn(demo);
    // So many refusals that repeated requests for this chapter fail as well, while the other
    // chapters stay within reach.
    await demo.control({ faults: [{ kind: 'refuse', times: 1000, path: '/chapter/1/' }] });
    await openPages(`/home/book/${POCKET_GUIDE}`);
    await expect.element(page.getByText("This chapter couldn't be loaded.")).toBeVisible();
    await page.getByRole('button', { name: 'Table of contents' }).click();
    await page.getByText('Seaweeds').click();
    await expect.element(page.getByText('Green at the top, brown in the middle, red below.')).toBeVisible();
    // The warning depends on there being no chapter to show, so it has to go once another one has
    // loaded.
    await expect.element(page.getByText("This chapter couldn't be loaded.")).not.toBeInTheDocument();
  });
});
