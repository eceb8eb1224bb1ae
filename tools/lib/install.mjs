/*
 * Gets a checkout ready for the tools: the packages from the lock file, and a Chromium browser for
 * whatever drives one. Both functions first look for what is already there, so calling them at the
 * start of each command costs little. They start programs through run.mjs and end the whole
 * command through its fail, so callers need not handle a missing browser.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { environment, fail, root, run, say } from './run.mjs';

const lockFile = join(root, 'package-lock.json');
/**
 * Lies inside node_modules on purpose: npm ci removes that folder first, so an installation that
 * breaks off leaves no stamp and is repeated next time.
 */
const stamp = join(root, 'node_modules', '.installed-lock');

/** Installs the packages that the lock file names, unless they are there. */
export async function installPackages() {
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === readFileSync(lockFile, 'utf8')) {
    return;
  }
  say('Installing packages (once, about a minute)');
  if ((await run('npm', ['ci', '--loglevel', 'error'])) !== 0) {
    fail('The packages could not be installed: see the lines above. Is the network there?');
  }
  writeFileSync(stamp, readFileSync(lockFile));
}

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome'];

function browserOnPath() {
  const folders = (environment.PATH ?? '').split(process.platform === 'win32' ? ';' : ':');
  // The order of the folders comes first, then that of the names: any browser in an earlier folder
  // wins over "chromium" in a later one.
  const places = folders.flatMap((folder) => names.map((name) => join(folder, name)));
  if (process.platform === 'darwin') {
    places.push('/Applications/Google Chrome.app/Contents/MacOS/Google Chrome');
  }
  return places.find((place) => existsSync(place));
}

/** The browser for the tests: from CHROME_BIN, from the PATH, or installed from Debian's packages. */
export async function findBrowser() {
  // A wrong CHROME_BIN ends the command instead of falling back to another browser, which would go
  // unnoticed.
  if (process.env.CHROME_BIN) {
    if (!existsSync(process.env.CHROME_BIN)) {
      fail(`CHROME_BIN names "${process.env.CHROME_BIN}", and there is no such file.`);
    }
    return process.env.CHROME_BIN;
  }
  const found = browserOnPath();
  if (found) {
    return found;
  }

  // Installing needs root. Where getuid doesn't exist, as on Windows, the comparison is false and
  // the step is skipped.
  if (existsSync('/usr/bin/apt-get') && process.getuid?.() === 0) {
    say('Installing Chromium for the tests');
    const quiet = {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...environment, DEBIAN_FRONTEND: 'noninteractive' },
    };
    await run('apt-get', ['update', '-qq'], quiet);
    await run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', 'chromium'], quiet);
  }
  return (
    browserOnPath() ??
    fail(
      'The tests need Chromium: install the package "chromium", or set CHROME_BIN to the path of a Chromium browser.',
    )
  );
}
