import { removeEndingSlash } from './paths';

/** The parts of an address; a part that is missing or empty is absent. */
export interface CoreUrlParts {
  /** The scheme, without ":". */
  protocol?: string;
  /** The host name. */
  domain?: string;
  port?: string;
  /** User name and password, as they stand in the address. */
  credentials?: string;
  username?: string;
  password?: string;
  /** With its leading "/". */
  path?: string;
  /** Without "?". */
  query?: string;
  /** Without "#". */
  fragment?: string;
}

// RFC 3986, appendix B.
const urlParts = /^(([^:/?#]+):)?(\/\/([^/?#]*))?([^?#]*)(\?([^#]*))?(#([\s\S]*))?/;

// Pages of a site whose address people copy. Where one begins, the address of the site ends.
const knownPages =
  /\/my|\/\?redirect=0|\/(?:index|pluginfile)\.php|\/(?:admin|grade|local|mod|report)\/(?:\w+\/)*\w+\.php|\/(?:badges|blog|calendar|course|enrol|login|message|notes|tag|user)\/\w+\.php/;

// What comes along when an address is copied out of a text.
const aroundAddress = /^[\s<>"'“”„‘’‚«»`([{]+|[\s<>"'“”„‘’‚«»`)\]}.,;:!]+$/g;

/** Takes addresses apart, and checks those of sites. */
export class CoreUrl {
  static parse(url: string): CoreUrlParts {
    const match = urlParts.exec(url.trim()) ?? [];
    const authority = (match[4] ?? '').split('@');
    const [domain, port] = (authority.at(-1) ?? '').split(':');
    const credentials = authority.at(-2) ?? '';
    const [username, password] = credentials.split(':');

    return {
      protocol: match[2] || undefined,
      domain: domain || undefined,
      port: port || undefined,
      credentials: credentials || undefined,
      username: username || undefined,
      password: password || undefined,
      path: match[5] || undefined,
      query: match[7] || undefined,
      fragment: match[9] || undefined,
    };
  }

  /** The address that a typed or pasted text means: without what came along with it, and with its usual slips mended. */
  static mendTyped(text: string): string {
    const visible = text.replace(/\p{Cf}/gu, '').replace(aroundAddress, '');
    const [, place, rest] = /^([^?#]*)(.*)$/s.exec(visible) ?? ['', '', ''];
    // Keyboards put a blank behind a full stop. Other blanks stand between words, and those are no address.
    const closed = place.replace(/\s*([./:\\])\s*/g, '$1');
    return closed.replace(/^(https?)(?::[/\\]*|;[/\\]+|[/\\]{2,})/i, '$1://') + rest;
  }

  /** The likely address of a site, without scheme, from the address of one of its pages. */
  static guessTavlinDomain(url: string): string | undefined {
    const address = /^https?:\/\//.test(url) ? url : `https://${url}`;
    const afterScheme = address.slice(address.indexOf('://') + 3);
    const end = afterScheme.search(knownPages);
    return end === -1 ? this.parse(address).domain : afterScheme.slice(0, end);
  }

  static getValidTavlinUrlPattern(): RegExp {
    return /^(([^:/?# ]+):)?(\/\/([^/?# ]*))?([^?# ]*)(\?([^#]*))?(#(.*))?$/;
  }

  /** Whether the text can be the address of a site, blanks around it allowed. */
  static isValidTavlinUrl(url: string): boolean {
    return this.getValidTavlinUrlPattern().test(url.trim());
  }

  static removeProtocol(url: string): string {
    return url.replace(/^[a-zA-Z]+:\/\//, '');
  }

  /** Whether two addresses name the same site. The scheme may differ or be missing. */
  static sameDomainAndPath(urlA: string, urlB: string): boolean {
    const a = this.parse(withScheme(urlA));
    const b = this.parse(withScheme(urlB));
    // Phones like to begin a typed text with a capital: host names have no letter case.
    return (
      a.domain?.toLowerCase() === b.domain?.toLowerCase() && removeEndingSlash(a.path) === removeEndingSlash(b.path)
    );
  }
}

function withScheme(url: string): string {
  return /^[^/:.?]+:\/\//.test(url) ? url : `https://${url}`;
}
