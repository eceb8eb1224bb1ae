/*
 * Writes comments on two blog entries without network and checks that each reaches its own entry,
 * once. The writer's page shows them as not sent until the network is back; then a second person
 * reads both entries from the site. The write helper goes through the modal and returns when it
 * has closed.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { signInAt, startSignedIn, untilKept } from './steps.ts';

/**
 * Area and title travel in the address as parameters after semicolons; entry 20 gets the title
 * "Entry 20".
 */
const comments = (client: string, entryId: number) =>
  `${client}/home/comments/user/3/blog/${entryId};area=format_blog;title=Entry%20${entryId}`;

const viewer = (page: Page) => page.locator('page-core-comments-viewer').last();

async function write(page: Page, text: string): Promise<void> {
  await page.getByRole('button', { name: 'Add a comment' }).last().click();
  await page.locator('ion-modal').getByRole('textbox').first().fill(text);
  await page.getByRole('button', { name: 'Save comment' }).click();
  await expect(page.locator('ion-modal')).toHaveCount(0);
}

test('two comments written on a train are two comments', async ({
  page,
  context,
  browser,
  keptClient: client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await untilKept(page);
  // Both entries have to be opened while there is network, to be there without it. The loop ends
  // on 40, so the first comment belongs to entry 40.
  for (const entry of [20, 40]) {
    await page.goto(comments(client, entry));
    await expect(viewer(page)).toContainText('There are no comments yet');
  }

  await context.setOffline(true);
  await write(page, 'The tide was out');
  await expect(viewer(page)).toContainText('Not sent yet');
  // Who goes on writing finds the text again.
  await page.getByRole('button', { name: 'Add a comment' }).click();
  await expect(page.locator('ion-modal').getByRole('textbox').first()).toHaveValue('The tide was out');
  await page.locator('ion-modal').getByRole('button', { name: 'Close' }).click();
  await page.goto(comments(client, 20));
  await write(page, 'And the boat was gone');
  await expect(viewer(page)).toContainText('Not sent yet');

  await context.setOffline(false);
  await expect(viewer(page)).not.toContainText('Not sent yet', { timeout: 30_000 });

  // A reader in a context of their own sees only what the site has, not what the writer's device
  // kept.
  const reader = await (await browser.newContext()).newPage();
  await signInAt(reader, client, site, 'teacher');
  for (const [entry, text] of [
    [20, 'And the boat was gone'],
    [40, 'The tide was out'],
  ] as const) {
    await reader.goto(comments(client, entry));
    await expect(viewer(reader).getByText(text)).toHaveCount(1);
    // A single card rules out both a comment sent twice and one that landed on the wrong entry.
    await expect(viewer(reader).locator('ion-card')).toHaveCount(1);
  }
});
