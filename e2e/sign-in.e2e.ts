/*
 * Covers the ways into the app and back into it: a typed address, a sign-on in a browser, a link
 * from outside, an expired session and a start without a network. The tests play the user with the
 * shared steps and change the site through its control address, for instance to make tokens
 * expire. Reloading the page stands for closing and reopening the app, so what survives it must
 * have been stored on the device.
 */
import { expect, test } from './fixtures.ts';
import { control, enterAddress, mainMenu, openFromOutside, screen, signIn, startSignedIn, untilKept } from './steps.ts';

test('a student finds the school by a careless address, signs in, and is still signed in later', async ({
  page,
  client,
  site,
}) => {
  // The spaces and the path of a course are deliberate: the app has to find the site from them by
  // itself.
  await enterAddress(page, client, ` ${site}/course/view.php?id=2 `);
  await signIn(page, 'student', 'wrong');
  await expect(page.locator('ion-alert')).toContainText('Invalid login');
  await page.getByRole('button', { name: 'OK' }).click();

  await signIn(page, 'student');
  await expect(mainMenu(page)).toBeVisible();
  // Going back after the sign-in must not show the login screens again.
  await page.goBack();
  await expect(page).not.toHaveURL(/login/);
  await page.reload();
  await expect(mainMenu(page)).toBeVisible();
});

test('an address without a site is explained in one sentence, with the next step', async ({ page, client }) => {
  await enterAddress(page, client, 'localhost:9');
  const alert = page.locator('ion-alert');
  await expect(alert).toContainText("We're having trouble connecting to your site.");
  await alert.getByRole('button', { name: 'Need help?' }).click();
  await expect(page.getByText("I can't find my site")).toBeVisible();
  await page.locator('ion-modal').getByRole('button', { name: 'Close' }).click();
  // What was typed is still there after the help is closed, so it can be corrected instead of
  // typed again.
  await expect(page.getByLabel('Address of your site')).toHaveValue('localhost:9');
});

test('a sign-on in a browser is finished after the app was closed meanwhile', async ({
  page,
  context,
  client,
  site,
}) => {
  await control(site, { settings: { loginType: 2 } });
  await enterAddress(page, client, site);
  // The wait is set up before the click, or the new page could open unnoticed.
  const opening = context.waitForEvent('page');
  await page.getByRole('button', { name: 'OK' }).click();
  const browser = await opening;
  await browser.waitForLoadState();
  await browser.getByLabel(/user ?name/i).fill('student');
  await browser.getByLabel(/password/i).fill('school');
  await browser.keyboard.press('Enter');
  // The link is read and not clicked, because its scheme belongs to the app. The test hands the
  // address over itself, as the device would.
  const address = await browser.locator('#launchapp').getAttribute('href');

  // Drops all that the app held in memory between the start of the sign-on and its answer, so the
  // answer must be accepted from what was stored.
  await page.reload();
  await expect(page.getByLabel('Address of your site')).toBeVisible();
  await openFromOutside(page, address!);
  await expect(mainMenu(page)).toBeVisible();

  // Nobody signs in a second time with the same answer. While the first is still being treated, others are ignored.
  await expect(async () => {
    // Each round hands the same answer over again and waits three seconds for an alert. A round
    // that is ignored is simply followed by another.
    await openFromOutside(page, address!);
    await expect(page.locator('ion-alert').first()).toBeVisible({ timeout: 3000 });
  }).toPass();
});

test('a link from outside that fits two accounts asks which one opens it', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  // Adds a second account of the same site, without which there would be nothing to choose from.
  await page.goto(`${client}/login/credentials?siteUrl=${encodeURIComponent(site)}`);
  await signIn(page, 'teacher');
  await expect(mainMenu(page)).toBeVisible();

  // Both accounts are chosen in turn. The question must come each time, although one of them is in
  // use already.
  for (const account of ['Maya Okafor', 'Daniel Weiss']) {
    await openFromOutside(page, `tavlinmobile://${site}`);
    await expect(screen(page)).toContainText('Which account should open this link?');
    await screen(page).getByText(account).click();
    await expect(mainMenu(page)).toBeVisible();
    await page.getByRole('tab', { name: 'More' }).click();
    await expect(page.getByText(account).filter({ visible: true })).toBeVisible();
  }
});

test('an expired session asks for the password, and cancelling leads to the list of accounts', async ({
  page,
  client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await page.getByRole('tab', { name: 'More' }).click();
  await page.locator('ion-item').filter({ hasText: 'Preferences', visible: true }).click();
  const preferences = page.locator('ion-title').filter({ hasText: 'Preferences', visible: true });
  await expect(preferences).toBeVisible();

  // The token is refused by the site from now on, while the device still has it. The reload brings
  // this to light.
  await control(site, { expireTokens: 'student' });
  await page.reload();
  await expect(screen(page)).toContainText('Your session has ended');
  await screen(page).getByRole('textbox', { name: 'Password' }).fill('school');
  await screen(page).getByRole('button', { name: 'Sign in' }).click();
  await expect(mainMenu(page)).toBeVisible();
  // Back where the user was.
  await expect(preferences).toBeVisible();

  // The sign-in above brought a working session, which has to expire again before the user can
  // cancel.
  await control(site, { expireTokens: 'student' });
  await page.reload();
  await screen(page).getByRole('button', { name: 'Cancel' }).click();
  await expect(screen(page)).toContainText('Harbour School');
  // Behind the list lies only the session that ended, so no way back is offered.
  await expect(screen(page).locator('ion-back-button')).toBeHidden();

  await page.getByRole('button', { name: 'Delete' }).first().click();
  await screen(page).locator('ion-content').getByRole('button', { name: 'Delete' }).click();
  await page.locator('ion-alert').getByRole('button', { name: 'Delete' }).click();
  // With the last account gone, the app starts again at the question for an address.
  await expect(page.getByLabel('Address of your site')).toBeVisible();
});

test('without a network the app opens on the last account, and says what needs one', async ({
  page,
  context,
  keptClient: client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await untilKept(page);
  await context.setOffline(true);
  // From here the app itself and the account must come from the device, which is why untilKept had
  // to finish first.
  await page.reload();
  await expect(mainMenu(page)).toBeVisible();

  await page.goto(`${client}/login/site`);
  await page.getByLabel('Address of your site').fill(site);
  await page.keyboard.press('Enter');
  await expect(page.locator('ion-alert')).toContainText(/offline|connection/i);
});
