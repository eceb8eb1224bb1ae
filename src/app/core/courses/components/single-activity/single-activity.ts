/*
 * Takes the first module found in the sections of a course, looks up the component that shows its
 * type, and draws that component with the module and the course's id as its data. An effect starts
 * the search again when that module changes, and an answer counts only while its module is still
 * the current one. Refreshes are passed on to the screen that was drawn.
 */
import { Component, Type, computed, effect, input, signal, untracked, viewChild } from '@angular/core';
import { CoreDynamicComponent } from '@/components/dynamic-component/dynamic-component';
import type { CoreRefreshControl } from '@/services/sites/screen-data';
import type { CoreCourseModuleScreen } from '../../frame/resource-frame';
import { tellVisits } from '../../frame/visits';
import { CoreCourseModules } from '../../services/module-delegate';
import type { CoreCourseModuleRecord, CoreCourseRecord, CoreCourseSectionRecord } from '../../services/records';
import { CoreCourseModuleComponent } from '../module/module';

/** The contents of a course that consists of one activity: the screen of that activity. */
@Component({
  selector: 'core-course-format-single-activity',
  imports: [CoreDynamicComponent],
  template: '<core-dynamic-component [component]="componentClass()" [data]="data()" />',
})
export class CoreCourseFormatSingleActivityComponent {
  readonly course = input<CoreCourseRecord>();
  readonly sections = input<readonly CoreCourseSectionRecord[]>([]);

  /**
   * Undefined while no section holds a module. A fresh record with the same id and visibility
   * leaves the old object in place, so reading the sections again doesn't start another search.
   */
  private readonly module = computed(
    () => this.sections().flatMap(({ modules }) => modules)[0],
    // Its screen reads what is new by itself.
    { equal: (a, b) => a?.id === b?.id && a?.uservisible === b?.uservisible },
  );
  protected readonly componentClass = signal<Type<unknown> | undefined>(undefined);
  protected readonly data = computed(() => ({ module: this.module(), courseId: this.course()?.id }));
  readonly dynamicComponent = viewChild(CoreDynamicComponent);
  private readonly screen = computed(() => this.dynamicComponent()?.instance as CoreCourseModuleScreen | undefined);

  constructor() {
    tellVisits(this.screen, true);
    effect(() => {
      const module = this.module();
      untracked(() => void this.findScreen(module));
    });
  }

  async doRefresh(refresher?: CoreRefreshControl): Promise<void> {
    // The screen gets a control that does nothing, so the real one is completed here, also when
    // there is no screen yet.
    await this.screen()?.doRefresh?.({ complete: () => undefined });
    refresher?.complete();
  }

  private async findScreen(module: CoreCourseModuleRecord | undefined): Promise<void> {
    // Only an explicit false counts as hidden; a record without uservisible is looked up like a
    // visible one.
    const screen = module && module.uservisible !== false ? await screenOf(module) : undefined;
    // The search can wait for an import. If the module changed meanwhile, a late answer would put
    // the wrong screen over the right one.
    if (module === this.module()) {
      // Its row says why it isn't open.
      this.componentClass.set(module && (screen ?? CoreCourseModuleComponent));
    }
  }
}

/**
 * A handler without a main component gives undefined, and the caller then falls back to the
 * module's row. A type without a handler gets the unsupported screen, which is loaded only then.
 */
async function screenOf({ modname }: CoreCourseModuleRecord): Promise<Type<unknown> | undefined> {
  const handler = CoreCourseModules.instance.getHandler(modname, true);
  return handler
    ? handler.getMainComponent?.()
    : (await import('../unsupported-module/unsupported-module')).CoreCourseUnsupportedModuleComponent;
}
