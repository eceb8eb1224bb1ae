// npm start: the client and a demo site to sign in to.
import { createServer } from 'node:net';
import { installPackages } from './lib/install.mjs';
import { endCleanly, fail, run, say, start, stopAll } from './lib/run.mjs';

const clientPort = process.env.PORT ?? '8100';
const sitePort = process.env.SITE_PORT ?? '8101';

// Comes before anything is started, so that Ctrl-C during the installation also ends the child
// processes.
endCleanly();
// Whatever answers there would otherwise be taken for the client.
await checkFree(clientPort, 'localhost', 'PORT');
await checkFree(sitePort, '127.0.0.1', 'SITE_PORT');
await installPackages();

say('Starting the demo site');
const site = start('node', ['demo-site/server.ts', '--port', sitePort], { stdio: ['ignore', 'ignore', 'inherit'] });

// Both scripts write into the client's assets, so they are awaited before its build starts.
await run('node', ['tools/licenses.ts']);
await run('node', ['tools/scorm-page.mjs']);
say('Building the client (the first time takes a little longer)');
const client = start(
  'node',
  [
    'node_modules/@angular/cli/bin/ng.js',
    'serve',
    '--port',
    clientPort,
    '--define',
    `DEMO_SITE_URL='http://localhost:${sitePort}'`,
  ],
  { stdio: ['ignore', 'pipe', 'pipe'] },
);

/**
 * The client's output is piped, not shown. It is kept here so that its end can be printed if the
 * client stops.
 */
let log = '';
for (const stream of [client.stdout, client.stderr]) {
  stream.on('data', (data) => {
    log += data;
    // Later builds speak only when something is wrong.
    if (/ERROR|error TS|NG\d{4}/.test(String(data))) process.stdout.write(data);
  });
}
// Neither server is meant to end by itself. These handlers are in place before the waiting below,
// so a crash during the build ends the command at once, and fail stops the other server too.
client.on('close', (code) => fail(`The client stopped (${code}).\n${log.slice(-2000)}`));
site.on('close', (code) => fail(`The demo site stopped (${code}).`));

await answers(`http://localhost:${clientPort}/`);
await answers(`http://localhost:${sitePort}/`);
console.log(`
  Open        http://client.localhost:${clientPort}
  Your site   http://localhost:${sitePort}
  Sign in as  student or teacher, password "school"

  Ctrl-C stops both.
`);

/**
 * Tries the port by listening on it for a moment. It resolves only after the probe has closed,
 * when the port is free again for the real server; an error ends the command with the name of the
 * setting to change.
 */
async function checkFree(port, host, setting) {
  const probe = createServer();
  await new Promise((resolve) => {
    probe.once('error', ({ message }) =>
      fail(`Port ${port} can't be used (${message}). Set ${setting} to another one.`),
    );
    probe.listen(Number(port), host, () => probe.close(resolve));
  });
}

/**
 * Any response counts, even one with an error status, because fetch rejects only when no response
 * comes. With 600 tries and pauses of 200 ms, it gives up after two minutes or more.
 */
async function answers(url) {
  for (let tries = 0; tries < 600; tries++) {
    try {
      await fetch(url, { headers: { accept: 'text/html' } });
      return;
    } catch {
      // Not listening yet.
      await new Promise((resolve) => setTimeout(resolve, 200));
    }
  }
  stopAll();
  fail(`Nothing answers at ${url}.`);
}
