import { Injectable, computed, inject, signal } from '@angular/core';
import type { AddonModAssignPlugin } from './assign-records';
import { AddonModAssignFeedbackData, AddonModAssignFeedbackDelegate } from './feedback-delegate';

/** The feedback that a teacher has edited, until it is saved with the grade. Each grading view has its own. */
@Injectable()
export class AddonModAssignFeedbackDraft {
  private readonly delegate = inject(AddonModAssignFeedbackDelegate);

  readonly data = signal<AddonModAssignFeedbackData>({});
  /** The teacher goes on with what was entered when the app was closed, or the session ended. */
  readonly isRestored = signal(false);
  /** The feedback as it was saved last, with all its languages. */
  readonly plugins = signal<readonly AddonModAssignPlugin[]>([]);
  readonly edited = computed(() => this.delegate.applyData(this.plugins(), this.data()));

  change(data: AddonModAssignFeedbackData): void {
    this.data.update((before) => ({ ...before, ...data }));
  }
}
