/*
 * Reads the competencies of one course together with the profile of the person looked at, and
 * offers both to the template as signals. The base class starts `read` when the component is
 * initialised, and the signals derived from `contents` follow once both answers are there. A tap
 * on a competency hands the same course and person on, so the next screen stays with whoever is
 * shown here.
 */
import { Component, computed, input } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreProgressBarComponent } from '@/components/progress-bar/progress-bar';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreLinkDirective } from '@/directives/link';
import type { CoreUserProfile } from '@/features/user';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreSites } from '@/singletons/companions';
import { AddonCompetency } from '../../services/competency';
import { AddonCompetencyHelper } from '../../services/competency-helper';
import type {
  AddonCompetencyCourseCompetencies,
  AddonCompetencyCourseCompetency,
} from '../../services/competency-records';
import { openCompetencyOf } from '../../services/open-competency';
import { AddonCompetencyActivitiesComponent } from '../activities/activities';
import { AddonCompetencyContentComponent } from '../content/content';
import { AddonCompetencyScreen } from '../content/screen';
import { AddonCompetencyGradeComponent } from '../grade/grade';
import { AddonCompetencyPathComponent } from '../path/path';
import { AddonCompetencyPersonComponent } from '../person/person';
import { AddonCompetencySummaryLinkComponent } from '../summary-link/summary-link';

/**
 * Both parts arrive as one value, so the template never sees the competencies of one reading
 * beside the user of another.
 */
interface Contents {
  competencies: AddonCompetencyCourseCompetencies;
  /**
   * May be missing even after a successful read, so the template has to allow for that.
   */
  user?: CoreUserProfile;
}

/** What a course teaches, and how far somebody has got with it. */
@Component({
  selector: 'addon-competency-course',
  imports: [
    AddonCompetencyActivitiesComponent,
    AddonCompetencyContentComponent,
    AddonCompetencyGradeComponent,
    AddonCompetencyPathComponent,
    AddonCompetencyPersonComponent,
    AddonCompetencySummaryLinkComponent,
    CoreEmptyBoxComponent,
    CoreFormatTextDirective,
    CoreLinkDirective,
    CoreProgressBarComponent,
    IonCard,
    IonItem,
    IonItemDivider,
    IonLabel,
    TranslatePipe,
  ],
  templateUrl: './course.html',
  styles: `
    :host {
      display: contents;
    }
    em {
      white-space: nowrap;
    }
    .line {
      padding-block: var(--core-space-3);
    }
    .details ion-item {
      --padding-start: 0;
      --inner-padding-end: 0;
    }
    .details strong {
      display: block;
      color: var(--core-muted-text);
      font-size: var(--core-text-note);
      font-weight: normal;
    }
    .details > * {
      display: block;
      margin-block-end: var(--core-space-3);
    }
  `,
})
export class AddonCompetencyCourseComponent extends AddonCompetencyScreen<Contents> {
  /**
   * Required, and first read in `ngOnInit` through the base class. A field initialiser that called
   * it would throw, because inputs aren't set yet at that point.
   */
  readonly courseId = input.required<number>();
  /** The signed-in user when absent. */
  readonly userId = input<number>();

  /**
   * Undefined until the first read succeeds.
   */
  protected readonly competencies = computed(() => this.contents()?.competencies);
  protected readonly user = computed(() => this.contents()?.user);
  /** The statistics are those of the signed-in user, whoever is looked at. */
  protected readonly isOwn = computed(() =>
    [undefined, 0, CoreSites.instance.getCurrentSiteUserId()].includes(this.userId()),
  );

  /**
   * Keeps the texts of the selected options in the order given and puts a space between them. With
   * options A, B and C, of which A and C are selected, the result is "A C"; with none selected it
   * is empty.
   */
  protected outcomesOf({ ruleoutcomeoptions }: AddonCompetencyCourseCompetency): string {
    return ruleoutcomeoptions
      .filter(({ selected }) => selected)
      .map(({ text }) => text)
      .join(' ');
  }

  /**
   * `userId` is passed on as it is, undefined included, so that absence keeps meaning the
   * signed-in user.
   */
  protected openCompetency(competencyId: number): void {
    openCompetencyOf({ courseId: this.courseId(), userId: this.userId() }, competencyId);
  }

  /**
   * The two requests don't depend on each other and run side by side. If either is rejected the
   * whole read is, and no half-filled contents are returned.
   */
  protected override async read(options: CoreReadOptions): Promise<Contents> {
    // Taken once, so that both requests are about the same person.
    const [courseId, userId] = [this.courseId(), this.userId()];
    const [competencies, user] = await Promise.all([
      AddonCompetency.instance.getCourseCompetencies(courseId, userId, options),
      AddonCompetencyHelper.instance.getProfile(userId, options),
    ]);
    return { competencies, user };
  }
}
