import { Injectable } from '@angular/core';
import { BehaviorSubject, Observable } from 'rxjs';
import { CoreDelegate, CoreDelegateHandler } from '@/classes/delegate';
import type { CorePageParams } from '@/services/navigator';
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { followChanges } from '@/singletons/follow-changes';
import { makeSingleton } from '@/singletons/singleton';

/** Adds an entry to the main menu: a tab while there is room, else a row of the More page. */
export interface CoreMainMenuHandler extends CoreDelegateHandler {
  /** Higher comes first; 0 when absent. */
  priority?: number;
  getDisplayData(): CoreMainMenuHandlerData;
}

/** What an entry shows. Its badge may be changed later, in the record itself: the screens follow. */
export interface CoreMainMenuHandlerData {
  icon: string;
  /** The key of a text. */
  title: string;
  /** The route, inside the main menu, of the page that it opens. */
  page: string;
  pageParams?: CorePageParams;
  class: string;
  badge?: string | number;
  /** The More page keeps a place for the badge. */
  showBadge?: boolean;
  /** The badge isn't known yet. */
  loading?: boolean;
  onlyInMore?: boolean;
}

export type CoreMainMenuHandlerToDisplay = CoreMainMenuHandlerData & { name: string; priority?: number };

/** The entries of the main menu. */
@Injectable({ providedIn: 'root' })
export class CoreMainMenuDelegate extends CoreDelegate<CoreMainMenuHandler> {
  protected override readonly featurePrefix = 'CoreMainMenuDelegate_';

  protected loaded = false;
  /** The site of the update that began last. */
  protected updatedSiteId = '';
  protected readonly siteHandlers = new BehaviorSubject<CoreMainMenuHandlerToDisplay[]>([]);

  constructor() {
    super('CoreMainMenuDelegate', true);
    CoreEvents.on(CoreEvents.LOGOUT, () => this.clearSiteHandlers());
  }

  areHandlersLoaded(): boolean {
    return this.loaded;
  }

  /** The enabled entries, highest priority first: now, and after every change. Each list holds the same records. */
  getHandlers(): Observable<CoreMainMenuHandlerToDisplay[]> {
    return this.siteHandlers.asObservable();
  }

  clearSiteHandlers(): void {
    this.loaded = false;
    this.siteHandlers.next([]);
  }

  override updateHandlers(): Promise<void> {
    this.updatedSiteId = CoreSites.instance.getCurrentSiteId();
    return super.updateHandlers();
  }

  override updateData(): void {
    if (!CoreSites.instance.isLoggedIn() || this.updatedSiteId !== CoreSites.instance.getCurrentSiteId()) {
      // The user left that site while the handlers were being asked.
      return;
    }
    const entries = Array.from(this.enabledHandlers, ([name, handler]) =>
      Object.assign(followChanges(handler.getDisplayData(), ['badge', 'showBadge', 'loading']), {
        name,
        priority: handler.priority,
      }),
    );
    entries.sort((a, b) => (b.priority ?? 0) - (a.priority ?? 0));
    this.loaded = true;
    this.siteHandlers.next(entries);
  }
}

export class CoreMainMenuHandlers extends makeSingleton(CoreMainMenuDelegate) {}
