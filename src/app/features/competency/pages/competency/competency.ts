/*
 * Shows one person's competency, either within a learning plan or within a course. The plan id is
 * the switch: `read` uses it to choose its requests, and the computed signals use it to choose the
 * matching record and context. These choices have to agree, because the answer holds separate
 * fields for the two cases. In a plan the person is the plan's owner, who is known only after the
 * plan has been read; in a course it is whoever `userId` names.
 */
import { Component, computed, input } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreUserLinkDirective } from '@/directives/user-link';
import type { CoreUserProfile } from '@/features/user';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { idParam, numberParam } from '@/singletons/params';
import { AddonCompetencyActivitiesComponent } from '../../components/activities/activities';
import { AddonCompetencyContentComponent } from '../../components/content/content';
import { AddonCompetencyScreen } from '../../components/content/screen';
import { AddonCompetencyGradeComponent } from '../../components/grade/grade';
import { AddonCompetencyPathComponent } from '../../components/path/path';
import { AddonCompetencyPersonComponent } from '../../components/person/person';
import { AddonCompetencySummaryLinkComponent } from '../../components/summary-link/summary-link';
import { AddonCompetency } from '../../services/competency';
import { AddonCompetencyHelper } from '../../services/competency-helper';
import type { AddonCompetencyUserCompetencySummary } from '../../services/competency-records';
import { titleOf } from '../../services/title';

/**
 * One result for both cases. `ownerId` is set only for a plan, where the context needs it; in a
 * course the context comes from `courseId`.
 */
interface Contents {
  competency: AddonCompetencyUserCompetencySummary;
  user?: CoreUserProfile;
  /** Whose plan it is. */
  ownerId?: number;
}

/** A competency of one person in a learning plan or a course, and what its rating is based on. */
@Component({
  selector: 'page-addon-competency-competency',
  imports: [
    AddonCompetencyActivitiesComponent,
    AddonCompetencyContentComponent,
    AddonCompetencyGradeComponent,
    AddonCompetencyPathComponent,
    AddonCompetencyPersonComponent,
    AddonCompetencySummaryLinkComponent,
    CoreFormatDatePipe,
    CoreFormatTextDirective,
    CorePageHeaderComponent,
    CoreUserAvatarComponent,
    CoreUserLinkDirective,
    IonAvatar,
    IonBadge,
    IonCard,
    IonItem,
    IonItemDivider,
    IonLabel,
    TranslatePipe,
  ],
  templateUrl: './competency.html',
  styles: `
    .line {
      padding-block: var(--core-space-3);
    }
  `,
})
export class AddonCompetencyCompetencyPage extends AddonCompetencyScreen<Contents> {
  /**
   * Required in both cases; the plan or the course only says where this competency is looked at.
   */
  readonly competencyId = input.required({ transform: idParam });
  /** With a plan, all else doesn't count. */
  readonly planId = input(undefined, { transform: numberParam });
  /**
   * Used only without a plan, and then it should be present: both the request and the context fall
   * back to 0.
   */
  readonly courseId = input(undefined, { transform: numberParam });
  /** Whose competency in the course; the signed-in user's when absent. */
  readonly userId = input(undefined, { transform: numberParam });

  /**
   * Undefined until the first read succeeds, and so are the signals built on it that have no
   * default of their own.
   */
  protected readonly competency = computed(() => this.contents()?.competency);
  protected readonly user = computed(() => this.contents()?.user);
  /**
   * The record that holds the rating. In a plan, the one kept for the plan comes first and the
   * person's general one stands in when that is null or undefined. In a course there is no such
   * substitute, so the result may be undefined. The `?? {}` lets the destructuring work before
   * anything is loaded.
   */
  protected readonly userCompetency = computed(() => {
    const { usercompetencyplan, usercompetency, usercompetencycourse } = this.competency() ?? {};
    return this.planId() ? (usercompetencyplan ?? usercompetency) : usercompetencycourse;
  });
  protected readonly title = computed(() => titleOf(this.competency()?.competency.competency));
  /**
   * Must be read together with `contextInstanceId`: `user` goes with the id of the plan's owner,
   * `course` with the id of the course.
   */
  protected readonly contextLevel = computed(() => (this.planId() ? 'user' : 'course'));
  /**
   * In plan 7 owned by user 5 this is 0 until the read is done, then 5. In course 3 it is 3 from
   * the start, since no answer is needed for it.
   */
  protected readonly contextInstanceId = computed(
    () => (this.planId() ? this.contents()?.ownerId : this.courseId()) ?? 0,
  );

  /**
   * Returns contents only when every request has succeeded; one rejection fails the whole read.
   */
  protected override async read(options: CoreReadOptions): Promise<Contents> {
    const [planId, competencyId] = [this.planId(), this.competencyId()];
    if (planId) {
      // The competency and the plan are independent, so they are requested together. The plan is
      // needed here for its owner alone.
      const [competency, { plan }] = await Promise.all([
        AddonCompetency.instance.getCompetencyInPlan(planId, competencyId, options),
        AddonCompetency.instance.getLearningPlan(planId, options),
      ]);
      // Has to wait for the plan, because its `userid` says whose profile to get. The `userId`
      // input isn't used here, as it may be absent or name somebody else.
      const user = await AddonCompetencyHelper.instance.getProfile(plan.userid, options);
      return { competency, user, ownerId: plan.userid };
    }
    // The person is already known in this case, so the profile needn't wait and both requests run
    // at once.
    const [competency, user] = await Promise.all([
      AddonCompetency.instance.getCompetencyInCourse(this.courseId() ?? 0, competencyId, this.userId(), options),
      AddonCompetencyHelper.instance.getProfile(this.userId(), options),
    ]);
    return { competency, user };
  }
}
