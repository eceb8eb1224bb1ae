import { test as base, expect } from '@playwright/test';

interface Journey {
  /** The address of the client as users get it, but that it doesn't keep its thousand files for times without a network. */
  client: string;
  /** The same with these files: for journeys that open the app without a network. To keep them takes as long as many a journey. */
  keptClient: string;
  /** The address of a development build: it has the gallery and the demo accounts. */
  developmentClient: string;
  /** The address of a demo site of this journey's own: what it changes, nobody else sees. */
  site: string;
}

let journeys = 0;

export const test = base.extend<Journey>({
  // The runner reads the names of the fixtures from this pattern, an empty one included.
  client: async ({}, use) => use(process.env.CLIENT_URL!),
  keptClient: async ({}, use) => use(process.env.KEPT_CLIENT_URL!),
  developmentClient: async ({}, use) => use(process.env.DEVELOPMENT_CLIENT_URL!),
  site: async ({}, use, info) => use(`${process.env.DEMO_SITE_URL}/demo/e2e-${info.workerIndex}-${++journeys}`),
});

export { expect };
