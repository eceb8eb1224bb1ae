/*
 * Shows that plugins of the demo site reach the places of the app that they extend: tabs, blocks,
 * courses, activities, profiles, quizzes and assignments. The tests sign in, open the address of
 * such a place and look for words that the plugin brings. Two of them go further: one checks that
 * a user with accounts of two sites is asked before a plugin is shown, the other finishes a quiz
 * offline and waits until it is sent.
 */
import { expect, test } from './fixtures.ts';
import { control, signInAt, startSignedIn, untilKept } from './steps.ts';

test('plugins of the site fill a tab, a block, a tab of a course and an activity', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  await page.getByRole('tab', { name: 'More' }).click();
  await page.getByRole('button', { name: 'Boats' }).click();
  // The search is limited to the element of the plugin's page, because other screens stay in the
  // document behind it.
  const plugin = page.locator('page-core-site-plugins-plugin');
  await expect(plugin.getByRole('heading', { name: 'Our fleet' })).toBeVisible();
  await expect(plugin.getByText('Kittiwake')).toBeVisible();

  await page.goto(`${client}/more/course/2`);
  await expect(page.getByText('Petrel is out until five.')).toBeVisible();
  await page.getByRole('tab', { name: 'Crew' }).click();
  await expect(page.getByText(/\d+ people/).first()).toBeVisible();

  await page.goto(`${client}/more/course/20/type/boat`);
  await page.getByText('Book a boat').first().click();
  const booking = page.locator('core-site-plugins-module-index');
  await expect(booking.getByText('Petrel: 3 of 6 seats taken')).toBeVisible();

  await page.goto(`${client}/more/course/14`);
  const logBook = page.locator('core-site-plugins-course-format');
  await logBook.getByRole('link', { name: 'To the island' }).click();
  await expect(page.getByText('Wind from the west.')).toBeVisible();

  // The profile is that of another user than the student who is signed in. The name expected below
  // is the one of the profile, so the plugin has to be told whose page it is on.
  await page.goto(`${client}/more/user/4;courseId=2`);
  await page.getByText('Boat licence').click();
  await expect(page.getByText('may steer')).toContainText('Daniel Weiss');
});

test('with accounts of two sites the user is asked first, once for each site', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  // The suffix gives the address of a second site. Its account is the one in use afterwards, and
  // the first stays on the device.
  await signInAt(page, client, `${site}-second`);
  await page.goto(`${client}/more/siteplugin-local_boat-fleet`);
  const plugin = page.locator('page-core-site-plugins-plugin');
  await expect(plugin.getByText('could also read')).toBeVisible();
  // Nothing of the plugin may be drawn before the user has agreed, so its words must be missing
  // and not merely hidden.
  await expect(plugin.getByText('Kittiwake')).toHaveCount(0);
  await plugin.getByRole('button', { name: 'Show it here' }).click();
  await expect(plugin.getByText('Petrel lies at the north pier.')).toBeVisible();

  // The agreement holds for the other plugins of this site too: the course shows its block without
  // a new question.
  await page.goto(`${client}/more/course/2`);
  await expect(page.getByText('Petrel is out until five.')).toBeVisible();
});

