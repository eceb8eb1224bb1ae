// Lists the packages that the client is built from, for its screen about licences.
import { existsSync, mkdirSync, readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { CONFIG } from '../src/app/singletons/config.ts';

const root = join(import.meta.dirname, '..');
/**
 * "5.0.0" gives the folder "v5.0.0"; a version with a hyphen, such as "5.0.0-dev", gives
 * "integration".
 */
const revision = CONFIG.versionname.includes('-') ? 'integration' : `v${CONFIG.versionname}`;
const folder = join(root, 'src', 'assets', 'licenses', revision);

/**
 * Author and repository may each be a plain string or an object in a package.json; describe brings
 * both forms to one.
 */
interface Package {
  name: string;
  version: string;
  license?: string;
  homepage?: string;
  repository?: string | { url?: string };
  author?: string | { name?: string; email?: string };
}

/** What a package has inside without naming it in its own record. */
const INSIDE: Readonly<Record<string, Record<string, string>>> = {
  'h5p-core@master': {
    licenses: 'GPL-3.0',
    repository: `https://${CONFIG.codehost}/h5p/h5p-php-library`,
    licenseFile: 'LICENSE.txt',
  },
};

const { packages } = JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8')) as {
  packages: Record<string, { dev?: boolean; optional?: boolean }>;
};
/**
 * The lock file lists the project itself under an empty path, which is left out, as are packages
 * for development only. Packages that are listed but not on the disk, such as optional ones for
 * other systems, have no package.json to read. A package installed twice in the same version ends
 * as one entry, because the name with its version is the key.
 */
const shipped = Object.entries(packages)
  .filter(([path, entry]) => path && !entry.dev && existsSync(join(root, path)))
  .map(([path]) => describe(join(root, path)))
  .concat(Object.entries(INSIDE))
  .sort(([a], [b]) => a.localeCompare(b));

mkdirSync(folder, { recursive: true });
writeFileSync(join(folder, 'licenses.json'), JSON.stringify(Object.fromEntries(shipped)));

/**
 * Repositories come in several spellings and leave as web addresses: "git@host:a/b.git" becomes
 * a/b on that host, and a bare "a/b" is placed on the configured code host. The ending ".git" goes
 * last, after every form has been rewritten. Fields that stay undefined disappear when the result
 * is written as JSON.
 */
function describe(path: string): [string, Record<string, string | undefined>] {
  const entry = JSON.parse(readFileSync(join(path, 'package.json'), 'utf8')) as Package;
  // Cuts a string at the first "<" or "(", so "Name <mail> (site)" leaves "Name".
  const author = typeof entry.author === 'string' ? { name: entry.author.replace(/\s*[<(].*/, '') } : entry.author;
  const repository = typeof entry.repository === 'string' ? entry.repository : entry.repository?.url;
  return [
    `${entry.name}@${entry.version}`,
    {
      licenses: entry.license,
      repository: repository
        ?.replace(/^git\+/, '')
        .replace(/^(ssh:\/\/)?git@([^/:]+)[/:]/, 'https://$2/')
        .replace(/^(?:github:)?([\w.-]+\/[\w.-]+)$/, `https://${CONFIG.codehost}/$1`)
        .replace(/\.git$/, ''),
      licenseFile: readdirSync(path).find((name) => /^licen[cs]e/i.test(name)),
      publisher: author?.name,
      url: entry.homepage,
    },
  ];
}
