import { Injectable } from '@angular/core';
import type { Type } from '@angular/core';
import { CoreDelegate, CoreDelegateHandler } from '@/classes/delegate';
import type { CorePageParams } from '@/services/navigator';
import { makeSingleton } from '@/singletons/singleton';
import type { CoreCourseRecord } from './records';

/** Adds a tab to the page of a course: its participants, its grades ... */
export interface CoreCourseOptionsHandler extends CoreDelegateHandler {
  /** Higher comes first; 0 when absent. */
  priority?: number;
  /** Whether one course has the tab; every course when absent. A failure counts as no. */
  isEnabledForCourse?(course: CoreCourseRecord): boolean | Promise<boolean>;
  getDisplayData(course: CoreCourseRecord): CoreCourseOptionsHandlerData | Promise<CoreCourseOptionsHandlerData>;
}

/** A component that stands in the tab, or a page that opens over the course: for lists with a page beside them. */
export type CoreCourseOptionsHandlerData = {
  /** The key of a text, or a text. */
  title: string;
  class?: string;
} & (
  | {
      component: Type<unknown>;
      /** The inputs of the component. */
      componentData?: Record<string, unknown>;
    }
  | { page: string; pageParams?: CorePageParams }
);

/** A tab of a course's page. */
export interface CoreCourseOptionsHandlerToDisplay {
  name: string;
  priority: number;
  data: CoreCourseOptionsHandlerData;
}

/** The tabs that features add to courses. */
@Injectable({ providedIn: 'root' })
export class CoreCourseOptionsDelegate extends CoreDelegate<CoreCourseOptionsHandler> {
  protected override readonly featurePrefix = 'CoreCourseOptionsDelegate_';

  constructor() {
    super('CoreCourseOptionsDelegate', true);
  }

  /** Highest priority first. */
  async getCourseTabs(course: CoreCourseRecord): Promise<CoreCourseOptionsHandlerToDisplay[]> {
    await this.allHandlersKnown();
    const tabs = await Promise.all(
      Array.from(this.enabledHandlers.values(), async (handler) => {
        try {
          const isEnabled = (await handler.isEnabledForCourse?.(course)) ?? true;
          return isEnabled
            ? { name: handler.name, priority: handler.priority ?? 0, data: await handler.getDisplayData(course) }
            : undefined;
        } catch (error) {
          // A broken tab must not take the others along.
          this.logger.error(`The tab of '${handler.name}' is left out`, error);
          return undefined;
        }
      }),
    );
    return tabs.filter((tab) => tab !== undefined).sort((a, b) => b.priority - a.priority);
  }
}

export class CoreCourseOptions extends makeSingleton(CoreCourseOptionsDelegate) {}
