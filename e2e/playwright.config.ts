import { defineConfig, devices } from '@playwright/test';

export default defineConfig({
  testDir: '.',
  testMatch: '**/*.e2e.ts',
  outputDir: '../test-results',
  globalSetup: './servers.ts',
  fullyParallel: true,
  workers: 4,
  // One more try on a busy machine; the report names what needed it.
  retries: process.env.CI ? 1 : 0,
  // Each step has a limit of its own below. How long a whole journey takes says more about the machine.
  timeout: 400_000,
  expect: { timeout: 20_000 },
  use: {
    ...devices['Pixel 5'],
    // While pages slide, a test finds things on both. Those of the main menu and the walk go through it all the same.
    contextOptions: { reducedMotion: 'reduce' },
    // The browser that the machine has; no other is downloaded.
    launchOptions: { executablePath: process.env.CHROME_BIN },
    actionTimeout: 20_000,
    screenshot: 'only-on-failure',
    // To record each journey costs a quarter of its time. `--trace retain-on-failure` does so.
    trace: 'on-first-retry',
  },
});
