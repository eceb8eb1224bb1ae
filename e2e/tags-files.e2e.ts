/*
 * Follows tags to the people and posts that carry them, and takes files through folders, download,
 * sharing and upload. The last test switches both features off at the site and looks for leftovers
 * in the menus. Each test signs in afresh, and the site's settings are changed before that where a
 * test needs other ones. The checks go by what the screen shows.
 */
import { expect, test } from './fixtures.ts';
import { control, mainMenu, screen, signInAt, startSignedIn } from './steps.ts';

test('a tag leads to everything that has it', async ({ page, client, site }) => {
  await signInAt(page, client, site);
  await page.goto(`${client}/tags`);
  await page.getByRole('searchbox', { name: 'Search tags' }).fill('o');
  await page.keyboard.press('Enter');
  // "weather" has no letter o, so it must drop out of the results.
  await expect(page.getByRole('button', { name: 'weather' })).toHaveCount(0);
  // The same text is searched for in the other collection.
  await page.locator('page-core-tag-search ion-select').click();
  await page.locator('ion-popover').getByText('Skills').click();
  // "boats" does contain an o; it is the change of collection that must remove it.
  await expect(page.getByRole('button', { name: 'boats' })).toHaveCount(0);
  await page.getByRole('button', { name: 'photography' }).click();
  await page.locator('page-core-tag-index').getByText('People').click();
  const area = page.locator('page-core-tag-index-area');
  await expect(area.locator('ion-item').first()).toBeVisible();
  // The name is read before the click leaves the list, to be compared with the profile that opens.
  const name = await area.locator('ion-item h2').first().innerText();
  await area.locator('ion-item').first().click();
  await expect(page.locator('page-core-user-profile')).toContainText(name);

  await page.goto(`${client}/home/tag;tagName=photography`);
  await page.locator('page-core-tag-index').getByText('Forum posts').click();
  await area.locator('ion-item').first().click();
  const discussion = page.locator('page-addon-mod-forum-discussion');
  await expect(discussion.getByRole('button', { name: 'photography' }).first()).toBeVisible();
});

test('own files: folders, upload, download, and what another app shares', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  await page.goto(`${client}/files`);
  await page.getByText('School').click();
  // The list of the parent folder can stay in the document beneath this one, so the last match is
  // the folder just opened.
  const list = page.locator('page-addon-files-list').last();
  await expect(list.getByText('Report.pdf')).toBeVisible();
  await list.getByRole('button', { name: 'Download' }).click();
  await expect(list.getByLabel('Downloaded')).toBeVisible();

  // As the system does it for an installed app.
  await page.evaluate(() => {
    const form = document.createElement('form');
    Object.assign(form, { method: 'post', enctype: 'multipart/form-data', action: '/share-files' });
    const input = Object.assign(document.createElement('input'), { type: 'file', name: 'files' });
    // Script can't write a path into a file input, but it can assign the file list of a
    // DataTransfer. The ampersand in the name has to come through the form post unchanged.
    const data = new DataTransfer();
    data.items.add(new File(['Low tide at 7'], 'Tides & more.txt', { type: 'text/plain' }));
    input.files = data.files;
    form.append(input);
    document.body.append(form);
    form.submit();
  });
  const question = page.locator('page-core-shared-files-choose-site');
  await expect(question).toContainText('Tides & more.txt');
  await question.getByText('Maya Okafor').click();
  // Once the account is chosen the question closes, and the file waits under "Shared files" until
  // it is added below.
  await expect(question).toHaveCount(0);

  await page.goto(`${client}/files`);
  await page.getByRole('button', { name: 'Add a file' }).click();
  await page.getByRole('button', { name: 'Shared files' }).click();
  await page.getByText('Tides & more.txt').click();
  await expect(page.locator('page-addon-files-list').getByText('Tides & more.txt')).toBeVisible();
});

test('a site without tags and private files has no entries for them', async ({ page, client, site }) => {
  // The settings have to stand before sign-in, so that the app meets them from its first request
  // to this site.
  await control(site, {
    settings: {
      features: { usetags: 0 },
      config: { tool_mobile_disabledfeatures: 'AddonFilesPrivateFiles,AddonFilesSiteFiles' },
    },
  });
  await signInAt(page, client, site);
  // Waiting for the menu, and then for the name, keeps the counts of zero from passing on a page
  // that is still empty.
  await expect(mainMenu(page)).toBeVisible();
  await page.goto(`${client}/more`);
  await expect(screen(page)).toContainText('Maya Okafor');
  await expect(page.getByRole('tab', { name: 'Files' })).toHaveCount(0);
  await expect(page.getByRole('tab', { name: 'Tags' })).toHaveCount(0);
  // The anchors demand the whole text: "Files" would match, "Shared files" would not.
  await expect(screen(page).getByText(/^(Files|Tags)$/)).toHaveCount(0);
});
