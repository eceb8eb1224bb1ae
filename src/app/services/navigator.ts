import { Location } from '@angular/common';
import { Injectable, inject } from '@angular/core';
import {
  ActivatedRouteSnapshot,
  NavigationCancel,
  NavigationEnd,
  NavigationError,
  NavigationSkipped,
  PRIMARY_OUTLET,
  Params,
  Router,
  createUrlTreeFromSnapshot,
} from '@angular/router';
import { NavController } from '@ionic/angular/nav-controller';
import { filter, firstValueFrom } from 'rxjs';
import { CorePageStacks } from './page-stacks';

/** What a page is opened with, by name. */
export type CorePageParams = Readonly<Record<string, unknown>>;

/** A page that is open. Its parameters are text, as in its address. */
export interface CoreOpenPage {
  name: string;
  params: Readonly<Record<string, string>>;
}

export interface CoreNavigationOptions {
  /** Whether to leave the pages below behind, so that there is no way back to them. */
  root?: boolean;
  /** Whether the page takes the place of the current one: the way back leads to what lies below that. */
  replace?: boolean;
  animated?: boolean;
  /** The list beside which the page opens. */
  beside?: ActivatedRouteSnapshot;
}

const END_OF_NAVIGATION = [NavigationEnd, NavigationCancel, NavigationError, NavigationSkipped] as const;

type PlainValue = string | number | boolean;

/**
 * Opens pages by their names. A page finds plain values in its inputs, since they are part of its address: give them
 * their types with `singletons/params.ts`. Records only spare it a request: after a reload or from a link there are
 * none, and the page loads by its ids.
 */
@Injectable({ providedIn: 'root' })
export class CoreNavigatorProvider {
  private readonly pages = new Map<string, string>();
  private readonly navController = inject(NavController);
  private readonly router = inject(Router);
  private readonly location = inject(Location);
  private readonly stacks = inject(CorePageStacks);
  /** Whether the app itself is going back now: a page has done its work and closes. */
  isGoingBack = false;
  /** Where each step of the browser's history leads. */
  private readonly history = new Map<number, string>();
  private readonly ends = this.router.events.pipe(
    filter((event) => END_OF_NAVIGATION.some((kind) => event instanceof kind)),
  );
  /**
   * The page that was open when the app was loaded again, or when its user had to sign in again, and those that lay below
   * it then.
   */
  private before = [this.location.path().split('?')[0], ...this.readBelow()];

  constructor() {
    this.router.events.pipe(filter((event) => event instanceof NavigationEnd)).subscribe(({ urlAfterRedirects }) => {
      this.history.set(this.stacks.historyStep(), urlAfterRedirects);
    });
  }

  /**
   * Says where pages are. Each area does so when the client starts.
   *
   * @param pages The route of each page, with its ids as ":name". One that begins with "/" has one place only; any
   * other opens inside the tab that the user is in.
   */
  registerPages(pages: Readonly<Record<string, string>>): void {
    for (const [name, path] of Object.entries(pages)) {
      this.pages.set(name, path);
    }
  }

  hasPage(name: string): boolean {
    return this.pages.has(name);
  }

  /** Opens a page over the current one, and over both panes of a split view. Gives false if the user was held back. */
  async push(name: string, params: CorePageParams = {}, options: CoreNavigationOptions = {}): Promise<boolean> {
    const { path, records } = this.addressOf(name, params, options.beside);
    return this.open(path, undefined, records, options);
  }

  /** Opens a page that has one place only by its route, over the current one. */
  async openPath(path: string, params: CorePageParams = {}, options: CoreNavigationOptions = {}): Promise<boolean> {
    const { plain, records } = splitParams(params);
    return this.open(path, plain, records, options);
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
    const open = this.router.url;
    await this.settled();
    if (this.router.url !== open) {
      return; // The page has closed already, for signing in again perhaps.
    }
    const [below] = this.stacks.getAddressesBelow();
    const step = this.stacks.historyStep();
    const before = this.history.get(step - 1);
    const hasSignedIn = before !== undefined && belongsToSignIn(before) && !belongsToSignIn(open);
    if (hasSignedIn || !step) {
      // The user has signed in on the way to this page, perhaps because the session had ended. Or a link has opened it in
      // a new window: nothing of the app lies before it.
      const wayBack = this.getWayBack(lastOf(this.router.routerState.snapshot.root));
      await (wayBack && this.navController.navigateBack(wayBack));
    } else if (below === undefined || before === undefined || before.split('?')[0] === below) {
      await this.stepBack();
    } else if (open.startsWith(`${below}/`)) {
      // Beside its list the page may have taken the place of another one: the list lies further out.
      await this.navController.navigateBack(below);
    } else {
      // After a change of the tab, for example, the page before is not the one below.
      await this.navController.pop();
    }
  }

