import { Injectable, Signal, WritableSignal, signal } from '@angular/core';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites } from '@/singletons/companions';
import type { CoreDownloadStatus } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { makeSingleton } from '@/singletons/singleton';
import { CoreCourseModuleDownloadState, CoreCourseModulePrefetch } from './module-prefetch-delegate';
import type { CoreCourseModuleRecord } from './records';

type State = CoreCourseModuleDownloadState | undefined;

/**
 * The download states of the modules on the screen, for all rows together. They follow every download, wherever it was
 * started. Undefined: not known yet.
 */
@Injectable({ providedIn: 'root' })
export class CoreCourseModuleStatesProvider {
  /** By component and number, as the stored packages. */
  private readonly states = new Map<string, WritableSignal<State>>();

  constructor() {
    CoreEvents.on(CoreEvents.LOGIN, () => this.states.clear());
    CoreEvents.on<{ component: string; componentId: number | string; status: string; siteId: string }>(
      CoreEvents.PACKAGE_STATUS_CHANGED,
      ({ component, componentId, status, siteId }) => {
        if (siteId === CoreSites.instance.getCurrentSiteId()) {
          this.states
            .get(`${component} ${componentId}`)
            ?.update((state) => ({ canCheckUpdates: true, ...state, status: status as CoreDownloadStatus }));
        }
      },
    );
  }

  of(module: CoreCourseModuleRecord): Signal<State> {
    return this.stateOf(module);
  }

  /** Asks for those that nobody has asked for yet. */
  async loadMissing(module: CoreCourseModuleRecord, courseId: number): Promise<void> {
    const state = this.stateOf(module);
    if (!state()) {
      state.set(await ignoreErrors(CoreCourseModulePrefetch.instance.getModuleDownloadState(module, courseId)));
    }
  }

  /** What somebody has found out about a whole course. */
  take(modules: readonly CoreCourseModuleRecord[], states: ReadonlyMap<number, CoreCourseModuleDownloadState>): void {
    modules.forEach((module) => this.stateOf(module).set(states.get(module.id)));
  }

  private stateOf({ id, modname }: CoreCourseModuleRecord): WritableSignal<State> {
    const key = `${CoreCourseModulePrefetch.instance.getHandler(modname)?.component ?? modname} ${id}`;
    let state = this.states.get(key);
    if (!state) {
      state = signal<State>(undefined);
      this.states.set(key, state);
    }
    return state;
  }
}

export class CoreCourseModuleStates extends makeSingleton(CoreCourseModuleStatesProvider) {}
