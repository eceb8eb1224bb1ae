// npm run bench: ratios, measured in one run. Times differ from machine to machine, ratios hardly do.
import { join } from 'node:path';
import { findBrowser, installPackages } from './lib/install.mjs';
import { endCleanly, environment, root, run, say } from './lib/run.mjs';

endCleanly();
await installPackages();
environment.CHROME_BIN = await findBrowser();

say('Building the client, its benchmarks and an empty app');
const ng = (configuration) =>
  run(
    'node',
    ['node_modules/@angular/cli/bin/ng.js', 'build', '--progress', 'false', '--configuration', configuration],
    {
      stdio: ['ignore', 'ignore', 'inherit'],
    },
  );
// The client as its users get it.
if ((await run('node', [join(root, 'tools', 'build.mjs'), '--quiet'])) !== 0) process.exit(1);
for (const configuration of ['bench', 'empty']) {
  if ((await ng(configuration)) !== 0) process.exit(1);
}
process.exitCode = await run('node', [join(root, 'tools', 'bench', 'run.ts'), ...process.argv.slice(2)]);
