/*
 * Shows one learning plan together with its owner, and opens the competencies in it. `read`
 * fetches the plan and then the owner's profile, and gives both back as one object. The template
 * gets the two halves through computed values over `contents` of the base class.
 */
import { Component, computed, input } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreProgressBarComponent } from '@/components/progress-bar/progress-bar';
import { CoreFormatTextDirective } from '@/directives/format-text';
import type { CoreUserProfile } from '@/features/user';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { idParam } from '@/singletons/params';
import { AddonCompetencyContentComponent } from '../../components/content/content';
import { AddonCompetencyScreen } from '../../components/content/screen';
import { AddonCompetencyGradeComponent } from '../../components/grade/grade';
import { AddonCompetencyPersonComponent } from '../../components/person/person';
import { AddonCompetency } from '../../services/competency';
import { AddonCompetencyHelper } from '../../services/competency-helper';
import type { AddonCompetencyPlanData } from '../../services/competency-records';
import { openCompetencyOf } from '../../services/open-competency';

/** A learning plan: its competencies, and how far its owner has got. */
@Component({
  selector: 'page-addon-competency-plan',
  imports: [
    AddonCompetencyContentComponent,
    AddonCompetencyGradeComponent,
    AddonCompetencyPersonComponent,
    CoreFormatDatePipe,
    CoreFormatTextDirective,
    CorePageHeaderComponent,
    CoreProgressBarComponent,
    IonCard,
    IonItem,
    IonItemDivider,
    IonLabel,
    TranslatePipe,
  ],
  templateUrl: './plan.html',
  styles: `
    .progress {
      padding: 0 var(--core-space-4) var(--core-space-4);
    }
    em {
      white-space: nowrap;
    }
  `,
})
export class AddonCompetencyPlanPage extends AddonCompetencyScreen<{
  /**
   * The data of the whole page; the plan itself is one level deeper, at `plan.plan`.
   */
  plan: AddonCompetencyPlanData;
  /**
   * Missing when the plan belongs to the signed-in user, because `getProfile` then gives
   * undefined.
   */
  user?: CoreUserProfile;
}> {
  readonly planId = input.required({ transform: idParam });

  /**
   * Undefined as long as there are no contents, so the template has to cope with that.
   */
  protected readonly plan = computed(() => this.contents()?.plan);
  protected readonly user = computed(() => this.contents()?.user);

  /**
   * Passes the plan as the place, which makes the competency open as part of this plan and not of
   * a course.
   */
  protected openCompetency(competencyId: number): void {
    openCompetencyOf({ planId: this.planId() }, competencyId);
  }

  /**
   * The two reads can't run side by side: whose profile is needed is known only from the plan.
   * Both get the same options, and if either fails, the whole read fails.
   */
  protected override async read(
    options: CoreReadOptions,
  ): Promise<{ plan: AddonCompetencyPlanData; user?: CoreUserProfile }> {
    const plan = await AddonCompetency.instance.getLearningPlan(this.planId(), options);
    // For a plan of user 7, user 5 gets the profile of 7, while user 7 gets none.
    return { plan, user: await AddonCompetencyHelper.instance.getProfile(plan.plan.userid, options) };
  }
}
