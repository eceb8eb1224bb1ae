import type { Page } from '@playwright/test';
import type { Command, Mail, Visitor } from '../demo-site/commands.ts';
import { expect } from './fixtures.ts';

/** Milliseconds. The first sign-in makes the site's databases, and may load the screens behind it. */
const FIRST_SIGN_IN = 30_000;

/** The screen that the user sees; those below it stay in the page. */
export const screen = (page: Page) =>
  page.locator('ion-app > ion-router-outlet > .ion-page:not(.ion-page-hidden)').last();

/** Goes back by the button at the top, and waits until the page is gone: until then both can be seen. */
export async function back(page: Page): Promise<void> {
  const button = page.locator('ion-back-button:visible').last();
  const left = await button.elementHandle();
  await button.click();
  await expect.poll(() => left?.evaluate((element) => element.isConnected)).toBe(false);
}

export const mainMenu = (page: Page) => page.locator('page-core-mainmenu');

/** Types an address on the site screen, as somebody who starts the app for the first time. */
export async function enterAddress(page: Page, client: string, address: string): Promise<void> {
  await page.goto(client);
  await page.getByRole('button', { name: "I'm a student" }).click();
  await expect(page.locator('ion-modal')).toHaveCount(0);
  await page.getByLabel('Address of your site').fill(address);
  await page.keyboard.press('Enter');
}

export async function signIn(page: Page, username: string, password = 'school'): Promise<void> {
  await screen(page).getByRole('textbox', { name: 'Username' }).fill(username);
  await screen(page).getByRole('textbox', { name: 'Password' }).fill(password);
  await screen(page).getByRole('button', { name: 'Sign in' }).click();
}

/** Signs in to a site whose address the app knows already. */
export async function signInAt(page: Page, client: string, site: string, username = 'student'): Promise<void> {
  await page.goto(`${client}/login/credentials?siteUrl=${encodeURIComponent(site)}`);
  await signIn(page, username);
  await expect(page).not.toHaveURL(/credentials/, { timeout: FIRST_SIGN_IN });
}

/** Tells the demo site how to behave, and asks what it has seen. */
export async function control(site: string, command: Command = {}): Promise<{ requests: Visitor[]; mails: Mail[] }> {
  const response = await fetch(`${site}/__control`, { method: 'POST', body: JSON.stringify(command) });
  return response.json();
}

/** The same person at another device: calls a function of the site. */
export async function elsewhere(site: string, username: string, wsfunction: string, args: Record<string, string>) {
  const credentials = new URLSearchParams({ username, password: 'school', service: 'tavlin_mobile_app' });
  const { token } = await (await fetch(`${site}/login/token.php`, { method: 'POST', body: credentials })).json();
  const body = new URLSearchParams({ wstoken: token, wsfunction, ...args });
  const reply = await fetch(`${site}/webservice/rest/server.php?tavlinwsrestformat=json`, { method: 'POST', body });
  return reply.json();
}

/** Starts the app for the first time and signs in to a site: the beginning of most journeys. */
export async function startSignedIn(page: Page, client: string, site: string, username = 'student'): Promise<void> {
  await enterAddress(page, client, site);
  await signIn(page, username);
  await expect(mainMenu(page)).toBeVisible({ timeout: FIRST_SIGN_IN });
}

/** What the device does when a browser, or another app, opens an address of the app's scheme. */
export async function openFromOutside(page: Page, url: string): Promise<void> {
  await page.evaluate((address) => void window.handleOpenURL?.(address), url);
}

declare global {
  interface Window {
    handleOpenURL?: (url: string) => void;
  }
}

/** Waits until the app can open without a network. Only `keptClient` can. */
export async function untilKept(page: Page): Promise<void> {
  expect(await page.evaluate(async () => (await fetch('/app-files.json')).ok)).toBe(true);
  // The list of its files comes last.
  const allKept = () => page.evaluate(async () => !!(await caches.match('app-files.json')));
  await expect.poll(allKept, { timeout: 90_000 }).toBe(true);
}
