import { defineConfig } from 'vitest/config';
import { demoSiteMiddleware } from './demo-site/middleware.ts';

export default defineConfig({
  // Real databases, files and browsers on a busy machine: in CI a test gets a second try. One that fails twice is broken.
  test: {
    retry: process.env.CI ? 1 : 0,
    // Several files share a page: what one replaces would be met by the next.
    restoreMocks: true,
    // Ends tests that hang. Below it every check has the time to say itself what is missing.
    testTimeout: 60_000,
    // As long as `eventually` waits.
    expect: { poll: { timeout: 12_000 } },
    // What a test's client was still doing when the test ended. A real client is never taken apart.
    onUnhandledError: ({ message }) => !message.includes('NG0205: Injector has already been destroyed'),
  },
  plugins: [
    {
      name: 'workers-and-demo-site',
      enforce: 'pre',
      // The bundled workers lie beside the test files, outside what the test server serves by itself.
      resolveId(id) {
        const file = /\/(worker-[A-Z0-9]+\.js)/.exec(id)?.[1];
        return file ? `${process.cwd()}/${file}` : undefined;
      },
      configureServer(server) {
        // A site of its own for each test file: /demo/<any name>/ is its address.
        server.middlewares.use('/demo', demoSiteMiddleware());
      },
    },
  ],
});
