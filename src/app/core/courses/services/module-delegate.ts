import { Injectable } from '@angular/core';
import type { Type } from '@angular/core';
import { CoreDelegate, CoreDelegateHandler } from '@/classes/delegate';
import { CoreNavigator, CoreSites, CoreTextUtils } from '@/singletons/companions';
import { followChanges } from '@/singletons/follow-changes';
import { makeSingleton } from '@/singletons/singleton';
import type { CoreCourseModuleHandlerData, CoreCourseModuleRecord } from './records';

/** Serves one type of module: a quiz, a forum ... */
export interface CoreCourseModuleHandler extends CoreDelegateHandler {
  /** The type. */
  modName: string;
  /** The name of the page that a tap on a row opens. A module without one, such as a label, is only its row. */
  page?: string;
  /** The component with the module's own screen, for courses that consist of this one module. */
  getMainComponent?(): Promise<Type<unknown>>;
  /** What a row shows or does in another way than most: see `CoreCourseModuleDelegate.getModuleRowData`. */
  getData?(module: CoreCourseModuleRecord, courseId: number): Partial<CoreCourseModuleHandlerData>;
}

/** Says why a module can't be shown. */
export const UNSUPPORTED_MODULE_PAGE = 'CoreCourseUnsupportedModulePage';

const CHANGING = ['title', 'icon', 'buttons', 'spinner', 'loading', 'extraBadge', 'extraBadgeColor'] as const;

/** The types of modules that the client knows, each with the look of its rows. */
@Injectable({ providedIn: 'root' })
export class CoreCourseModuleDelegate extends CoreDelegate<CoreCourseModuleHandler> {
  protected override readonly featurePrefix = 'CoreCourseModuleDelegate_';
  protected override readonly handlerNameProperty = 'modName';

  constructor() {
    super('CoreCourseModuleDelegate', true);
  }

  /**
   * The look of a module's row: its name and icon, and a tap opens the page of its type. A type that the client doesn't
   * know, or that the site has switched off, opens a page that says so.
   */
  getModuleRowData(module: CoreCourseModuleRecord, courseId: number): CoreCourseModuleHandlerData {
    const { handlerData: _, ...record } = module;
    const handler = this.getHandler(module.modname, true);
    const page = handler ? handler.page : UNSUPPORTED_MODULE_PAGE;
    const usual: CoreCourseModuleHandlerData = {
      title: module.name,
      icon: module.modicon,
      class: `addon-mod_${module.modname}-handler`,
      a11yTitle: CoreTextUtils.instance.cleanTags(module.name, true),
      action: page
        ? (params) => CoreNavigator.instance.push(page, { cmId: module.id, courseId, module: record, ...params })
        : undefined,
    };
    return followChanges({ ...usual, ...handler?.getData?.(module, courseId) }, CHANGING);
  }

  /** Whether the site has switched a type off for the client. Sites also list types that this client doesn't know. */
  isModuleTypeDisabled(modName: string, site = CoreSites.instance.getCurrentSite()): boolean {
    const name = this.getHandler(modName)?.name ?? `AddonMod${CoreTextUtils.instance.ucFirst(modName)}`;
    return !!site?.isFeatureDisabled(this.featurePrefix + name);
  }

  isModuleTypeSupported(modName: string): boolean {
    return this.hasHandler(modName);
  }
}

export class CoreCourseModules extends makeSingleton(CoreCourseModuleDelegate) {}
