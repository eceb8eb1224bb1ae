/** A package that the client is built from. */
export interface LicenseEntry {
  name: string;
  version: string;
  licenses?: string;
  repository?: string;
  publisher?: string;
  url?: string;
  email?: string;
  /** The address of the licence's text. */
  licenseUrl?: string;
}

/**
 * Reads the list that the build makes: a record for each "name@version".
 *
 * @param codeHost The host on which a repository has its files at known addresses.
 */
export function readLicenses(list: unknown, codeHost: string): LicenseEntry[] {
  if (typeof list !== 'object' || list === null) {
    throw new Error('This is no list of licences');
  }
  return Object.entries(list).map(([key, value]) => readEntry(key, value as Record<string, unknown>, codeHost));
}

function readEntry(key: string, value: Record<string, unknown>, codeHost: string): LicenseEntry {
  const text = (field: string): string | undefined => (value[field] ? String(value[field]) : undefined);

  // Names may begin with an "@" of their own.
  const split = key.lastIndexOf('@');
  const version = key.slice(split + 1);
  const repository = text('repository')?.replace('git://', 'https://');
  const licenseFile = text('licenseFile');
  const hasAddress = repository && licenseFile && repository.indexOf(codeHost) > 0;

  return {
    name: key.slice(0, split),
    version,
    licenses: Array.isArray(value['licenses']) ? value['licenses'].join(', ') : text('licenses'),
    repository,
    publisher: text('publisher'),
    url: text('url'),
    email: text('email'),
    licenseUrl: hasAddress ? `${repository}/blob/${version}/${licenseFile}` : undefined,
  };
}
