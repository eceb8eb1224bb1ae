import { Injectable } from '@angular/core';
import { CoreDelegate, CoreDelegateHandler } from '@/classes/delegate';
import { CoreFilepool, CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type { CoreCourseModuleRecord } from './records';

/** How one type of module is kept on the device. */
export interface CoreCourseModulePrefetchHandler extends CoreDelegateHandler {
  /** The type of module that it serves. */
  modName: string;
  /** Under which its files and answers are stored, with the module's id. */
  component: string;
  /** Bytes of what it stores beside files and answers. */
  getStoredSize?(module: CoreCourseModuleRecord, courseId: number): Promise<number>;
  /** Removes what it stores beside files and answers. */
  deleteData?(module: CoreCourseModuleRecord, courseId: number): Promise<void>;
}

/** What modules have on the device. */
@Injectable({ providedIn: 'root' })
export class CoreCourseModulePrefetchDelegate extends CoreDelegate<CoreCourseModulePrefetchHandler> {
  protected override readonly featurePrefix = 'CoreCourseModulePrefetchDelegate_';
  protected override readonly handlerNameProperty = 'modName';

  constructor() {
    super('CoreCourseModulePrefetchDelegate', true);
    if (CoreSites.instance.isLoggedIn()) {
      // Made after the user signed in: no event would tell.
      void this.updateHandlers();
    }
  }

  /** In bytes. A module without a handler stores nothing. */
  async getModuleStoredSize(module: CoreCourseModuleRecord, courseId: number): Promise<number> {
    // Also of a type that the site has disabled meanwhile: its data still takes space.
    const handler = this.getHandler(module.modname);
    if (!handler) {
      return 0;
    }
    const site = await CoreSites.instance.getSite();
    const sizes = await Promise.all([
      CoreFilepool.instance.getFilesSizeByComponent(site.getId(), handler.component, module.id),
      site.getComponentCacheSize(handler.component, module.id),
      handler.getStoredSize?.(module, courseId),
    ]);
    return sizes.reduce<number>((sum, size) => sum + (size || 0), 0);
  }

  /** Removes a module's files and stored answers; what the user wrote stays. */
  async deleteModuleData(module: CoreCourseModuleRecord, courseId: number): Promise<void> {
    const handler = this.getHandler(module.modname);
    if (!handler) {
      return;
    }
    const site = await CoreSites.instance.getSite();
    await Promise.all([
      CoreFilepool.instance.removeFilesByComponent(site.getId(), handler.component, module.id),
      site.deleteComponentFromCache(handler.component, module.id),
      handler.deleteData?.(module, courseId),
    ]);
    await CoreFilepool.instance.storePackageStatus(site.getId(), 'notdownloaded', handler.component, module.id);
  }
}

export class CoreCourseModulePrefetch extends makeSingleton(CoreCourseModulePrefetchDelegate) {}
