// Tells the app which of its notifications was tapped, and opens it when it is closed. Part of the service worker
// (sw.js); the app's side is src/app/core/emulator/local-notifications.ts.

/** The notification that opened the app, until the app asks for it. */
let clicked;

addEventListener('message', (event) => {
  if (event.data === 'clicked?' && clicked) {
    event.source.postMessage({ clicked });
    clicked = undefined;
  }
});

addEventListener('notificationclick', (event) => {
  event.notification.close();
  event.waitUntil(showApp(event.notification.data));
});

async function showApp(notification) {
  const files = new URL('device/', self.registration.scope).href;
  const pages = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
  const app = pages.find((page) => page.frameType === 'top-level' && !page.url.startsWith(files));
  if (app) {
    app.postMessage({ clicked: notification });
    await app.focus();
  } else {
    clicked = notification;
    await self.clients.openWindow(self.registration.scope);
  }
}
