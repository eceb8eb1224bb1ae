/*
 * Shows one assessment as a row and works out, from its grade and the user's access, whether it
 * can be viewed or written. The flags are computed from the inputs, so they follow whenever the
 * assessment or the access changes. Both handlers end in open, which hands the page to the
 * surrounding split view if there is one and to the navigator otherwise.
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonNote } from '@ionic/angular/ion-note';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreNotSentComponent } from '@/components/not-sent/not-sent';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreNavigator } from '@/singletons/companions';
import { AddonModWorkshopHelper } from '../../services/workshop-helper';
import type {
  AddonModWorkshopAccess,
  AddonModWorkshopAssessment,
  AddonModWorkshopWorkshop,
} from '../../services/workshop-records';

/** What one reviewer thinks of a submission, as a row. */
@Component({
  selector: 'addon-mod-workshop-assessment',
  imports: [
    CoreFormatTextDirective,
    CoreNotSentComponent,
    CoreUserAvatarComponent,
    IonAvatar,
    IonBadge,
    IonButton,
    IonItem,
    IonLabel,
    IonNote,
    TranslatePipe,
  ],
  templateUrl: './assessment.html',
  styleUrl: '../workshop.css',
})
export class AddonModWorkshopAssessmentComponent {
  readonly assessment = input.required<AddonModWorkshopAssessment>();
  readonly courseId = input.required<number>();
  readonly workshop = input.required<AddonModWorkshopWorkshop>();
  readonly access = input.required<AddonModWorkshopAccess>();

  /**
   * Taken off the helper as a bare function, so it has to work without the helper as its receiver.
   */
  protected readonly showGrade = AddonModWorkshopHelper.instance.showGrade;
  protected readonly profile = computed(() => this.assessment().reviewer);
  /**
   * The user's own assessment counts once it is kept offline, even with no grade to show. Offline
   * work that is not the user's own does not count.
   */
  protected readonly isAssessed = computed(() => {
    const { grade, offline, ownAssessment } = this.assessment();
    return this.showGrade(grade) || (!!offline && !!ownAssessment);
  });
  /** The user can write it now. */
  protected readonly canSelfAssess = computed(
    () =>
      !!this.assessment().ownAssessment &&
      !!this.access().assessingallowed &&
      !!this.access().examplesassessedbeforeassessment,
  );
  /**
   * Never true together with canSelfAssess, not even where a grade is there or the user may view
   * all assessments.
   */
  protected readonly canViewAssessment = computed(
    () => !this.canSelfAssess() && (!!this.access().canviewallassessments || this.showGrade(this.assessment().grade)),
  );

  private readonly panes = inject(CoreSplitViewComponent, { optional: true });

  protected gotoAssessment(): void {
    // The condition is tested here too, so a call for a row that can't be viewed does nothing.
    if (this.canViewAssessment()) {
      this.open('AddonModWorkshopAssessmentPage');
    }
  }

  /** The form to fill in stands below the submission. */
  protected gotoOwnAssessment(): void {
    this.open('AddonModWorkshopSubmissionPage');
  }

  private open(page: string): void {
    // Both pages get the same parameters. cmId is the workshop's course module, not the workshop's
    // own id.
    const { id: assessmentId, submissionid: submissionId } = this.assessment();
    const params = { cmId: this.workshop().coursemodule, courseId: this.courseId(), submissionId, assessmentId };
    void (this.panes ? this.panes.pushOver(page, params) : CoreNavigator.instance.push(page, params));
  }
}
