/*
 * Looks for tokens and keys in places where they must not stay: the console, the address bar, the
 * files of the device and the cache of the browser. While a journey runs, listeners gather the
 * secrets from the site's answers, and the test then searches the output or the stored files for
 * them. The listeners hear only what comes after them, so they are attached before the sign-in. A
 * search through nothing would succeed too, so the tests also demand something that must be there.
 */
import { readFile, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { chromium, type ConsoleMessage, type Page, type Response } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { back, control, mainMenu, screen, signInAt, startSignedIn } from './steps.ts';

/** Collects the tokens and keys that the site hands out, as plain JSON or inside the answers of a batch. */
function watchSecrets(page: Page): Set<string> {
  const secrets = new Set<string>();
  const read = async (response: Response): Promise<void> => {
    const text = await response.text();
    // Backslashes are allowed before the quotes, because an answer inside a batch is JSON within a
    // JSON string: both "token":"…" and \"token\":\"…\" match. There is no word boundary before
    // token, so "privatetoken" is found as well, while key must stand alone. Values shorter than
    // 16 word characters are passed over.
    for (const [, secret] of text.matchAll(/(?:token|userprivateaccesskey|\bkey)\\*":\\*"(\w{16,})/g)) {
      secrets.add(secret);
    }
  };
  // Nothing waits for the reading of an answer, so a secret can join the set a little after its
  // response. Tests that need a certain number of them poll for it.
  page.on('response', (response) => {
    if (/\/(token|server)\.php/.test(response.url())) {
      // A page that is left takes its last answers along.
      read(response).catch(() => undefined);
    }
  });
  return secrets;
}

/** Those of the secrets that can be read in the files that the browser keeps for the app. Fails when one goes meanwhile. */
const storedOf = (page: Page, secrets: Set<string>): Promise<string[]> =>
  page.evaluate(
    async (texts) => {
      const found = new Set<string>();
      const search = async (folder: FileSystemDirectoryHandle): Promise<void> => {
        for await (const entry of folder.values()) {
          if (entry instanceof FileSystemDirectoryHandle) {
            await search(entry);
          } else if (entry instanceof FileSystemFileHandle) {
            // This decoding turns every byte into one character, so binary files can be searched
            // for plain text without errors.
            const content = new TextDecoder('latin1').decode(await (await entry.getFile()).arrayBuffer());
            texts.filter((text) => content.includes(text)).forEach((text) => found.add(text));
          }
        }
      };
      // The root of the private file system belongs to the origin of the page, so the page must
      // show the app when this runs.
      await search(await navigator.storage.getDirectory());
      return texts.filter((text) => found.has(text));
    },
    [...secrets],
  );

/** All that the console is told, with what errors and other objects hold inside, and all that the address bar shows. */
function watchOutput(page: Page): string[] {
  const lines: string[] = [];
  const inspect = async (message: ConsoleMessage): Promise<void> => {
    for (const argument of message.args()) {
      lines.push(
        await argument.evaluate((value: unknown) => {
          // JSON.stringify throws on circular structures, so an object is written out once and
          // left out when it is met again. The message and stack of an error are not enumerable
          // and would be lost, which is why they are copied by hand.
          const seen = new Set<unknown>();
          return value instanceof Element
            ? value.outerHTML
            : `${String(value)} ${JSON.stringify(value, (_, inner: unknown) => {
                if (typeof inner !== 'object' || inner === null) {
                  return inner;
                }
                if (seen.has(inner) || inner instanceof Node || inner === window) {
                  return undefined;
                }
                seen.add(inner);
                return inner instanceof Error ? { ...inner, message: inner.message, stack: inner.stack } : inner;
              })}`;
        }),
      );
    }
  };
  page.on('framenavigated', (frame) => void lines.push(frame.url()));
  page.on('console', (message) => {
    // The text is noted at once. The arguments have to be fetched from the page, which fails when
    // the page is left meanwhile, and then the text is what remains.
    lines.push(message.text());
    inspect(message).catch(() => undefined);
  });
  return lines;
}

test('console and address bar never show a token or a key, whatever happens to the session', async ({
  page,
  developmentClient,
  site,
}) => {
  const secrets = watchSecrets(page);
  const lines = watchOutput(page);

  await startSignedIn(page, developmentClient, site);
  await page.getByRole('tab', { name: 'More' }).click();
  // The picture comes from an address with a key in it.
  await expect(page.getByText('Maya Okafor')).toBeVisible();
  await page.reload();
  await expect(mainMenu(page)).toBeVisible();

  // Files of the site now break off, so that the reload runs through the handling of failed
  // downloads, whose messages could carry an address.
  await control(site, { faults: [{ kind: 'cut', path: 'pluginfile', times: 0 }] });
  await page.reload();
  await expect(mainMenu(page)).toBeVisible();

  // Expiring the token on the site alone leaves the app with one that is refused, which it finds
  // out after the reload.
  await control(site, { clearFaults: true, expireTokens: 'student' });
  await page.reload();
  await expect(screen(page)).toContainText('Your session has ended');
  await screen(page).getByRole('textbox', { name: 'Password' }).fill('school');
  await screen(page).getByRole('button', { name: 'Sign in' }).click();
  await expect(mainMenu(page)).toBeVisible();

  await page.getByRole('tab', { name: 'More' }).click();
  const row = (name: string) => page.locator('ion-item').filter({ hasText: name, visible: true });
  await row('Preferences').click();
  await row('Synchronise now').getByRole('button').last().click();
  await back(page);
  await row('Change site').click();
  await expect(page).toHaveURL(/\/login\/sites$/);

  // Two tokens and a private one, and the key of the files.
  await expect.poll(() => secrets.size).toBeGreaterThanOrEqual(4);
  const output = lines.join('\n');
  // Proves that an address of a file did reach the output, with the word secret in the place of
  // the key. Without it the loop below could pass on output that holds no such address.
  expect(output).toContain('tokenpluginfile.php/secret/');
  for (const secret of secrets) {
    expect(output).not.toContain(secret);
  }
});

test('an account that is deleted, or signs out, leaves no token in the files of the device', async ({
  page,
  client,
  site,
}) => {
  const secrets = watchSecrets(page);
  // The whole callback is repeated until it passes. That also covers a search that fails because a
  // file vanished while it was being read.
  const eventuallyStored = (check: (found: string[]) => void): Promise<void> =>
    expect(async () => check(await storedOf(page, secrets))).toPass({ timeout: 20_000 });
  const leave = async (): Promise<void> => {
    // Two tokens and the key of the files. This also shows that they are looked for in the right place.
    await eventuallyStored((found) => expect(found.length).toBeGreaterThanOrEqual(3));
    await page.getByRole('tab', { name: 'More' }).click();
    // The button has one of two labels, and the pattern accepts both, so the same steps serve for
    // leaving an account and for signing out.
    await page.getByRole('button', { name: /^(Change site|Sign out)$/ }).click();
    await expect(page).toHaveURL(/\/login\/sites$/);
  };
  await startSignedIn(page, client, site);
  await leave();
  // Three buttons of the same name follow each other: one on the list, one in the content of the
  // screen, and one in the alert that confirms.
  await page.getByRole('button', { name: 'Delete' }).first().click();
  await screen(page).locator('ion-content').getByRole('button', { name: 'Delete' }).click();
  await page.locator('ion-alert').getByRole('button', { name: 'Delete' }).click();
  await eventuallyStored((found) => expect(found).toEqual([]));

  // From here on only the secrets of the teacher are gathered and looked for.
  secrets.clear();
  // In this second half no account is deleted: leaving it must be enough to remove its tokens.
  await control(site, { settings: { config: { tool_mobile_forcelogout: '1' } } });
  await signInAt(page, client, site, 'teacher');
  await leave();
  await eventuallyStored((found) => expect(found).toEqual([]));
});

test('the browser keeps no address with a key', async ({ client, site }, info) => {
  // A profile in a folder of the test's own can be read from disk afterwards. This browser is
  // started by hand, so the test has to close it too.
  const profile = info.outputPath('profile');
  const window = await chromium.launchPersistentContext(profile, { executablePath: process.env.CHROME_BIN });
  const [page] = window.pages();
  const secrets = watchSecrets(page);
  await startSignedIn(page, client, site);
  await page.getByRole('tab', { name: 'More' }).click();
  const picture = page.locator('ion-avatar img').filter({ visible: true }).first();
  await expect(picture).toHaveJSProperty('complete', true);
  // The files are read after the browser has ended, so that they don't change or disappear during
  // the search.
  await window.close();

  const cache = join(profile, 'Default', 'Cache');
  const names = await readdir(cache, { recursive: true, withFileTypes: true });
  const files = names
    .filter((entry) => entry.isFile())
    .map((entry) => readFile(join(entry.parentPath, entry.name), 'latin1'));
  const kept = (await Promise.all(files)).join('\n');
  // The client's address must be found in the cache, which shows that the right folder was read
  // and that it isn't empty.
  expect(kept).toContain(client);
  expect([...secrets].filter((secret) => kept.includes(secret))).toEqual([]);
});
