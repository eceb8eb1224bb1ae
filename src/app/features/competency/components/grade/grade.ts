import { Component, computed, input } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';

/** A rating, in the colour that says whether it was enough. */
@Component({
  selector: 'addon-competency-grade',
  imports: [IonBadge],
  // The framework hides badges that are empty.
  template: `<ion-badge [color]="shownColor()">{{ rated().gradename || ' ' }}</ion-badge>`,
  styles: `
    :host {
      display: flex;
    }
  `,
})
export class AddonCompetencyGradeComponent {
  readonly rated = input.required<{ gradename: string; proficiency?: boolean | null }>();
  /** In place of the one that judges. */
  readonly color = input<string>();

  protected readonly shownColor = computed(() => {
    const { proficiency } = this.rated();
    // Nobody has failed yet in what nobody has rated.
    return this.color() ?? (proficiency === null ? 'medium' : proficiency ? 'success' : 'danger');
  });
}
