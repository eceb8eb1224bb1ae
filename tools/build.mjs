// npm run build: the client for users, and the check that its first download stays small.
// --development builds it into dist/development instead, with the gallery and the demo accounts.
import { execFileSync } from 'node:child_process';
import { readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { join, relative } from 'node:path';
import { gzipSync } from 'node:zlib';
import { installPackages } from './lib/install.mjs';
import { endCleanly, fail, root, run } from './lib/run.mjs';

/** Old phones on slow networks wait for every byte of this. */
const FIRST_DOWNLOAD_LIMIT_KB = 270;

endCleanly();
await installPackages();

const development = process.argv.includes('--development');
const quiet = process.argv.includes('--quiet');
const args = ['node_modules/@angular/cli/bin/ng.js', 'build', '--progress', 'false'];
if (development) {
  args.push('--configuration', 'development');
}
args.push('--define', `BUILD_COMMIT='${commit()}'`, '--define', `BUILD_TIME=${Date.now()}`);

await run('node', ['tools/licenses.ts']);
await run('node', ['tools/scorm-page.mjs']);
const code = await run('node', args, quiet ? { stdio: ['ignore', 'ignore', 'inherit'] } : {});
if (code !== 0) {
  process.exit(code);
}
if (!development) {
  startDatabasesEarly();
  listAppFiles();
  checkFirstDownload();
}

/** The start page starts the worker of the databases itself, while the client's code is still on its way. */
function startDatabasesEarly() {
  const folder = join(root, 'dist', 'client');
  const page = readFileSync(join(folder, 'index.html'), 'utf8');
  const [main] = /main-[\w-]+\.js/.exec(page);
  const [, worker] =
    /new Worker\(new URL\([`'"](worker-[\w-]+\.js)/.exec(readFileSync(join(folder, main), 'utf8')) ?? [];
  if (!worker) {
    fail(`${main} starts no worker for the databases, so the start page can't start it early.`);
  }
  const script = readFileSync(join(root, 'src', 'early-start.js'), 'utf8')
    .replace(/^\/\/.*\n/gm, '')
    .replace('DATABASES_WORKER', `'${worker}'`);
  writeFileSync(join(folder, 'index.html'), page.replace('</head>', `<script>{${script}}</script></head>`));
}

/** What the service worker keeps, so that the app opens without a network. */
function listAppFiles() {
  const folder = join(root, 'dist', 'client');
  const files = readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)).replaceAll('\\', '/'))
    .filter(
      (name) =>
        !/^(content\/.*|assets\/lang\/.*|index\.html|sw\.js|app-shell\.js|3rdpartylicenses\.txt|assets\/h5p\/LICENSE\.txt|.*stats\.json)$/.test(
          name,
        ),
    )
    .filter(iconFilter(folder));
  // The page itself is kept under the address of its folder.
  writeFileSync(join(folder, 'app-files.json'), JSON.stringify(['./', ...files.sort()]));
}

/** Sites may name any of thousands of icons. Only those that the client names itself are kept. */
function iconFilter(folder) {
  const code = readdirSync(folder)
    .filter((name) => /\.(js|css)$/.test(name))
    .map((name) => readFileSync(join(folder, name), 'utf8'))
    .join('\n');
  const words = new Set(code.match(/[\w-]+/g));
  const prefixes = { solid: ['fa-', 'fas-'], regular: ['far-'], brands: ['fab-'] };

  return (file) => {
    const [, library, name] = /^assets\/(?:icons|fonts\/font-awesome)\/(\w+)\/(.+)\.svg$/.exec(file) ?? [];
    const names = (prefixes[library] ?? ['']).map((prefix) => prefix + name);
    return !library || names.some((word) => words.has(word)) || code.includes(`/${library}/${name}.svg`);
  };
}

function commit() {
  try {
    return execFileSync('git', ['rev-parse', 'HEAD'], { cwd: root, encoding: 'utf8', stdio: 'pipe' }).trim();
  } catch {
    // Built from an archive without history.
    return '';
  }
}

/** The page, and every script and style sheet that it loads before anything is shown. */
function checkFirstDownload() {
  const folder = join(root, 'dist', 'client');
  const page = readFileSync(join(folder, 'index.html'), 'utf8');
  const files = new Set([...page.matchAll(/(?:src|href)="([^":]+\.(?:js|css))"/g)].map((match) => match[1]));
  for (const file of files) {
    const imported = readFileSync(join(folder, file), 'utf8').matchAll(/(?:from|import)\s*"\.\/([^"]+\.js)"/g);
    for (const [, name] of imported) files.add(name);
  }

  const sizes = [...files].map((file) => [file, gzipSync(readFileSync(join(folder, file))).length / 1000]);
  const sum = sizes.reduce((total, [, size]) => total + size, gzipSync(page).length / 1000);
  const text = `First download: ${sum.toFixed(0)} kB (gzip) of at most ${FIRST_DOWNLOAD_LIMIT_KB} kB`;
  if (sum > FIRST_DOWNLOAD_LIMIT_KB) {
    const largest = sizes.sort((a, b) => b[1] - a[1]).map(([file, size]) => `  ${size.toFixed(0)} kB ${file}`);
    fail(`${text}. Load later what the first screen does not need.\n${largest.slice(0, 10).join('\n')}`);
  }
  console.log(text);
}
