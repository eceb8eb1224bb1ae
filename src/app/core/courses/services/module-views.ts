import { Injectable } from '@angular/core';
import { CoreOutbox, CoreOutboxEntry } from '@/services/sync/outbox';
import { CoreOutboxSync } from '@/services/sync/outbox-sync';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { makeSingleton } from '@/singletons/singleton';
import { CoreCourse, CoreCourseModuleViewedData, CoreCourseProvider } from './course';
import type { CoreCourseModuleRecord } from './records';

/** A visit that the site hasn't heard of. */
interface ModuleView {
  method: string;
  args: Record<string, unknown>;
  cmId: number;
  /** The module may be done by it. */
  mayComplete: boolean;
}

const MODULE_VIEWS = 'CoreCourseModuleViews';

/** Visits without a network, by course: what is done "when viewed" is done later. */
export const moduleViewsOutbox = new CoreOutbox<ModuleView>(MODULE_VIEWS);

/** Tells the site which modules the user opens. */
@Injectable({ providedIn: 'root' })
export class CoreCourseViewsSyncProvider extends CoreOutboxSync<ModuleView> {
  constructor() {
    super(moduleViewsOutbox, MODULE_VIEWS, 'core_course_module_views_auto_synced');
  }

  /**
   * The user opened a module: the site hears of it now, or once it can be reached. Never fails: nobody waits for it.
   *
   * @param method The site's function for the type: "mod_page_view_page".
   * @param args Its arguments.
   */
  async logModuleView(
    method: string,
    args: Record<string, unknown>,
    module: CoreCourseModuleRecord,
    courseId: number,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<void> {
    const cmId = module.id;
    const view = { method, args, cmId, mayComplete: mayComplete(module) };
    try {
      await this.tell(view, courseId, siteId);
    } catch {
      const key = `${cmId} ${JSON.stringify(args)}`;
      // The account may be gone by now: then nobody is waiting for it.
      await ignoreErrors(moduleViewsOutbox.put({ item: courseId, key, data: view, about: { written: [] } }, siteId));
    }
  }

  /** The site has noticed by itself that the user opened a module: what follows from it follows here too. */
  async viewNoticed(
    module: CoreCourseModuleRecord,
    courseId: number,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<void> {
    await this.follow({ courseId, cmId: module.id }, mayComplete(module), siteId);
  }

  protected override getEventData(courseId: string): object {
    return { courseId: Number(courseId) };
  }

  protected override async send({ item, data }: CoreOutboxEntry<ModuleView>, siteId: string): Promise<void> {
    await this.tell(data, Number(item), siteId);
  }

  /** Fails only when the site can't be reached: a visit that it refuses to hear of is no use later either. */
  private async tell({ method, args, cmId, mayComplete }: ModuleView, courseId: number, siteId: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    try {
      await site.write(method, args, { changesNothing: true });
    } catch (error) {
      if (!isWebServiceError(error)) {
        throw error;
      }
      return;
    }
    await this.follow({ courseId, cmId }, mayComplete, siteId);
  }

  private async follow(data: CoreCourseModuleViewedData, mayComplete: boolean, siteId: string): Promise<void> {
    CoreEvents.trigger(CoreEvents.COMPLETION_MODULE_VIEWED, { ...data }, siteId);
    if (mayComplete) {
      await CoreCourse.instance.moduleMayBeDone(data.courseId, data.cmId, siteId);
    }
  }
}

/** Whether opening a module may be all that is missing. */
function mayComplete({ completiondata }: CoreCourseModuleRecord): boolean {
  return (
    completiondata?.tracking === CoreCourseProvider.COMPLETION_TRACKING_AUTOMATIC &&
    completiondata.state === CoreCourseProvider.COMPLETION_INCOMPLETE
  );
}

export class CoreCourseViews extends makeSingleton(CoreCourseViewsSyncProvider) {}
