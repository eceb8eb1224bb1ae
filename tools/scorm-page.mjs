// Builds the script of the page around a SCORM package. That page lies on the host of packages, where nothing else of
// the app is, so the script stands alone.
import { build } from 'esbuild';
import { join } from 'node:path';

const root = join(import.meta.dirname, '..');

await build({
  entryPoints: [join(root, 'src', 'app', 'features', 'scorm', 'run-time', 'sco-page.ts')],
  outfile: join(root, 'src', 'assets', 'scorm', 'page.js'),
  bundle: true,
  minify: true,
  format: 'iife',
  target: 'es2022',
  tsconfigRaw: {},
  logLevel: 'warning',
});
