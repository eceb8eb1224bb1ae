// Takes the files that other apps hand over to the installed app (share_target in manifest.webmanifest), and keeps them
// until the app asks. Part of the service worker (sw.js); the app's side is src/app/core/emulator/shared-files.ts.

const SHARED_FILES = 'shared-files';

/** The answer to an app that hands over files; nothing for any other request. */
function receiveFiles(request) {
  const isShare = request.method === 'POST' && request.url === new URL('share-files', self.registration.scope).href;
  return isShare ? keepFiles(request) : undefined;
}

async function keepFiles(request) {
  const files = (await request.formData()).getAll('files').filter((file) => file instanceof File);
  const cache = await caches.open(SHARED_FILES);
  for (const file of files) {
    // Two files can have one name.
    const address = `${SHARED_FILES}/${crypto.randomUUID()}/${encodeURIComponent(file.name || 'file')}`;
    await cache.put(new URL(address, self.registration.scope), new Response(file));
  }
  return Response.redirect(self.registration.scope, 303);
}
