import { inject, signal } from '@angular/core';
import { CoreNavigator } from '@/singletons/companions';
import { CoreSplitViewComponent } from './split-view';

/** What a list asks of the split view around it. */
export type CorePanes = Pick<CoreSplitViewComponent, 'isOn' | 'isOpen' | 'openPage' | 'push'>;

/**
 * The split view around a list, for its component. Where there is none, as in a course that consists of one activity,
 * pages open over the list.
 */
export function panesAround(): CorePanes {
  return (
    inject(CoreSplitViewComponent, { optional: true }) ?? {
      isOn: signal(false),
      isOpen: () => false,
      openPage: signal(undefined),
      push: (page, params) => CoreNavigator.instance.push(page, params),
    }
  );
}
