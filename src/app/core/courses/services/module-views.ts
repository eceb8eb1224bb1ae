import { Injectable } from '@angular/core';
import { CoreOutbox, CoreOutboxEntry } from '@/services/sync/outbox';
import { CoreOutboxSync } from '@/services/sync/outbox-sync';
import { makeSingleton } from '@/singletons/singleton';
import { CoreCourse } from './course';

/** A visit that the site hasn't heard of. */
export interface CoreCourseModuleView {
  method: string;
  args: Record<string, unknown>;
  cmId: number;
  /** The module may be done by it. */
  mayComplete: boolean;
}

const MODULE_VIEWS = 'CoreCourseModuleViews';

/** Visits without a network, by course: what is done "when viewed" is done later. */
export const moduleViewsOutbox = new CoreOutbox<CoreCourseModuleView>(MODULE_VIEWS);

@Injectable({ providedIn: 'root' })
export class CoreCourseViewsSyncProvider extends CoreOutboxSync<CoreCourseModuleView> {
  constructor() {
    super(moduleViewsOutbox, MODULE_VIEWS, 'core_course_module_views_auto_synced');
  }

  protected override getEventData(courseId: string): object {
    return { courseId: Number(courseId) };
  }

  protected override async send({ item, data }: CoreOutboxEntry<CoreCourseModuleView>, siteId: string): Promise<void> {
    await CoreCourse.instance.tellModuleView(data, Number(item), siteId);
  }
}

export class CoreCourseViews extends makeSingleton(CoreCourseViewsSyncProvider) {}
