import { expect, test } from './fixtures.ts';

test.use({ permissions: ['notifications'] });

test('a tap on a notification reaches the app', async ({ page, context, client }) => {
  await page.goto(client);
  await page.evaluate(async () => {
    const taps: unknown[] = [];
    Object.assign(window, { taps });
    navigator.serviceWorker.addEventListener('message', ({ data }) => taps.push(data));
    const worker = await navigator.serviceWorker.ready;
    await worker.showNotification('Essay due', { tag: '7', data: { id: 7 } });
  });

  await context.serviceWorkers()[0].evaluate(async () => {
    const worker = self as unknown as { registration: ServiceWorkerRegistration };
    const [notification] = await worker.registration.getNotifications({ tag: '7' });
    const NotificationEvent = Reflect.get(self, 'NotificationEvent') as new (type: string, init: object) => Event;
    self.dispatchEvent(new NotificationEvent('notificationclick', { notification }));
  });
  await expect.poll(() => page.evaluate(() => Reflect.get(window, 'taps'))).toEqual([{ clicked: { id: 7 } }]);
});