  /** Through the browser's history. However long the browser takes: until then it isn't the user who goes back. */
  private async stepBack(): Promise<void> {
    const done = firstValueFrom(this.ends);
    this.isGoingBack = true;
    this.navController.back();
    await done;
    this.isGoingBack = false;
  }

  /** Completes when no page is about to open or close: steps that cross each other can undo both. */
  async settled(): Promise<void> {
    await ((this.isGoingBack || this.router.currentNavigation()) && firstValueFrom(this.ends));
  }

  /**
   * Where the way back of a page leads when none lies below it: after a reload to the page that did before, else to the
   * page that it is a part of, or to the first page of its tab. That one has no way back, nor has a page outside the main
   * menu.
   */
  getWayBack(page: ActivatedRouteSnapshot): string | undefined {
    const addressOf = (route: ActivatedRouteSnapshot): string =>
      this.router.serializeUrl(createUrlTreeFromSnapshot(route, ['.']));
    const menu = page.pathFromRoot.findIndex(({ component, routeConfig }) => component && routeConfig);
    const tab = page.pathFromRoot.slice(menu + 1).find(({ url }) => url.length);
    const address = addressOf(page);
    const first = tab && addressOf(tab);
    if (!tab || tab.component || address === first || address === `${first}${first}`) {
      return undefined;
    }
    const place = this.before.indexOf(address);
    const below = place < 0 ? undefined : this.before[place + 1];
    return below?.startsWith(`${addressOf(tab)}/`) ? below : (this.findWhole(address) ?? addressOf(tab));
  }

  /** The address of the page that an address goes on from. */
  private findWhole(address: string): string | undefined {
    const parts = address.split('/');
    while (parts.pop() && parts.length > 2) {
      if (this.findPage(parts.join('/'))) {
        return parts.join('/');
      }
    }
    return undefined;
  }

  /** The page below the one that the user sees. Ask for it from `ngOnInit` on. Undefined if there is none with a name. */
  getPageBelow(): CoreOpenPage | undefined {
    const [below] = this.stacks.getAddressesBelow();
    return below === undefined ? undefined : this.findPage(below);
  }

  /** The page whose route the end of an address follows: pages open in any tab, and beside any list. */
  findPage(address: string): CoreOpenPage | undefined {
    const segments = this.router.parseUrl(address).root.children[PRIMARY_OUTLET]?.segments ?? [];
    const found = [...this.pages]
      .map(([name, route]) => ({ name, route: route.split('/').filter(Boolean) }))
      .filter(({ route }) => {
        const own = segments.slice(-route.length);
        return own.length === route.length && own.every(({ path }, i) => route[i].startsWith(':') || route[i] === path);
      })
      .sort((a, b) => b.route.length - a.route.length)[0];
    if (!found) {
      return undefined;
    }
    const own = segments.slice(-found.route.length);
    const ids = own.map(({ path }, i) => [found.route[i], path]).filter(([part]) => part.startsWith(':'));
    const others = own.flatMap(({ parameters }) => Object.entries(parameters));
    return {
      name: found.name,
      params: Object.fromEntries([...ids.map(([part, id]) => [part.slice(1), id]), ...others]),
    };
  }

  /** The records that the page being opened was given. Read them when the page is made. */
  getRecords<Records extends object>(): Partial<Records> {
    const state = this.router.currentNavigation()?.extras.state ?? (this.location.getState() as Params | null);
    return (state?.['records'] ?? {}) as Partial<Records>;
  }

  /**
   * Adds to the records of the page that the user sees. Phones that are short of memory load pages again when the user
   * comes back to them: a page that has begun something finds it here.
   */
  addRecords(more: object): void {
    const state = this.location.getState() as Params | null;
    const records = { ...(state?.['records'] as Params | undefined), ...more };
    this.location.replaceState(this.location.path(true), '', { ...state, records });
  }

