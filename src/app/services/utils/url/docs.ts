import { EXTERNAL_SERVICES } from './settings';

/** The first version with a documentation of its own. */
const firstVersion = 24;

/** The address of a page of the documentation, for a release of the site such as "3.9.2". */
export function buildDocsUrl(release: string | undefined, page: string, language: string): string {
  const [, major = '', minor = ''] = /^(\d+)\.(\d+)/.exec(release ?? '') ?? [];
  const version = Number(major + minor) >= firstVersion ? `${major}${minor}/` : '';
  return `${EXTERNAL_SERVICES.docs}${version}${language}/${page}`;
}
