// npm test: every test. "npm test unit" and "npm test e2e" run one kind; further words go to its runner.
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { findBrowser, installPackages } from './lib/install.mjs';
import { endCleanly, environment, root, run, say } from './lib/run.mjs';

endCleanly();
const [kind, ...words] = process.argv.slice(2);
/**
 * Without a kind, every block below runs. With an unknown one none does, and the zero passed tests
 * at the end make the command fail.
 */
const wanted = (name) => !kind || kind === name;

await installPackages();
// Programs started from here on get this same environment object, so they see the browser's path.
environment.CHROME_BIN = await findBrowser();
mkdirSync(join(root, '.cache'), { recursive: true });

/** Beside the other tests, which leave room for it. */
const isBuilt = wanted('e2e') ? buildClients() : undefined;
const total = { passed: 0, failed: 0 };
/**
 * Kept apart from the counts, for a runner that fails without a failed test, for example when it
 * crashes or writes no report.
 */
let broken = false;

/**
 * The second build starts only when the first one succeeded. A failure resolves to false, which
 * the journeys check before they start.
 */
async function buildClients() {
  return (
    (await run('node', ['tools/build.mjs', '--quiet'])) === 0 &&
    (await run('node', ['tools/build.mjs', '--quiet', '--development'])) === 0
  );
}

/**
 * Each runner names its numbers differently, so the caller passes a function that turns the report
 * into passed and failed. A missing report marks the whole run as broken instead of counting as
 * zero tests.
 */
function count(report, read) {
  const file = join(root, report);
  if (!existsSync(file)) {
    broken = true;
    return;
  }
  const { passed, failed } = read(JSON.parse(readFileSync(file, 'utf8')));
  total.passed += passed;
  total.failed += failed;
}

if (wanted('site')) {
  say('The demo site keeps its own rules');
  const report = '.cache/site-tests.txt';
  // An old report would be counted as the result of this run if the runner stopped before writing
  // a new one.
  rmSync(join(root, report), { force: true });
  // Reporters and destinations belong together in pairs, by their order: dots go to the screen,
  // TAP goes to the file that is read below.
  const code = await run('node', [
    '--test',
    '--test-reporter=dot',
    '--test-reporter-destination=stdout',
    '--test-reporter=tap',
    `--test-reporter-destination=${report}`,
    'demo-site/**/*.test.ts',
  ]);
  const tap = existsSync(join(root, report)) ? readFileSync(join(root, report), 'utf8') : '';
  // TAP ends with summary lines such as "# pass 12", from which this takes 12. Without such a line
  // it adds 0, and the exit code has to tell of the failure.
  total.passed += Number(/^# pass (\d+)/m.exec(tap)?.[1] ?? 0);
  total.failed += Number(/^# fail (\d+)/m.exec(tap)?.[1] ?? 0);
  broken ||= code !== 0;
}

if (wanted('unit')) {
  say('Rules and screens, in Chromium');
  const report = '.cache/unit-tests.json';
  rmSync(join(root, report), { force: true });
  const code = await run('node', [
    'node_modules/@angular/cli/bin/ng.js',
    'test',
    '--browsers',
    'chromium',
    '--headless',
    '--reporters',
    'default',
    '--reporters',
    'json',
    '--output-file',
    report,
    ...words,
  ]);
  count(report, (result) => ({ passed: result.numPassedTests, failed: result.numFailedTests }));
  broken ||= code !== 0;
}

if (wanted('e2e')) {
  say('Building the client for the journeys');
  if (await isBuilt) {
    say('Journeys of a real user, in Chromium');
    const report = '.cache/e2e-tests.json';
    rmSync(join(root, report), { force: true });
    // Playwright's JSON reporter takes its file from this variable. The list reporter beside it
    // still writes to the screen.
    environment.PLAYWRIGHT_JSON_OUTPUT_NAME = join(root, report);
    const code = await run('node', [
      'node_modules/@playwright/test/cli.js',
      'test',
      '--config',
      'e2e/playwright.config.ts',
      '--reporter',
      'list,json',
      ...words,
    ]);
    // A flaky test failed first and passed when repeated, so it counts as passed.
    count(report, ({ stats }) => ({ passed: stats.expected + stats.flaky, failed: stats.unexpected }));
    broken ||= code !== 0;
  } else {
    broken = true;
  }
}

console.log(`\n${total.passed} passed, ${total.failed} failed`);
// No passed test at all is a failure too, so a run that found nothing to test can't look like a
// success.
process.exitCode = broken || total.failed > 0 || total.passed === 0 ? 1 : 0;
