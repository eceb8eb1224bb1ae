// Format, lint, types and texts, side by side. Exits with 1 when any of them finds something.
import { spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';

/**
 * Ends with a slash, because the URL of the parent folder does. The paths below can therefore be
 * joined to it without a separator.
 */
const root = fileURLToPath(new URL('..', import.meta.url));
const node = `${root}node_modules/.bin/node`;
/**
 * Each entry is a script, relative to node_modules, and its arguments. The texts live outside that
 * folder, so their path first steps out of it.
 */
const checks = {
  format: [
    'prettier/bin/prettier.cjs',
    '--check',
    '--log-level',
    'warn',
    '--cache',
    '--cache-location',
    '.cache/prettier',
    '.',
  ],
  lint: ['eslint/bin/eslint.js', '--cache', '--cache-location', '.cache/eslint', '--max-warnings', '0', '.'],
  'types of the app': ['@angular/compiler-cli/bundles/src/bin/ngc.js', '-p', 'tsconfig.spec.json', '--noEmit'],
  'types of the workers': ['typescript/bin/tsc', '-p', 'tsconfig.worker.json', '--noEmit'],
  'types of the tools': ['typescript/bin/tsc', '-p', 'tsconfig.node.json'],
  'texts of all languages': ['../tools/texts.mjs'],
};

/**
 * Output is collected and printed in one piece at the end, so that checks running at the same time
 * don't mix their lines. A failed check resolves to false instead of rejecting, which lets the
 * others finish and report too.
 */
function run(name, [script, ...args]) {
  return new Promise((resolve) => {
    const started = Date.now();
    const child = spawn(node, [`${root}node_modules/${script}`, ...args], { cwd: root });
    let output = '';
    child.stdout.on('data', (data) => (output += data));
    child.stderr.on('data', (data) => (output += data));
    child.on('close', (code) => {
      const seconds = ((Date.now() - started) / 1000).toFixed(1);
      console.log(`${code === 0 ? 'ok    ' : 'FAILED'} ${name} (${seconds} s)${output && `\n${output.trimEnd()}`}`);
      resolve(code === 0);
    });
  });
}

const results = await Promise.all(Object.entries(checks).map(([name, command]) => run(name, command)));
process.exitCode = results.every(Boolean) ? 0 : 1;
