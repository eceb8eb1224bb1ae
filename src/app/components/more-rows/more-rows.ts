import { Component, input, model } from '@angular/core';
import { CoreNearViewportDirective } from '@/directives/near-viewport';

/** Stands below a long list whose first `drawn` rows are shown, and draws more while the reader is near their end. */
@Component({
  selector: 'core-more-rows',
  imports: [CoreNearViewportDirective],
  template: `
    @if (drawn() < (total() ?? 0)) {
      <div (coreNearViewport)="drawn.set(drawn() + 3)"></div>
    }
  `,
})
export class CoreMoreRowsComponent {
  readonly drawn = model.required<number>();
  readonly total = input.required<number | undefined>();
}
