import { Directive, input } from '@angular/core';
import type { CoreQuestionRecord } from '../services/records';

/** What every component inside a question is given, be it of its type or of its behaviour. */
@Directive()
export abstract class CoreQuestionPartComponent {
  readonly question = input.required<CoreQuestionRecord>();
  /** What the files of the question belong to. */
  readonly component = input<string>();
  readonly componentId = input<string | number>();
  readonly attemptId = input<number>();
  readonly usageId = input<number>();
  readonly offlineEnabled = input(false);
  readonly contextLevel = input<string>();
  readonly contextInstanceId = input<number>();
  readonly courseId = input<number>();
  readonly review = input(false);
}
