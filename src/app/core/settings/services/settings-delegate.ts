import { Injectable, signal } from '@angular/core';
import { CoreDelegate, CoreDelegateHandler } from '@/classes/delegate';
import type { CorePageParams } from '@/services/navigator';
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';

/** Adds an entry to the preferences of a site. */
export interface CoreSettingsHandler extends CoreDelegateHandler {
  /** Higher comes first; 0 when absent. */
  priority?: number;
  getDisplayData(): CoreSettingsHandlerData;
}

export interface CoreSettingsHandlerData {
  /** The key of a text. */
  title: string;
  /** The name of the page that the entry opens. */
  page: string;
  params?: CorePageParams;
  icon?: string;
  class?: string;
}

export type CoreSettingsHandlerToDisplay = CoreSettingsHandlerData & { name: string };

/** What features let the user set for one site. */
@Injectable({ providedIn: 'root' })
export class CoreSettingsDelegate extends CoreDelegate<CoreSettingsHandler> {
  protected override readonly featurePrefix = 'CoreSettingsDelegate_';

  /** The entries for the current site, highest priority first. */
  readonly siteHandlers = signal<readonly CoreSettingsHandlerToDisplay[]>([]);

  constructor() {
    super('CoreSettingsDelegate', true);
    CoreEvents.on(CoreEvents.LOGOUT, () => this.siteHandlers.set([]));
  }

  override updateData(): void {
    if (!CoreSites.instance.isLoggedIn()) {
      return;
    }
    const handlers = [...this.enabledHandlers].sort(([, a], [, b]) => (b.priority ?? 0) - (a.priority ?? 0));
    this.siteHandlers.set(handlers.map(([name, handler]) => ({ ...handler.getDisplayData(), name })));
  }
}