test('plugins of the site bring a rule of a quiz, a question, what belongs to it, and a field of profiles', async ({
  page,
  client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await page.goto(`${client}/home/quiz/2169`);
  await page.getByRole('button', { name: 'Start attempt' }).click();
  const rule = page.locator('ion-modal');
  // The first try is made without the tick, to see the rule refuse it. The alert is closed, the
  // dialog stays open, and the same button works once the box is ticked.
  await rule.getByRole('button', { name: 'Start attempt' }).click();
  await page.locator('ion-alert', { hasText: 'Nobody takes the helm who is tired' }).getByRole('button').click();
  await rule.getByLabel('I am rested and warm').check();
  await rule.getByRole('button', { name: 'Start attempt' }).click();

  const player = page.locator('page-addon-mod-quiz-player');
  await expect(player.getByText('Ask the captain when you are sure.')).toBeVisible();
  await player.getByLabel('Course in degrees').fill('90');
  await player.getByRole('button', { name: 'Next' }).last().click();
  await expect(player.getByText('Which body pulls the water most?')).toBeVisible();
  // Going on and back again shows that the answer typed into the plugin's question is kept and put
  // into its field again.
  await player.getByRole('button', { name: 'Previous' }).last().click();
  await expect(player.getByLabel('Course in degrees')).toHaveValue('90');

  await page.goto(`${client}/more/user/3/about`);
  await expect(page.getByText('Petrel, of course!')).toBeVisible();
});

test('what a rule of a plugin was told goes with the answers that are sent later', async ({
  context,
  page,
  keptClient: client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await page.goto(`${client}/home/quiz/2169`);
  await page.getByRole('button', { name: 'Start attempt' }).click();
  const rule = page.locator('ion-modal');
  // The tick is what the rule was told. It is given online, long before the answers are sent, and
  // so has to be kept with the attempt.
  await rule.getByLabel('I am rested and warm').check();
  await rule.getByRole('button', { name: 'Start attempt' }).click();
  await expect(page.getByLabel('Course in degrees')).toBeVisible();

  // Without a network there is only what the quiz's download has brought: both pages, after the one that was opened.
  const pagesRead = async () =>
    (await control(site)).requests
      .flatMap(({ functions, status }) => (status ? functions : []))
      .filter(({ name }) => name === 'mod_quiz_get_attempt_data').length;
  // One request can carry several functions, so the functions are counted and not the requests;
  // those without a status are left out. The opened page makes one, the two pages of the download
  // make three. Going offline earlier could leave the second page unread.
  await expect.poll(pagesRead).toBe(3);
  await untilKept(page);
  // The app isn't loaded anew from here on. Answering, turning pages and finishing all happen
  // without the site.
  await context.setOffline(true);
  await page.getByLabel('Course in degrees').fill('90');
  const player = page.locator('page-addon-mod-quiz-player');
  await player.getByRole('button', { name: 'Next' }).last().click();
  await expect(player.getByText('Which body pulls the water most?')).toBeVisible();
  await player.getByRole('button', { name: 'Next' }).last().click();
  await player.getByRole('button', { name: 'Submit all and finish' }).click();
  await page.locator('ion-alert').getByText('OK').click();
  // The attempt is closed for the user, but the site has not heard of it yet.
  await expect(page.getByText('Finished, but not sent yet')).toBeVisible();

  await context.setOffline(false);
  // Nobody presses anything after the network is back: the app sends the attempt by itself, which
  // may take a while. A grade can only be shown when the site has accepted the answers together
  // with what the rule was told. Only the first of the two questions was answered, hence 50 of
  // 100.
  await expect(page.getByText('Highest grade: 50 / 100.')).toBeVisible({ timeout: 60_000 });
});

test('plugins of the site show their parts of a submission and of its feedback', async ({ page, client, site }) => {
  await startSignedIn(page, client, site, 'teacher');
  // The same address is opened twice, first to give the grade and then to see what has become of
  // it.
  const work = `${client}/home/assign/2157/submission/6`;
  await page.goto(work);
  await expect(page.getByText('Sails in')).toBeVisible();
  const grade = page.locator('core-tabs').getByRole('tab', { name: 'Grade' });
  await grade.click();
  await page.getByLabel('Grade out of 100').fill('80');
  await page.getByRole('button', { name: 'Done' }).click();
  // The form disappears after it is done. Loading the page before that could interrupt the saving.
  await expect(page.getByLabel('Grade out of 100')).toBeHidden();

  // Loads the page anew, so that the feedback is looked for after the grade was given and not in
  // the form that was just left.
  await page.goto(work);
  await grade.click();
  await expect(page.getByText('The captain says')).toBeVisible();
});
