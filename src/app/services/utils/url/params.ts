import { safeDecodeURIComponent } from '../text/uri';

/** The parameters of an address by name; `urlHash` is its fragment. */
export interface CoreUrlParams {
  [name: string]: string;
}

/** Reads the parameters. An address inside a parameter keeps its own ones: they don't belong to the first level. */
export function extractUrlParams(url: string): CoreUrlParams {
  const params: CoreUrlParams = {};
  const [address, hash] = splitFragment(url);

  // What follows a second "?" belongs to an address inside a parameter: it is set aside while the others are read.
  const nested = /^[^?]*\?[^?]*(\?[\s\S]*)$/.exec(address)?.[1];
  const mark = '\u0000nested\u0000';
  const firstLevel = nested ? address.replace(nested, () => mark) : address;

  for (const [, name, value = ''] of firstLevel.matchAll(/[?&]+([^=&]+)=?([^&]*)/g)) {
    params[name] = safeDecodeURIComponent(value).replace(mark, () => nested ?? '');
  }
  if (hash !== undefined) {
    params['urlHash'] = hash;
  }
  return params;
}

function splitFragment(url: string): [address: string, fragment: string | undefined] {
  const index = url.indexOf('#');
  return index === -1 ? [url, undefined] : [url.slice(0, index), url.slice(index + 1)];
}

/**
 * Adds parameters in their order, before a fragment that the address may have. Nothing is percent-encoded; records and
 * lists are left out.
 */
export function addParamsToUrl(
  url: string,
  params?: Readonly<Record<string, unknown>>,
  anchor?: string,
  boolToNumber?: boolean,
): string {
  const [address, fragment] = splitFragment(url);
  let result = address;
  for (const [name, value] of Object.entries(params ?? {})) {
    if (typeof value === 'object' || value === undefined) {
      continue;
    }
    const text = typeof value === 'boolean' && boolToNumber ? Number(value) : value;
    result += `${result.includes('?') ? '&' : '?'}${name}=${text}`;
  }
  if (anchor) {
    return `${result}#${anchor}`;
  }
  return fragment === undefined ? result : `${result}#${fragment}`;
}

export function removeUrlParams(url: string): string {
  return url.split('?', 1)[0];
}

/** The name of the file that an address ends with. */
export function getLastFileWithoutParams(url: string): string {
  return removeUrlParams(url.slice(url.lastIndexOf('/') + 1));
}
