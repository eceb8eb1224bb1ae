/*
 * Draws the completion state of a module as a picture with a text, and changes that state on a tap
 * if tracking is manual. Picture and text both derive from one key, so they can't disagree. A tap
 * goes through the completion service, and the result leaves as an event; the input is not written
 * here, so the owner has to pass the new record back in.
 */
import { Component, computed, input, output, signal } from '@angular/core';
import { CoreDomUtils, CoreTextUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { CoreCourseCompletionChangedData, changeCompletion } from '../../services/completion';
import { CoreCourseProvider } from '../../services/course';
import type { CoreCourseModuleCompletionRecord } from '../../services/records';

/**
 * States that are not listed, incomplete among them, fall back to "completion-auto-n".
 */
const AUTOMATIC: Readonly<Record<number, string>> = {
  [CoreCourseProvider.COMPLETION_COMPLETE]: 'completion-auto-y',
  [CoreCourseProvider.COMPLETION_COMPLETE_PASS]: 'completion-auto-pass',
  [CoreCourseProvider.COMPLETION_COMPLETE_FAIL]: 'completion-auto-fail',
};

/** Shows whether a module is done, and lets the user mark it by hand where the teacher wants that. */
@Component({
  selector: 'core-course-module-completion',
  templateUrl: './module-completion.html',
  styleUrl: './module-completion.css',
})
export class CoreCourseModuleCompletionComponent {
  readonly completion = input<CoreCourseModuleCompletionRecord>();
  /** HTML. */
  readonly moduleName = input('');
  readonly moduleId = input.required<number>();
  readonly courseId = input.required<number>();
  readonly completionChanged = output<CoreCourseCompletionChangedData>();

  protected readonly isManual = computed(
    () => this.completion()?.tracking === CoreCourseProvider.COMPLETION_TRACKING_MANUAL,
  );
  /** The name of its picture, and the end of the key of its text. */
  private readonly look = computed(() => {
    const state = this.completion()?.state ?? CoreCourseProvider.COMPLETION_INCOMPLETE;
    // By hand there are just two looks: 0 gives "completion-manual-n", any other state
    // "completion-manual-y".
    return this.isManual()
      ? state
        ? 'completion-manual-y'
        : 'completion-manual-n'
      : (AUTOMATIC[state] ?? 'completion-auto-n');
  });
  protected readonly completionImage = computed(() => `assets/img/completion/${this.look()}.svg`);
  protected readonly completionDescription = computed<string>(() =>
    Translate.instance.instant(`core.course.${this.look()}`, {
      $a: CoreTextUtils.instance.cleanTags(this.moduleName(), true),
    }),
  );
  protected readonly busy = signal(false);

  async completionClicked(event: Event): Promise<void> {
    event.preventDefault();
    event.stopPropagation();
    const completion = this.completion();
    // A second tap while the first is still under way is dropped, so one change can't overtake
    // another.
    if (!completion || this.busy()) {
      return;
    }
    if (!this.isManual()) {
      // A small picture alone doesn't say what it means.
      void CoreDomUtils.instance.showToast(this.completionDescription());
      return;
    }
    this.busy.set(true);
    const cmId = this.moduleId();
    try {
      // The event goes out only once the change has succeeded; after an error the owner hears
      // nothing and the old state stays. The id was read before the wait, so it still names the
      // tapped module if the input changes meanwhile.
      this.completionChanged.emit({ cmId, completion: await changeCompletion(cmId, this.courseId(), completion) });
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.course.errorcompletion', true);
    } finally {
      // Runs after an error too, or the module could not be tapped again.
      this.busy.set(false);
    }
  }
}
