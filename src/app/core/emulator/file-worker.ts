/** Resolves once this page's requests reach the service worker that serves the stored files. */
export async function deviceFilesReady(): Promise<void> {
  const workers = navigator.serviceWorker;
  if (!workers) {
    throw new Error('The browser offers no service worker, so stored files have no address.');
  }
  await workers.register(new URL('sw.js', document.baseURI));
  const { active } = await workers.ready;
  // Not awaited: it fetches the whole app in the background, for the next start without a network.
  active?.postMessage('keep-app');
  if (workers.controller) {
    return;
  }
  // After a hard reload the page stays without its worker until the worker claims it.
  await new Promise<void>((resolve) => {
    workers.addEventListener('controllerchange', () => resolve(), { once: true });
    active?.postMessage('claim');
  });
}
