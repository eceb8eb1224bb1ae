/** The oldest release of the platform that the client supports. */
export const MINIMUM_TAVLIN_VERSION = '3.1';

/** The releases of the platform, oldest first, with the version number that a site reports for each. */
export const TAVLIN_RELEASES: ReadonlyMap<string, number> = new Map([
  ['3.1', 2016052300],
  ['3.2', 2016120500],
  ['3.3', 2017051503],
  ['3.4', 2017111300],
  ['3.5', 2018051700],
  ['3.6', 2018120300],
  ['3.7', 2019052000],
]);

const releases = [...TAVLIN_RELEASES.keys()];
const numbers = [...TAVLIN_RELEASES.values()];

/** "3.5.2+ (Build: 1)" gives major "3.5" and minor 2; a text without a number gives false. */
export function getMajorAndMinor(release: string): { major: string; minor: number } | false {
  const match = /(\d+)(?:\.(\d+)(?:\.(\d+))?)?/.exec(release);
  return match ? { major: `${match[1]}.${match[2] ?? '0'}`, minor: Number(match[3] ?? 0) } : false;
}

/** A release that the table lacks counts as the newest one in it. */
export function getVersionNumber(release: string): number {
  const parts = getMajorAndMinor(release);
  return parts ? (TAVLIN_RELEASES.get(parts.major) ?? numbers[numbers.length - 1]) + parts.minor : 0;
}

export function getNextMajorVersionNumber(release: string): number {
  const parts = getMajorAndMinor(release);
  if (!parts) {
    return 0;
  }
  const position = releases.indexOf(parts.major);
  return position === -1 ? numbers[numbers.length - 1] : (numbers[position + 1] ?? numbers[position]);
}

/**
 * Whether a site has at least that release. In a list the last one is the highest; each one before it counts only until
 * the next major release: ["3.3.4", "3.4"] leaves out 3.3.3 and takes in 3.4.0.
 */
export function isVersionGreaterEqualThan(siteVersion: number, versions: string | string[]): boolean {
  if (typeof versions === 'string') {
    return siteVersion >= getVersionNumber(versions);
  }
  return versions.some(
    (version, index) =>
      siteVersion >= getVersionNumber(version) &&
      (index === versions.length - 1 || siteVersion < getNextMajorVersionNumber(version)),
  );
}