  /**
   * The address of a page, and its records. What the route doesn't name stands behind it (";tab=2"), not in the query:
   * so it tells pages of one kind apart, and belongs to this page alone when another one opens beside it.
   */
  addressOf(
    name: string,
    params: CorePageParams = {},
    list?: ActivatedRouteSnapshot,
  ): { path: string; records: Params } {
    const registered = this.pages.get(name);
    if (registered === undefined) {
      throw new Error(`No page is registered as "${name}"`);
    }

    const route = list ? routeBeside(list, registered) : registered;
    const { plain, records } = splitParams(params);
    const segments = route.split('/').map((segment) => {
      const [, parameter] = /^:(\w+)$/.exec(segment) ?? [];
      if (!parameter) {
        return segment;
      }
      const value = plain[parameter] ?? '';
      if (value === '') {
        throw new Error(`The page "${name}" needs "${parameter}"`);
      }
      delete plain[parameter];
      return String(value);
    });

    // A page beside a list has the ids of the list too.
    const others = Object.entries(plain).filter(([key, value]) => list?.params[key] !== String(value));
    const commands = ['/', ...segments.filter(Boolean), ...(others.length ? [Object.fromEntries(others)] : [])];
    const path = this.router.serializeUrl(this.router.createUrlTree(commands));
    if (list) {
      return { path: this.router.serializeUrl(createUrlTreeFromSnapshot(list, ['.'])) + path, records };
    }
    return { path: route.startsWith('/') ? path : `${this.currentTab()}${path}`, records };
  }

  private async open(
    path: string,
    query: Params | undefined,
    records: Params,
    options: CoreNavigationOptions,
  ): Promise<boolean> {
    // The framework would keep the direction of a step that isn't one, and take it for the next.
    const address = this.router.parseUrl(path);
    address.queryParams = query ?? {};
    const isOpen = this.router.navigated && this.router.serializeUrl(address) === this.router.url;
    if (isOpen && !this.router.currentNavigation()) {
      return true;
    }

    const below = [...(options.replace ? [] : [this.router.url]), ...this.stacks.getAddressesBelow()];
    if (belongsToSignIn(path) && below.length > 1) {
      this.before = below.map((url) => url.split('?')[0]);
    }
    if (options.replace) {
      this.stacks.prepareReplacing();
    }
    const replaced = options.beside ? this.readBelow() : [];
    const extras = {
      queryParams: query,
      state: { records, below: options.root ? replaced : below },
      animated: options.animated,
      // The address of the main menu alone only leads on to a page: going back there would open that page once more.
      replaceUrl: options.replace || /^\/?([?#]|$)/.test(this.router.url),
    };
    return options.root
      ? this.navController.navigateRoot(path, extras)
      : this.navController.navigateForward(path, extras);
  }

  /** What the browser keeps with the open page, for when it is loaded again. */
  private readBelow(): string[] {
    return (this.location.getState() as { below?: string[] } | null)?.below ?? [];
  }

  private currentTab(): string {
    return `/${this.router.url.split(/[/?#;]/)[1] ?? ''}`;
  }
}

/** Also the bare address, which leads there or on to the first tab. */
function belongsToSignIn(address: string): boolean {
  return /^\/(login|\?|$)/.test(address);
}

function lastOf(route: ActivatedRouteSnapshot): ActivatedRouteSnapshot {
  return route.firstChild ? lastOf(route.firstChild) : route;
}

/** The route of a page from a list on: its own when it is one of the list's pages, else the whole. */
function routeBeside(list: ActivatedRouteSnapshot, route: string): string {
  const place = `/${list.pathFromRoot
    .map(({ routeConfig }) => routeConfig?.path)
    .filter(Boolean)
    .join('/')}`;
  const own = list.routeConfig?.children?.find(
    ({ path }) => path && route.endsWith(`/${path}`) && place.endsWith(`/${route.slice(0, -path.length - 1)}`),
  );
  return own?.path ?? route;
}

/** Plain values stand in the address, records beside it, as do all `records` of a page that was open before. */
function splitParams(params: CorePageParams): { plain: Record<string, PlainValue>; records: Params } {
  const plain: Record<string, PlainValue> = {};
  const records: Params = {};
  for (const [name, value] of Object.entries(params)) {
    if (name === 'records') {
      Object.assign(records, toRecord(value));
    } else if (isPlain(value)) {
      plain[name] = value;
    } else if (value !== undefined && value !== null) {
      records[name] = toRecord(value);
    }
  }
  return { plain, records };
}

function isPlain(value: unknown): value is PlainValue {
  return ['string', 'number', 'boolean'].includes(typeof value);
}

/** The browser keeps records with the page. It refuses functions, which those of activities carry. */
function toRecord(value: unknown): unknown {
  try {
    return structuredClone(value);
  } catch {
    return JSON.parse(JSON.stringify(value) ?? 'null');
  }
}
