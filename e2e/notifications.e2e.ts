/*
 * Checks what follows a tap on a notification, once through the service worker and once in the
 * app's own list. The first test plays the tap inside the worker, because the system's
 * notifications lie outside the page. The second opens entries one after another and follows the
 * number of unread ones down to none.
 */
import { expect, test } from './fixtures.ts';
import { elsewhere, mainMenu, screen, signInAt } from './steps.ts';

// Without this permission showNotification is refused.
test.use({ permissions: ['notifications'] });

test('a tap on a notification reaches the app', async ({ page, context, client }) => {
  await page.goto(client);
  await page.evaluate(async () => {
    const taps: unknown[] = [];
    // Kept on window, because the evaluate at the end runs apart from this one and shares no
    // variables with it.
    Object.assign(window, { taps });
    navigator.serviceWorker.addEventListener('message', ({ data }) => taps.push(data));
    // ready waits for an active worker, so the context has one to offer below.
    const worker = await navigator.serviceWorker.ready;
    await worker.showNotification('Essay due', { tag: '7', data: { id: 7 } });
  });

  await context.serviceWorkers()[0].evaluate(async () => {
    const worker = self as unknown as { registration: ServiceWorkerRegistration };
    // The tag finds the notification shown above. Its data, the id 7, has to come back to the page
    // under clicked.
    const [notification] = await worker.registration.getNotifications({ tag: '7' });
    const NotificationEvent = Reflect.get(self, 'NotificationEvent') as new (type: string, init: object) => Event;
    self.dispatchEvent(new NotificationEvent('notificationclick', { notification }));
  });
  await expect.poll(() => page.evaluate(() => Reflect.get(window, 'taps'))).toEqual([{ clicked: { id: 7 } }]);
});

test('a notification opens what it is about, and is read then', async ({ page, client, site }) => {
  await signInAt(page, client, site);
  const badge = page.locator('.addon-notifications-handler ion-badge');
  await expect(badge).toHaveText('2');
  // Adds a third unread entry to the two. Two are opened below, so 2 + 1 - 2 leaves the 1 that is
  // expected there.
  await elsewhere(site, 'sam', 'core_message_create_contact_request', { userid: '11', requesteduserid: '3' });
  await mainMenu(page).getByRole('tab', { name: 'Notifications' }).click();
  const card = (subject: string) => page.locator('ion-card', { hasText: subject });
  await card('Sam Li would like to be your contact').getByRole('button', { name: 'View' }).click();
  await expect(screen(page).getByTitle('Sam Li')).toBeVisible();

  await page.goBack();
  await expect(card('Sam Li').getByRole('img', { name: 'Unread' })).toHaveCount(0);
  await card('has given feedback').getByRole('button', { name: 'View' }).click();
  // The notification below, which is still fading, names it too.
  await expect(screen(page).getByText('Your first transect', { exact: true })).toBeVisible();
  await expect(badge).toHaveText('1');
  // What the app has no page for opens in the browser.
  await page.goBack();
  await expect(card('New sign in').getByRole('button', { name: 'Open in browser' })).toBeVisible();
  await page.getByRole('button', { name: 'Mark all as read' }).click();
  await expect(badge).toHaveCount(0);
});
