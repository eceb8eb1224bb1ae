import { Injectable } from '@angular/core';
import { Observable } from 'rxjs';
import { CoreDelegate, CoreDelegateHandler } from '@/classes/delegate';
import type { CoreUserProfile } from './user-records';
import { followChanges } from '@/singletons/follow-changes';

/** Where an entry stands on a profile. */
export type CoreUserProfileHandlerGroup = 'communication' | 'newpage' | 'action';

/** Adds an entry to the profiles of people. */
export interface CoreUserProfileHandler extends CoreDelegateHandler {
  /** One of `CoreUserDelegate.TYPE_...`. */
  group: CoreUserProfileHandlerGroup;
  /** Higher comes first in its group; 0 when absent. */
  priority?: number;
  /** Whether the profile of this person has the entry, as seen from the course, or from the site without one. */
  appliesTo(user: CoreUserProfile, courseId?: number): boolean | Promise<boolean>;
  getDisplayData(user: CoreUserProfile, courseId?: number): CoreUserProfileHandlerData;
}

/** What an entry shows. `hidden` and `spinner` may be changed later, in the record itself: the profile follows. */
export interface CoreUserProfileHandlerData {
  /** The key of a text. */
  title: string;
  icon?: string;
  class?: string;
  /** For pages and actions. */
  hidden?: boolean;
  /** For actions: it is busy, and can't be chosen. */
  spinner?: boolean;
  /** Pages open with `CoreNavigator`: over the profile, and over the list beside it. */
  action(event: Event, user: CoreUserProfile, courseId?: number): unknown;
}

export type CoreUserProfileHandlerToDisplay = CoreUserProfileHandlerData & {
  name: string;
  group: CoreUserProfileHandlerGroup;
};

export interface CoreUserProfileHandlersUpdate {
  handlers: readonly CoreUserProfileHandlerToDisplay[];
  /** Whether everybody has answered. */
  loaded: boolean;
}

/** What features offer on the profile of a person: a message, their badges, a way to block them ... */
@Injectable({ providedIn: 'root' })
export class CoreUserDelegate extends CoreDelegate<CoreUserProfileHandler> {
  /** A button of a row at the top. */
  static readonly TYPE_COMMUNICATION = 'communication';
  /** A row that opens a page. */
  static readonly TYPE_NEW_PAGE = 'newpage';
  /** A button at the end, for what is done at once. */
  static readonly TYPE_ACTION = 'action';

  protected override readonly featurePrefix = 'CoreUserDelegate_';

  constructor() {
    super('CoreUserDelegate', true);
  }

  /** The entries for a person: those known so far, again whenever one more is known. Each handler is asked once. */
  observeProfileHandlers(user: CoreUserProfile, courseId?: number): Observable<CoreUserProfileHandlersUpdate> {
    return new Observable((subscriber) => {
      void this.allHandlersKnown().then(async () => {
        const handlers = [...this.enabledHandlers.values()].sort((a, b) => (b.priority ?? 0) - (a.priority ?? 0));
        const entries = new Map<CoreUserProfileHandler, CoreUserProfileHandlerToDisplay>();
        const publish = (loaded: boolean): void => {
          const known = handlers.map((handler) => entries.get(handler)).filter((entry) => entry !== undefined);
          subscriber.next({ handlers: known, loaded });
        };

        await Promise.all(
          handlers.map(async (handler) => {
            const entry = await this.getEntry(handler, user, courseId);
            if (entry) {
              entries.set(handler, entry);
              publish(false);
            }
          }),
        );
        publish(true);
      });
    });
  }

  private async getEntry(
    handler: CoreUserProfileHandler,
    user: CoreUserProfile,
    courseId?: number,
  ): Promise<CoreUserProfileHandlerToDisplay | undefined> {
    try {
      if (await handler.appliesTo(user, courseId)) {
        const data = followChanges(handler.getDisplayData(user, courseId), ['hidden', 'spinner']);
        return Object.assign(data, { name: handler.name, group: handler.group });
      }
    } catch (error) {
      // A broken entry must not take the others along.
      this.logger.error(`'${handler.name}' is left out of a profile`, error);
    }
    return undefined;
  }
}
