/*
 * Passes a lesson's text to the shared formatter together with the module and course it belongs
 * to, so that users of this component need not repeat that context.
 */
import { Component, input } from '@angular/core';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { AddonModLessonProvider } from '../services/lesson';
import type { AddonModLessonLesson } from '../services/lesson-records';

/** A text that a teacher wrote for a lesson. */
@Component({
  selector: 'addon-mod-lesson-text',
  imports: [CoreFormatTextDirective],
  template: `
    <core-format-text
      [text]="text()"
      [maxHeight]="maxHeight()"
      [component]="component"
      [componentId]="lesson().coursemodule"
      contextLevel="module"
      [contextInstanceId]="lesson().coursemodule"
      [courseId]="courseId()"
    />
  `,
})
export class AddonModLessonTextComponent {
  /** HTML */
  readonly text = input<string>();
  /** In pixels: more than that is shortened. */
  readonly maxHeight = input<number>();
  /**
   * Just coursemodule is needed, so a full lesson record isn't required. It serves both as
   * component id and as context instance.
   */
  readonly lesson = input.required<Pick<AddonModLessonLesson, 'coursemodule'>>();
  readonly courseId = input.required<number>();

  protected readonly component = AddonModLessonProvider.COMPONENT;
}
