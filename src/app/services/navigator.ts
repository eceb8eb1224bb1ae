import { Location } from '@angular/common';
import { Injectable, inject } from '@angular/core';
import { NavigationCancel, NavigationEnd, NavigationError, Params, Router } from '@angular/router';
import { NavController } from '@ionic/angular/nav-controller';
import { filter, firstValueFrom, merge, timer } from 'rxjs';

/** What a page is opened with, by name. */
export type CorePageParams = Readonly<Record<string, unknown>>;

export interface CoreNavigationOptions {
  /** Whether to leave the pages below behind, so that there is no way back to them. */
  root?: boolean;
  animated?: boolean;
}

const END_OF_NAVIGATION = [NavigationEnd, NavigationCancel, NavigationError] as const;

type PlainValue = string | number | boolean;

/**
 * Opens pages by their names. A page finds plain values in its inputs, since they are part of the address, and records
 * in `getRecords()`.
 */
@Injectable({ providedIn: 'root' })
export class CoreNavigatorProvider {
  private readonly pages = new Map<string, string>();
  private readonly navController = inject(NavController);
  private readonly router = inject(Router);
  private readonly location = inject(Location);

  /**
   * Says where pages are. Each area does so when the client starts.
   *
   * @param pages The route of each page, with its parameters as ":name". One that begins with "/" has one place only;
   * any other opens inside the tab that the user is in.
   */
  registerPages(pages: Readonly<Record<string, string>>): void {
    for (const [name, path] of Object.entries(pages)) {
      this.pages.set(name, path);
    }
  }

  hasPage(name: string): boolean {
    return this.pages.has(name);
  }

  /** Opens a page over the current one. Gives false if something held the user back. */
  async push(name: string, params: CorePageParams = {}, options: CoreNavigationOptions = {}): Promise<boolean> {
    const { path, query, records } = this.addressOf(name, params);
    return this.open(path, query, records, options);
  }

  /** Opens a page that has one place only by its route, over the current one. */
  async openPath(path: string, params: CorePageParams = {}, options: CoreNavigationOptions = {}): Promise<boolean> {
    const { query, records } = splitParams(params);
    return this.open(path, query, records, options);
  }

  /** The same, leaving no way back to the pages below. */
  async openRoot(path: string, params?: CorePageParams, options?: CoreNavigationOptions): Promise<boolean> {
    return this.openPath(path, params, { ...options, root: true });
  }

  /**
   * Goes back to the page below, and completes when it is there. What opens over the page before that would be closed
   * in place of the page.
   */
  async back(): Promise<void> {
    const ended = this.router.events.pipe(filter((event) => END_OF_NAVIGATION.some((kind) => event instanceof kind)));
    // Without a page below nothing happens, and nothing tells so.
    const done = firstValueFrom(merge(ended, timer(1000)));
    this.navController.back();
    await done;
  }

  /** The records that the page being opened was given. Read them when the page is made. */
  getRecords<Records extends object>(): Partial<Records> {
    const state = this.router.currentNavigation()?.extras.state ?? (this.location.getState() as Params | null);
    return (state?.['records'] ?? {}) as Partial<Records>;
  }

  /** The address of a page, and the rest of its parameters. */
  addressOf(name: string, params: CorePageParams = {}): { path: string; query: Params; records: Params } {
    const route = this.pages.get(name);
    if (route === undefined) {
      throw new Error(`No page is registered as "${name}"`);
    }

    const rest = new Map(Object.entries(params).filter(([, value]) => value !== undefined && value !== null));
    const path = route.replace(/:(\w+)/g, (_, parameter: string) => {
      const value = rest.get(parameter);
      if (!isPlain(value)) {
        throw new Error(`The page "${name}" needs "${parameter}"`);
      }
      rest.delete(parameter);
      return encodeURIComponent(value);
    });

    return {
      path: path.startsWith('/') ? path : `${this.currentTab()}/${path}`,
      ...splitParams(Object.fromEntries(rest)),
    };
  }

  private open(path: string, query: Params, records: Params, options: CoreNavigationOptions): Promise<boolean> {
    const extras = {
      queryParams: query,
      state: Object.keys(records).length ? { records } : undefined,
      animated: options.animated,
    };
    return options.root
      ? this.navController.navigateRoot(path, extras)
      : this.navController.navigateForward(path, extras);
  }

  private currentTab(): string {
    return `/${this.router.url.split(/[/?#]/)[1] ?? ''}`;
  }
}

/** Plain values stand in the address, records beside it. What has no value is left out. */
function splitParams(params: CorePageParams): { query: Params; records: Params } {
  const given = Object.entries(params).filter(([, value]) => value !== undefined && value !== null);
  return {
    query: Object.fromEntries(given.filter(([, value]) => isPlain(value))),
    records: Object.fromEntries(given.filter(([, value]) => !isPlain(value))),
  };
}

function isPlain(value: unknown): value is PlainValue {
  return ['string', 'number', 'boolean'].includes(typeof value);
}
