// Runs in the start page while the client's own code is still on its way; the build puts it there (tools/build.mjs).
// Opening the databases takes as long as reading that code, so both begin at once. databases.ts takes over.
if (!('cordova' in window || 'Capacitor' in window)) {
  const worker = new Worker(DATABASES_WORKER, { type: 'module', name: document.baseURI });
  const early = (window.earlyDatabases = { worker, said: [] });
  worker.onmessage = ({ data }) => early.said.push(data);
  worker.onerror = () => delete window.earlyDatabases;
  worker.postMessage({ id: 0, type: 'open', db: 'TavlinMobile' });
}
