/*
 * Drives the login pages of the client in a browser: signing up, asking for a forgotten password,
 * agreeing to a policy and changing a password. Each test acts on the page as a person would, and
 * most then ask the demo site through `control` which calls or mails reached it. What the screen
 * says and what the site received are thus checked apart from each other.
 */
import { expect, test } from './fixtures.ts';
import { control, signInAt } from './steps.ts';

/**
 * The site is itself an address, so it is encoded to keep its colon and slashes out of the query's
 * own syntax.
 */
function at(client: string, page: string, site: string): string {
  return `${client}/login/${page}?siteUrl=${encodeURIComponent(site)}`;
}

test('a new pupil makes an account by e-mail', async ({ page, client, site }) => {
  await control(site, { settings: { ageCheck: true, challenge: true } });
  await page.goto(at(client, 'emailsignup', site));

  await page.getByRole('spinbutton').fill('15.9');
  await page.getByRole('button', { name: 'Continue' }).click();

  // While a page scrolls, the screens framework shows a picture of the field in use over it.
  const field = (name: string) => page.locator(`page-core-login-email-signup input[name="${name}"]:not(.cloned-input)`);
  const create = page.getByRole('button', { name: 'Create my new account' });
  await expect(field('username')).toBeVisible();
  // Pressed while the form is still empty, to see that it names what is missing.
  await create.click();
  await expect(page.getByText('Enter your username')).toBeVisible();

  // The spaces and capitals are deliberate: the request checked at the end must carry `new.pupil`.
  await field('username').fill(' New.Pupil ');
  await field('password').fill('very secret');
  await field('email').fill('jean-paul+x@school.example');
  // Differs from the first address in one letter, so the warning has to appear before the right
  // one is filled in.
  await field('email2').fill('jean-paul+y@school.example');
  await expect(page.getByText('The two addresses are not the same')).toBeVisible();
  await field('email2').fill('jean-paul+x@school.example');
  await field('firstname').fill('Jean-Paul');
  await field('lastname').fill('Rivière');
  for (const name of ['I can swim 200 metres', 'I understand and agree']) {
    // Not `check`: it looks at once, and the box needs a moment on a busy machine.
    await page.getByRole('checkbox', { name }).click();
    await expect(page.getByRole('checkbox', { name })).toBeChecked();
  }

  await page.getByRole('button', { name: 'Open', exact: true }).click();
  // The challenge sits in a frame within the modal, and a page locator doesn't look into frames by
  // itself.
  await page.frameLocator('ion-modal iframe').getByText('I am a person').click();
  await expect(page.getByText('Answered')).toBeVisible();
  await create.click();

  // The mail goes out some time after the click, so the list is polled. The exact match also rules
  // out a second mail.
  await expect
    .poll(async () => (await control(site)).mails.map(({ to }) => to))
    .toEqual(['jean-paul+x@school.example']);
  const { requests } = await control(site);
  // One request can carry several functions, so they are flattened before the sign-up call is
  // looked for.
  const sent = requests.flatMap(({ functions }) => functions).find(({ name }) => name === 'auth_email_signup_user');
  expect(sent?.args).toMatchObject({
    username: 'new.pupil',
    password: 'very secret',
    country: 'GB',
    customprofilefields: expect.arrayContaining([{ type: 'checkbox', name: 'profile_field_swims', value: '1' }]),
  });
});

test('who forgot the password gets an e-mail', async ({ page, client, site }) => {
  await page.goto(at(client, 'credentials', site));
  await page.getByRole('textbox', { name: 'Username' }).fill('nobody');
  await page.getByRole('button', { name: /^Forgotten/ }).click();
  await page.getByRole('button', { name: 'Search' }).click();
  await expect(page.getByText('The username was not found in the database')).toBeVisible();
  await page.getByRole('button', { name: 'OK' }).click();

  await page.getByRole('textbox', { name: 'Username or email address' }).fill('student');
  await page.getByRole('button', { name: 'Search' }).click();
  await expect(page.getByText(/An email should have been sent/)).toBeVisible();
  await expect(page).toHaveURL(/credentials/);
  // Two searches but one mail: the unknown name from before must not have caused any.
  expect((await control(site)).mails).toHaveLength(1);
});

test('the way into a site leads through its policy', async ({ page, client, site }) => {
  await signInAt(page, client, site, 'newpolicy');
  await page.goto(`${client}/login/sitepolicy`);
  await expect(page.frameLocator('iframe').getByText('Treat others')).toBeVisible({ timeout: 30_000 });
  await page.getByRole('button', { name: 'I understand and agree' }).click();
  await expect(page).not.toHaveURL(/sitepolicy/);
  const { requests } = await control(site);
  const called = requests.flatMap(({ functions }) => functions).map(({ name }) => name);
  // Compares only the end of the name, so the call also counts when something stands before it.
  expect(called.some((name) => name.endsWith('core_user_agree_site_policy'))).toBe(true);
});

test('a password that must change is changed on the site', async ({ page, context, client, site }) => {
  await signInAt(page, client, site, 'student');
  await page.goto(`${client}/login/changepassword`);
  // Listens before the click, because a page that opens at once would otherwise be missed.
  const opened = context.waitForEvent('page');
  await page.getByRole('button', { name: 'Open the page to change it' }).click();
  await expect(await opened).toHaveURL(/\/login\/change_password\.php/);
  await page.getByRole('button', { name: 'Sign in again' }).click();
  await expect(page).not.toHaveURL(/changepassword/);
});
