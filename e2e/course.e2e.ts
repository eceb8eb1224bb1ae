import { chromium, type Locator, type Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { back, control, mainMenu, openFromOutside, signIn, startSignedIn, untilKept } from './steps.ts';

/** "One summer on the coast", with activities of every type. */
const COURSE = 20;
/** What the site and the device need when much is fetched. */
const DOWNLOAD = { timeout: 60_000 };

const course = (page: Page): Locator => page.locator('page-core-course-section:not(.ion-page-hidden)');
const row = (page: Page, name: string): Locator =>
  course(page)
    .locator('core-course-module')
    .filter({ has: page.getByText(name, { exact: true }) });
const section = (page: Page, name: string): Locator =>
  course(page)
    .locator('section')
    .filter({ has: page.getByRole('heading', { name, exact: true }) });

/** The app asks before much data, and when the site can't tell how much it is. */
async function agree(page: Page): Promise<void> {
  const yes = page.getByRole('button', { name: 'OK', exact: true });
  await yes.click({ timeout: 3000 }).catch(() => undefined);
}

test('a course: what waits for something opens after it, and one goes on where one was', async ({
  page,
  client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await page.goto(`${client}/home/course/${COURSE}`);
  await expect(row(page, 'Sign up for the boat')).toContainText('Restricted');

  await row(page, 'A day at the field station')
    .getByRole('button', { name: /, Page$/ })
    .click();
  await expect(page.getByRole('heading', { name: 'Morning' })).toBeVisible();
  await page.goBack();
  await expect(row(page, 'Sign up for the boat')).not.toContainText('Restricted');

  await page.getByRole('button', { name: 'Sections: All sections' }).click();
  await expect(page.locator('ion-modal')).toContainText('Available from the last week');
  await expect(page.locator('ion-modal')).not.toContainText('Notes of the teachers');
  await page.getByRole('menuitemradio', { name: 'Talk and write together' }).click();
  await expect(course(page).getByText('Nobody knows the sea alone.')).toBeVisible();
  await expect(row(page, 'A day at the field station')).toHaveCount(0);
  await page.getByRole('button', { name: 'Next: Show what you can' }).click();
  await expect(row(page, 'Read each other’s reports')).toBeVisible();

  await page.goto(`${client}/home/course/${COURSE}`);
  await expect(page.getByRole('button', { name: 'Sections: Show what you can' })).toBeVisible();
});

test('what is marked as done on the boat reaches the site in the harbour', async ({
  page,
  keptClient: client,
  site,
  context,
}) => {
  await startSignedIn(page, client, site);
  await untilKept(page);
  await page.goto(`${client}/home/course/${COURSE}`);
  const done = (name: string): Locator => row(page, name).getByRole('button', { name: /^Done/ });
  await expect(done('Find your way')).toBeVisible();
  await control(site, { clearRequests: true });

  await context.setOffline(true);
  await done('Find your way').click();
  await expect(row(page, 'Find your way')).toContainText('Not sent yet');
  await page.reload();
  await expect(row(page, 'Find your way')).toContainText('Not sent yet');

  await context.setOffline(false);
  await expect(row(page, 'Find your way')).not.toContainText('Not sent yet', DOWNLOAD);
  await expect(done('Find your way')).toHaveCount(0);
  const { requests } = await control(site);
  const functions = requests.flatMap((request) => request.functions.map(({ name }) => name));
  expect(functions).toContain('core_completion_update_activity_completion_status_manually');
});

test('a module, a section and a course are downloaded, read without a network, found outdated, and freed', async ({
  page,
  keptClient: client,
  site,
  context,
}) => {
  await startSignedIn(page, client, site);
  await untilKept(page);
  await page.goto(`${client}/home/course/${COURSE}`);
  const day = row(page, 'A day at the field station');
  await day.getByRole('button', { name: 'Download' }).click();
  await agree(page);
  await expect(day.getByRole('status', { name: 'Downloaded' })).toBeVisible(DOWNLOAD);

  const reading = section(page, 'Read, watch and try').locator('header');
  await reading.getByRole('button', { name: 'Download' }).click();
  await agree(page);
  await expect(reading.getByRole('button', { name: 'Download' })).toHaveCount(0, DOWNLOAD);
  await expect(reading.getByRole('status', { name: 'Loading' })).toHaveCount(0, DOWNLOAD);

  const all = course(page).locator('.selector');
  await all.getByRole('button', { name: 'Download' }).click();
  await agree(page);
  await expect(all.getByRole('status', { name: 'Loading' })).toHaveCount(0, DOWNLOAD);
  await expect(all.getByRole('button', { name: 'Download' })).toHaveCount(0, DOWNLOAD);

  await context.setOffline(true);
  await page.reload();
  await day.getByRole('button', { name: /, Page$/ }).click();
  const picture = page.getByRole('img', { name: 'The field station', exact: true });
  await expect(picture).toBeVisible();
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);
  await context.setOffline(false);

  await control(site, { advance: 60 });
  const { requests } = await control(site);
  // The address begins with the user's access key.
  const paths = requests.flatMap(({ path }) => /\/\d+\/mod_page\/.*station\.png$/.exec(path) ?? []);
  await control(site, { changeFile: paths[0] });
  await page.goto(`${client}/home/course/${COURSE}`);
  await page.getByRole('button', { name: 'More options' }).click();
  await page.locator('ion-popover').getByText('Refresh').click();
  await expect(day.getByRole('button', { name: 'Refresh' })).toBeVisible(DOWNLOAD);

  // The menu that was open before may still be going.
  await expect(page.locator('ion-popover')).toHaveCount(0);
  await page.getByRole('button', { name: 'More options' }).click();
  await page.getByText('Manage storage').click();
  await page.getByRole('button', { name: 'Delete stored data for this course' }).click();
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  await expect(page.getByRole('button', { name: 'Delete stored data for this course' })).toBeDisabled(DOWNLOAD);
  await page.goBack();
  await expect(day.getByRole('button', { name: 'Download' })).toBeVisible();
});

test('a course whose download was killed in the middle is there after the next start', async ({
  client,
  site,
}, info) => {
  const context = await chromium.launchPersistentContext(info.outputPath('profile'), info.project.use.launchOptions);
  let page = await context.newPage();
  await startSignedIn(page, client, site);
  await page.goto(`${client}/home/course/${COURSE}`);
  await control(site, { faults: [{ kind: 'slow', path: 'pluginfile', delay: 1000, times: 1000 }] });
  const all = (): Locator => course(page).locator('.selector');
  await all().getByRole('button', { name: 'Download' }).click();
  await agree(page);
  await expect(all()).toContainText(/[1-9]\d* \/ \d+/, DOWNLOAD);
  await page.close();

  await control(site, { clearFaults: true });
  page = await context.newPage();
  await page.goto(`${client}/home/course/${COURSE}`);
  await expect(all()).toBeVisible();
  await expect(all().getByRole('status')).toHaveCount(0, DOWNLOAD);
  await expect(all().getByRole('button', { name: 'Download' })).toHaveCount(0, DOWNLOAD);
  await context.close();
});

test('links in texts lead to activities and courses; a type that the app does not know explains itself', async ({
  page,
  client,
  site,
}) => {
  await control(site, { settings: { sitePlugins: false } });
  await startSignedIn(page, client, site);
  await page.goto(`${client}/home/page/2010`);
  await page.getByRole('link', { name: 'The maps' }).click();
  await expect(page.getByText('Maps', { exact: true })).toBeVisible();

  await page.goto(`${client}/home/course/${COURSE}`);
  await page.getByRole('button', { name: 'Sections: All sections' }).click();
  await page.getByRole('menuitemradio', { name: 'Tell us' }).click();
  await row(page, 'Book a boat')
    .getByRole('button', { name: /^Book a boat,/ })
    .click();
  await expect(page.getByText("Your site uses an activity that the app doesn't know yet.")).toBeVisible();
  await expect(page.getByText('Open in browser').first()).toBeVisible();
});

test('a link from outside opens its course in the account of its site, or tells how to get into the course', async ({
  page,
  client,
  site,
}) => {
  const other = `${site}-other`;
  await startSignedIn(page, client, site);
  await page.goto(`${client}/login/credentials?siteUrl=${encodeURIComponent(other)}`);
  await signIn(page, 'student');
  await expect(mainMenu(page)).toBeVisible();
  const open = (id: number): Promise<void> =>
    openFromOutside(page, `tavlinmobile://link=${encodeURIComponent(`${site}/course/view.php?id=${id}`)}`);

  await control(site, { clearRequests: true });
  await open(COURSE);
  await expect(row(page, 'Find your way')).toBeVisible();
  const { requests } = await control(site);
  const functions = requests.flatMap((request) => request.functions.map(({ name }) => name));
  expect(functions).toContain('core_course_get_contents');

  await open(8);
  const preview = page.locator('page-core-courses-course-preview');
  await expect(preview.getByText('You will get wet.')).toBeVisible();
  await preview.getByRole('button', { name: 'Enrol me' }).click();
  await page.getByRole('button', { name: 'OK' }).click();
  await preview.getByText('Contents').click();
  await expect(course(page).getByText('Who is coming?')).toBeVisible();
});

test('all courses are downloaded at once, and can be read without a network', async ({
  page,
  keptClient: client,
  site,
  context,
}) => {
  await startSignedIn(page, client, site, 'emily');
  await untilKept(page);
  await page.goto(`${client}/home/my-courses`);
  await page.locator('ion-header:visible').getByRole('button', { name: 'More options' }).click();
  const menu = page.locator('ion-popover');
  // Else the progress could be over before anybody sees it.
  await control(site, { faults: [{ kind: 'slow', path: 'pluginfile', delay: 1000, times: 10 }] });
  await menu.getByText('Download courses').click();
  await agree(page);
  await expect(menu).toContainText('/ 2');
  await expect(menu).toHaveCount(0, DOWNLOAD);
  await expect(page.getByRole('status', { name: 'Downloaded' })).toHaveCount(2);

  await context.setOffline(true);
  await page.reload();
  await page.getByRole('button', { name: /Life between the tides/ }).click();
  await row(page, 'How this course works').getByRole('button').first().click();
  await expect(page.locator('addon-mod-page-index')).toContainText(/\w/);
});

test('the tabs of a course stay with it, also those that open pages of their own', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  await page.goto(`${client}/home/course/${COURSE}`);
  const tab = (name: string) => page.getByRole('tab', { name }).locator('visible=true');
  const title = page.locator('ion-title:visible', { hasText: 'One summer on the coast' }).last();

  await tab('Participants').click();
  await expect(page.getByText('Daniel Weiss')).toBeVisible();
  await expect(title).toBeVisible();
  await expect(tab('Participants')).toHaveAttribute('aria-selected', 'true');
  await tab('Grades').click();
  await expect(page).toHaveURL(/course-grades/);
  await expect(title).toBeVisible();

  // One takes the place of the other: the way back leads to the contents.
  await back(page);
  await expect(page).toHaveURL(new RegExp(`/course/${COURSE}$`));
  await expect(tab('Contents')).toHaveAttribute('aria-selected', 'true');
});
