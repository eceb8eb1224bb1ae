let serving: Promise<void> | undefined;

/** Resolves once this page's requests reach the service worker that serves the stored files. */
export function deviceFilesReady(): Promise<void> {
  serving ??= startServing();
  return serving;
}

async function startServing(): Promise<void> {
  const workers = navigator.serviceWorker;
  if (!workers) {
    throw new Error('The browser offers no service worker, so stored files have no address.');
  }
  const registration = workers.register(new URL('sw.js', document.baseURI));
  if (workers.controller) {
    // It serves already; a newer one may take its place meanwhile.
    registration.catch(() => undefined);
    return;
  }
  await registration;
  const { active } = await workers.ready;
  if (workers.controller) {
    // It claimed the page while the page was busy with its start.
    return;
  }
  // After a hard reload the page stays without its worker until the worker claims it.
  await new Promise<void>((resolve) => {
    workers.addEventListener('controllerchange', () => resolve(), { once: true });
    active?.postMessage('claim');
  });
}

/**
 * Fetches what is missing of the app itself, for starts without a network. Call it when nothing more urgent goes on, and
 * when the user has chosen another language.
 */
export async function keepAppOffline(languages: readonly string[]): Promise<void> {
  const worker = await navigator.serviceWorker?.ready;
  worker?.active?.postMessage({ keepApp: languages.map((language) => `assets/lang/${language}.json`) });
}
