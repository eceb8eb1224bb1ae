import { DeviceSharedFile, DeviceSharedFiles } from '@/device/shared-files';

/** The service worker takes the files (public/shared-files.js) and keeps them here, each under an address of its own. */
const CACHE = 'shared-files';

/** What other apps hand over to the installed browser app. */
export class SharedFilesMock extends DeviceSharedFiles {
  async getFiles(): Promise<DeviceSharedFile[]> {
    // There is none in a page without a secure origin.
    if (!globalThis.caches || !(await caches.has(CACHE))) {
      return [];
    }
    const cache = await caches.open(CACHE);
    return (await cache.keys()).map((request) => ({
      name: decodeURIComponent(request.url.split('/').at(-1) ?? ''),
      getContent: async () => (await cache.match(request))?.blob() ?? new Blob(),
      forget: async () => void (await cache.delete(request)),
    }));
  }
}
