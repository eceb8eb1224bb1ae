// Installs the packages and finds (or installs) the browser for the tests.
import { findBrowser, installPackages } from './lib/install.mjs';
import { endCleanly } from './lib/run.mjs';

endCleanly();
await installPackages();
console.log(`Ready. The tests use ${await findBrowser()}`);
