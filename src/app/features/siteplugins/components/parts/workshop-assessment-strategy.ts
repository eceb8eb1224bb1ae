import { Component, computed, input } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { AddonModWorkshopStrategyForm } from '@/features/workshop';
import { CoreSitePluginsPartComponent } from './part';

/**
 * The questions of a way to assess that a plugin of the site brings. Its template puts the answers into the records of
 * `selectedValues`, under the names that the site has for them.
 */
@Component({
  selector: 'core-site-plugins-workshop-assessment-strategy',
  imports: [CoreSitePluginsPartComponent, IonCard],
  template: `
    <ion-card class="ion-padding">
      <core-site-plugins-part
        registry="AddonModWorkshopAssessmentStrategyDelegate"
        [type]="strategy()"
        [data]="jsData()"
      />
    </ion-card>
  `,
})
export class CoreSitePluginsWorkshopAssessmentStrategyComponent extends AddonModWorkshopStrategyForm {
  readonly strategy = input.required<string>();
  readonly userId = input<number>();

  protected readonly jsData = computed(() => ({
    assessment: this.assessment(),
    selectedValues: this.selectedValues(),
    fieldErrors: this.fieldErrors(),
    edit: this.edit(),
    moduleId: this.moduleId(),
    courseId: this.courseId(),
    strategy: this.strategy(),
    userId: this.userId(),
  }));
}
