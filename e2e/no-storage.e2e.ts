import { expect, test } from './fixtures.ts';

// Browsers give storage only to secure addresses and to this machine itself: another name for it gets none.
test.use({
  launchOptions: async ({ launchOptions }, use) => {
    await use({ ...launchOptions, args: ['--host-resolver-rules=MAP app.example localhost'] });
  },
});

test('without storage the app starts, and says that it can keep nothing', async ({ page, client }) => {
  await page.goto(client.replace('localhost', 'app.example'));
  const notice = page.getByRole('dialog', { name: "This window can't save your work" });
  await notice.getByRole('button', { name: 'Got it' }).click();
  await expect(notice).toBeHidden();
  await expect(page.locator('ion-router-outlet > .ion-page').last()).toContainText(/\w/);
});
