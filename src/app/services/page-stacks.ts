import { Location } from '@angular/common';
import { Injectable, inject } from '@angular/core';
import {
  ActivatedRouteSnapshot,
  ChildrenOutletContexts,
  OutletContext,
  PRIMARY_OUTLET,
  Router,
  RouterState,
  RouterStateSnapshot,
  createUrlTreeFromSnapshot,
} from '@angular/router';
import { NavController } from '@ionic/angular/nav-controller';

/** A page that is open, seen or not. */
interface OpenPage {
  /** Grows with each page. */
  id: number;
  url: string;
  /** The tab that it is in. */
  stackId?: string;
  element: HTMLElement;
  /** What it held when it was covered. */
  savedData?: Map<string, OutletContext>;
}

/** The pages of one outlet: those of all its tabs, each tab's in the order in which they were opened. */
interface PagesOfOutlet {
  views: OpenPage[];
  activeView?: OpenPage;
  /** Only for an outlet with tabs: the part of the address before the tab. */
  tabsPrefix?: string[];
}

type Direction = 'forward' | 'back' | 'root';

/**
 * Which pages lie below the one that the user sees, and which ones a navigation closes. The screens framework keeps
 * this to itself: only this file looks inside.
 */
@Injectable({ providedIn: 'root' })
export class CorePageStacks {
  private readonly router = inject(Router);
  private readonly contexts = inject(ChildrenOutletContexts);
  private readonly navController = inject(NavController);
  private readonly location = inject(Location);
  /** Where in the browser's history the app was loaded: all open pages came later. */
  private readonly firstStep = this.historyStep();

  /** The place in the browser's history, counted by the router. */
  historyStep(): number {
    return (this.location.getState() as { ɵrouterPageId?: number } | null)?.ɵrouterPageId ?? 0;
  }

  /** The addresses of the pages below the one that the user sees, the nearest first. */
  getAddressesBelow(): string[] {
    const below: string[] = [];
    let context = this.contexts.getContext(PRIMARY_OUTLET);
    while (context) {
      const { views, activeView } = pagesIn(context);
      const own = views.filter(
        ({ stackId, id }) => activeView && stackId === activeView.stackId && id <= activeView.id,
      );
      // What the active one held when it was covered may have closed since.
      below.unshift(...own.map((page) => (page === activeView ? page.url : fullAddress(page))).reverse());
      context = context.children.getContext(PRIMARY_OUTLET);
    }
    // A list and the empty place beside it have one address.
    return below.slice(1).filter((url, index) => url !== below[index]);
  }

  /** The pages that close when the navigation to this state succeeds. Those that are only covered stay open. */
  getClosing(state: RouterStateSnapshot): HTMLElement[] {
    const closing: OpenPage[] = [];
    let direction = this.getDirection();
    let context = this.contexts.getContext(PRIMARY_OUTLET);
    for (const url of this.pagesOf(state)) {
      const pages = context && pagesIn(context);
      if (!pages) {
        break;
      }
      const entering = pages.views.find((page) => page.url === url);
      if (entering && entering === pages.activeView) {
        context = context?.children.getContext(PRIMARY_OUTLET) ?? null;
        continue;
      }
      closing.push(...closedBy(url, entering, pages, direction));
      if (!entering) {
        break;
      }
      context = entering.savedData?.get(PRIMARY_OUTLET) ?? null;
      // The direction counts for the outermost change alone.
      direction = this.navController['guessDirection'];
    }
    return closing.map(({ element }) => element);
  }

  /**
   * Going back through the history of the browser may lead to a page that was closed, or to another tab. Left alone,
   * the framework then closes pages that have nothing to do with it. Before the place where the app was loaded again, all
   * of them do: left open, the page that was left would go on for ever.
   */
  prepareHistoryStep(state: RouterStateSnapshot): void {
    const navigation = this.router.currentNavigation();
    if (navigation?.trigger !== 'popstate') {
      return;
    }
    navigation.extras.replaceUrl = false;

    const root = this.contexts.getContext(PRIMARY_OUTLET);
    let context = root;
    let outer: string | undefined;
    for (const url of this.pagesOf(state)) {
      const pages = context && pagesIn(context);
      const entering = pages?.views.find((page) => page.url === url);
      if (!entering) {
        // It opens again over the others. The main menu is no such page: it must not wait below the sign-in.
        if (context !== root) {
          // With the animation of another direction, the framework would hide a page for good that it keeps. The empty
          // place beside a list has the list's address, and covers nothing.
          const closes = url === outer || this.historyStep() < this.firstStep;
          this.navController.setDirection(closes ? 'back' : 'forward');
        }
        return;
      }
      if (entering !== pages?.activeView) {
        return;
      }
      outer = url;
      context = context?.children.getContext(PRIMARY_OUTLET) ?? null;
    }
  }

  /**
   * Call it before a page takes the place of the current one. The framework takes away the last page of the outlet, and
   * after a change of the tab that is one of another tab.
   */
  prepareReplacing(): void {
    for (let context = this.contexts.getContext(PRIMARY_OUTLET); context;) {
      const { views, activeView } = pagesIn(context);
      if (activeView) {
        views.push(...views.splice(views.indexOf(activeView), 1));
      }
      context = context.children.getContext(PRIMARY_OUTLET);
    }
  }

  private getDirection(): Direction {
    const direction = this.navController['direction'] as Direction | 'auto';
    return direction === 'auto' ? this.navController['guessDirection'] : direction;
  }

  /** The addresses of the pages that are shown in a state, each inside the one before. */
  private pagesOf(state: RouterStateSnapshot): string[] {
    const urls: string[] = [];
    for (let route: ActivatedRouteSnapshot | null = state.root; route; route = route.firstChild) {
      if (route.routeConfig?.component || route.routeConfig?.loadComponent) {
        urls.push(this.router.serializeUrl(createUrlTreeFromSnapshot(route, ['.'])));
      }
    }
    return urls;
  }
}

/** A list that was covered together with the page beside it comes back with it. */
function fullAddress({ url, savedData }: OpenPage): string {
  const route = savedData?.get(PRIMARY_OUTLET)?.route as { _routerState?: RouterState } | null | undefined;
  return route?._routerState?.snapshot.url ?? url;
}

function pagesIn(context: OutletContext): PagesOfOutlet {
  const outlet = context.outlet as { stackCtrl?: PagesOfOutlet } | null;
  return outlet?.stackCtrl ?? { views: [] };
}

function closedBy(
  url: string,
  entering: OpenPage | undefined,
  { views, activeView, tabsPrefix }: PagesOfOutlet,
  direction: Direction,
): OpenPage[] {
  const tab = tabsPrefix && url.split('/').filter(Boolean)[tabsPrefix.length];
  const others = views.filter((page) => page.stackId === tab && page !== entering);
  const isOtherTab = activeView?.stackId !== tab;
  if (direction === 'root' && !isOtherTab) {
    return others;
  }
  if (entering) {
    return others.filter(({ id }) => id > entering.id);
  }
  return direction === 'back' || isOtherTab ? others : [];
}
