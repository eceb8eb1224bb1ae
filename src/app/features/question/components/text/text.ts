import { Component, inject, input, output } from '@angular/core';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreQuestionHost } from '../question-host';

/** A text of the site inside a question: with the question's files, and filtered for the place where it stands. */
@Component({
  selector: 'core-question-text',
  imports: [CoreFormatTextDirective],
  template: `
    <core-format-text
      [text]="text()"
      [adaptImg]="adaptImg()"
      [filter]="filter()"
      [component]="place().component"
      [componentId]="place().componentId"
      [contextLevel]="place().contextLevel"
      [contextInstanceId]="place().contextInstanceId"
      [courseId]="place().courseId"
      (afterRender)="afterRender.emit()"
    />
  `,
})
export class CoreQuestionTextComponent {
  readonly text = input.required<string>();
  readonly adaptImg = input(true);
  /** `false` leaves formulas and the like as they are. */
  readonly filter = input<boolean>();
  readonly afterRender = output<void>();

  protected readonly place = inject(CoreQuestionHost).place;
}
