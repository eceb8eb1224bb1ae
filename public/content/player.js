// Lies between the app and the pages of a package, on the packages' own host: player.html?<key>. The app's side is
// src/app/services/content-host.ts. Pages in here may ask for a way to the app with `parent.connectToApp()`.

/**
 * The whole page. The worker beside it (sw.js) carries a copy of this text among its own scripts, and answers with that:
 * packages can write whatever the host stores, but no script of a worker.
 */
function playPackages() {
  const key = location.search.slice(1);
  let app;

  const style = document.createElement('style');
  style.textContent =
    'html, body, iframe { width: 100%; height: 100%; margin: 0; border: 0; display: block; overflow: hidden }';
  document.head.append(style);

  addEventListener('message', ({ source, ports }) => {
    // Only the window around it hands over the port, and only once.
    if (app || source !== parent || source === window || !ports[0]) {
      return;
    }
    app = ports[0];
    app.onmessage = ({ data }) => open(data.open);
    ready().then(
      () => app.postMessage({ say: 'ready' }),
      (error) => app.postMessage({ say: 'failed', error: String(error) }),
    );
  });

  async function ready() {
    const workers = navigator.serviceWorker;
    const script = new URL('sw.js', location.href).href;
    workers.onmessage = ({ data, ports }) => app.postMessage({ say: 'file', path: data }, [...ports]);
    await removeForeign(workers, script);
    if (workers.controller && workers.controller.scriptURL !== script) {
      // An earlier package has put another worker in front of this page: it only ends with the page.
      await workers.register(script, { updateViaCache: 'none' });
      location.reload();
      await new Promise(() => undefined);
    }
    if (!workers.controller) {
      // Only then: it would wait for an update that runs, and with a bad network that takes its time.
      await workers.register(script, { updateViaCache: 'none' });
    }
    const { active } = await workers.ready;
    if (!workers.controller) {
      await new Promise((resolve) => {
        workers.addEventListener('controllerchange', resolve, { once: true });
        active.postMessage('claim');
      });
    }
    workers.controller.postMessage(key);
  }

  /** What earlier packages have left that could answer for later ones. */
  async function removeForeign(workers, script) {
    const folder = new URL('./', location.href).href;
    const registrations = await workers.getRegistrations();
    const isOwn = ({ scope, active, waiting, installing }) =>
      scope === folder && [active, waiting, installing].every((worker) => !worker || worker.scriptURL === script);
    await Promise.all([
      ...registrations.filter((registration) => !isOwn(registration)).map((registration) => registration.unregister()),
      ...(await caches.keys()).map((name) => caches.delete(name)),
    ]);
  }

  function open(path) {
    document.querySelector('iframe')?.remove();
    if (!path) {
      app.postMessage({ say: 'closed' });
      return;
    }
    // A new frame each time: pages that the app opens don't add to the history, where Back would find them.
    const frame = document.createElement('iframe');
    frame.allow = 'fullscreen; autoplay';
    frame.allowFullscreen = true;
    frame.onload = () => app.postMessage({ say: 'loaded' });
    frame.src = `p/${key}/${path}`;
    document.body.append(frame);
  }

  window.connectToApp = () => {
    const { port1, port2 } = new MessageChannel();
    app.postMessage({ say: 'connect' }, [port2]);
    return port1;
  };
}

if (self.document) {
  playPackages();
}
