import { Component, computed, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreCourseModuleDescriptionComponent } from '@/components/module-description/module-description';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreCourseActivityFrameComponent } from './activity-frame';
import type { CoreCourseResourceFrameComponent } from './resource-frame';

/**
 * What stands above the content of an activity: its description, that something waits to be sent, and a warning. The
 * common frame draws it, unless the type has its own place for it.
 */
@Component({
  selector: 'core-course-module-intro',
  imports: [CoreCourseModuleDescriptionComponent, CoreFormatTextDirective, CoreNoticeComponent, TranslatePipe],
  templateUrl: './module-intro.html',
  styles: ':host { display: block }',
})
export class CoreCourseModuleIntroComponent {
  /** The screen of the activity: `this` in its template. */
  readonly frame = input.required<CoreCourseResourceFrameComponent>();
  /** Stands below the description. */
  readonly note = input<string>();
  /** Only one half of it. */
  readonly parts = input<'description' | 'warnings'>();

  protected readonly activity = computed(() => activityFrame(this.frame()));
}

/** The screen, if people write in its activity. */
export function activityFrame(frame: CoreCourseResourceFrameComponent): CoreCourseActivityFrameComponent | undefined {
  return frame instanceof CoreCourseActivityFrameComponent ? frame : undefined;
}
