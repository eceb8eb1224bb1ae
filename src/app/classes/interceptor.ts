import { HttpInterceptorFn, provideHttpClient, withInterceptors, withXhr } from '@angular/common/http';
import { EnvironmentProviders } from '@angular/core';

/** Sites read forms: every request goes out as one, with lists and records under names like "a[0]" and "b[c]". */
export class CoreInterceptor {
  /** The form encoding of a record. Absent and null values, empty lists and empty records leave no trace. */
  static serialize(data: object): string {
    return pairs(Object.entries(data)).join('&');
  }

  static readonly intercept: HttpInterceptorFn = (request, next) => {
    const { body } = request;
    if (isObject(body) && !isPlain(body)) {
      // A file or a ready-made form. The browser itself must name its type, with the border between the parts.
      return next(request);
    }
    return next(
      request.clone({
        body: isObject(body) ? CoreInterceptor.serialize(body) : body,
        setHeaders: { 'Content-Type': 'application/x-www-form-urlencoded' },
      }),
    );
  };
}

/** The HTTP client of the web view, as sites need it. */
export function provideCoreHttpClient(): EnvironmentProviders {
  // Only XMLHttpRequest tells how far an upload is.
  return provideHttpClient(withXhr(), withInterceptors([CoreInterceptor.intercept]));
}

function isObject(value: unknown): value is object {
  return typeof value === 'object' && value !== null;
}

function isPlain(body: object): boolean {
  return Array.isArray(body) || [Object.prototype, null].includes(Object.getPrototypeOf(body));
}

function pairs(entries: [string, unknown][]): string[] {
  return entries.flatMap(([name, value]) => {
    if (value === undefined || value === null) {
      return [];
    }
    return isObject(value)
      ? pairs(Object.entries(value).map(([key, inner]) => [`${name}[${key}]`, inner]))
      : [`${encode(name)}=${encode(String(value))}`];
  });
}

function encode(text: string): string {
  // Half an emoji, as a cut text can end in, cannot be encoded.
  return encodeURIComponent(text.toWellFormed());
}
