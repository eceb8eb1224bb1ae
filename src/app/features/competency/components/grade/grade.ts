import { Component, computed, input } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import type { AddonCompetencyUserCompetency } from '../../services/competency-records';

/** How a competency was rated, in the colour that says whether it was enough. */
@Component({
  selector: 'addon-competency-grade',
  imports: [IonBadge],
  template: `<ion-badge [color]="color()">{{ state().gradename }}</ion-badge>`,
})
export class AddonCompetencyGradeComponent {
  readonly state = input.required<AddonCompetencyUserCompetency>();

  /** Nobody has failed yet in what nobody has rated. */
  protected readonly color = computed(() => {
    const { proficiency } = this.state();
    return proficiency === null ? 'medium' : proficiency ? 'success' : 'danger';
  });
}
