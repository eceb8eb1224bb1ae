import { Injectable } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { CoreApp, CoreLang, CoreSites } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { Platform } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { CoreMainMenuCustomItem, parseCustomItems } from './custom-items';
import { CoreMainMenuHandlerToDisplay, CoreMainMenuHandlers } from './mainmenu-delegate';

export type { CoreMainMenuCustomItem } from './custom-items';

export type CoreMainMenuPlacement = 'bottom' | 'side';

/** Least width and height of a tablet, in pixels; the keyboard may leave less height. */
const TABLET_MIN_SIZE = 576;
const TABLET_MIN_HEIGHT_WITH_KEYBOARD = 200;
/** So many buttons fit at the bottom, the More button among them. */
const MAX_BOTTOM_BUTTONS = 5;

/** Which entries of the main menu are tabs, and where their bar is. */
@Injectable({ providedIn: 'root' })
export class CoreMainMenuProvider {
  /** How many entries are tabs when the window doesn't decide. */
  static readonly NUM_MAIN_HANDLERS = 4;
  /** Least room for a tab, in pixels. */
  static readonly ITEM_MIN_WIDTH = 72;

  protected tablet = Platform.instance.width() >= TABLET_MIN_SIZE && Platform.instance.height() >= TABLET_MIN_SIZE;

  /** How many entries are tabs: ask for the placement first when the window has changed. */
  getNumItems(): number {
    const width = Platform.instance.width();
    if (!width || this.isResponsiveMainMenuItemsDisabledInCurrentSite()) {
      return CoreMainMenuProvider.NUM_MAIN_HANDLERS;
    }
    const room = (pixels: number): number => Math.floor(pixels / CoreMainMenuProvider.ITEM_MIN_WIDTH);
    const buttons = this.tablet ? room(Platform.instance.height()) : Math.min(room(width), MAX_BOTTOM_BUTTONS);
    // One of them is the More button.
    return Math.max(buttons - 1, 1);
  }

  getTabPlacement(): CoreMainMenuPlacement {
    const width = Platform.instance.width();
    const height = Platform.instance.height();
    const keyboard = CoreApp.instance.isKeyboardVisible() || CoreApp.instance.isKeyboardOpening();
    const minHeight = keyboard ? TABLET_MIN_HEIGHT_WITH_KEYBOARD : TABLET_MIN_SIZE;

    this.tablet = width >= TABLET_MIN_SIZE && height >= minHeight;
    return this.tablet ? 'side' : 'bottom';
  }

  async getCurrentMainMenuHandlers(): Promise<CoreMainMenuHandlerToDisplay[]> {
    return this.getTabs(await firstValueFrom(CoreMainMenuHandlers.instance.getHandlers()));
  }

  /** The entries of the list that have a tab of their own. */
  getTabs(handlers: CoreMainMenuHandlerToDisplay[]): CoreMainMenuHandlerToDisplay[] {
    return handlers.filter((handler) => !handler.onlyInMore).slice(0, this.getNumItems());
  }

  async isCurrentMainMenuHandler(pageName: string): Promise<boolean> {
    return (await this.getCurrentMainMenuHandlers()).some((handler) => handler.page === pageName);
  }

  /** Those of the current site, unless another is given, in the user's language. */
  async getCustomMenuItems(siteId?: string): Promise<CoreMainMenuCustomItem[]> {
    const site = await CoreSites.instance.getSite(siteId);
    return parseCustomItems(
      site.getStoredConfig('tool_mobile_custommenuitems'),
      await CoreLang.instance.getCurrentLanguage(),
      CoreConstants.CONFIG.default_lang || 'en',
    );
  }

  isResponsiveMainMenuItemsDisabledInCurrentSite(): boolean {
    return !!CoreSites.instance.getCurrentSite()?.isFeatureDisabled('NoDelegate_ResponsiveMainMenuItems');
  }
}

export class CoreMainMenu extends makeSingleton(CoreMainMenuProvider) {}
