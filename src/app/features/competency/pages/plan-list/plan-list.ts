/*
 * Lists the learning plans of one person and opens a chosen plan in the split view. The page
 * supplies `read`, and takes what has been loaded from `contents` of its base class. Opening a
 * plan and asking whether it is open both go through the same split view.
 */
import { Component, input, viewChild } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { numberParam } from '@/singletons/params';
import { AddonCompetencyContentComponent } from '../../components/content/content';
import { AddonCompetencyScreen } from '../../components/content/screen';
import { AddonCompetency } from '../../services/competency';
import type { AddonCompetencyPlan } from '../../services/competency-records';

/** The learning plans of one person, and one of them beside. */
@Component({
  selector: 'page-addon-competency-plan-list',
  imports: [
    AddonCompetencyContentComponent,
    CoreEmptyBoxComponent,
    CoreFormatDatePipe,
    CorePageHeaderComponent,
    CoreSplitViewComponent,
    IonBadge,
    IonItem,
    IonLabel,
    IonList,
    TranslatePipe,
  ],
  templateUrl: './plan-list.html',
})
export class AddonCompetencyPlanListPage extends AddonCompetencyScreen<AddonCompetencyPlan[]> {
  /** The signed-in user when absent. */
  readonly userId = input(undefined, { transform: numberParam });

  /**
   * The same signal under another name, not a copy. Fields of the base class are set before this
   * line runs, so `contents` is already there.
   */
  protected readonly plans = this.contents;
  /**
   * Reading a required view child before the view exists throws, so it is read inside the methods
   * and not in a field.
   */
  private readonly panes = viewChild.required(CoreSplitViewComponent);

  /**
   * Has to name the same page and parameter as `openPlan`, or the question would be about another
   * page than the one pushed there.
   */
  protected isOpen(planId: number): boolean {
    return this.panes().isOpen('AddonCompetencyPlanPage', { planId });
  }

  protected openPlan(planId: number): void {
    void this.panes().push('AddonCompetencyPlanPage', { planId });
  }

  /**
   * Without a user id the service falls back to the signed-in user. The options are passed on as
   * they are.
   */
  protected override read(options: CoreReadOptions): Promise<AddonCompetencyPlan[]> {
    return AddonCompetency.instance.getLearningPlans(this.userId(), options);
  }
}
