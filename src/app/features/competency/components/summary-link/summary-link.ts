/*
 * Renders projected text as a button that looks like a link and opens the summary page of a
 * competency. That page shows the path of the competency with more of these buttons, so a user can
 * climb from one competency to the next.
 */
import { Component, input } from '@angular/core';
import { CoreNavigator } from '@/singletons/companions';

/** The name of another competency. A tap tells what it is, over everything that is open. */
@Component({
  selector: 'addon-competency-summary-link',
  template: `<button type="button" (click)="openCompetencySummary()"><ng-content /></button>`,
  styles: `
    button {
      /* Room for a finger, which doesn't push the lines apart. */
      margin: calc(-1 * var(--core-space-3)) 0;
      padding: var(--core-space-3) 0;
      background: none;
      color: var(--core-link-color);
      cursor: pointer;
      font: inherit;
      text-align: start;
      text-decoration: underline;
    }
  `,
})
export class AddonCompetencySummaryLinkComponent {
  readonly competencyId = input.required<number>();
  /** Where the competency is looked at. */
  readonly contextLevel = input.required<string>();
  readonly contextInstanceId = input.required<number>();

  /**
   * The context travels along unchanged, so the summary formats its texts in the place the user
   * came from.
   */
  protected openCompetencySummary(): void {
    void CoreNavigator.instance.push('AddonCompetencyCompetencySummaryPage', {
      competencyId: this.competencyId(),
      contextLevel: this.contextLevel(),
      contextInstanceId: this.contextInstanceId(),
    });
  }
}
