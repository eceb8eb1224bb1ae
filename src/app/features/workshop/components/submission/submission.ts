/*
 * Shows a submission, whole or as a row, and opens its page on request. canOpen guards both the
 * mark for the open row and the navigation, so an entry with neither an id nor offline work leads
 * nowhere. A surrounding split view serves twice: it takes the new page, and the parameters of its
 * open page tell whether this submission is the one shown. The place in the report travels along
 * to the page.
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonNote } from '@ionic/angular/ion-note';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFilesComponent } from '@/components/files/files';
import { CoreNotSentComponent } from '@/components/not-sent/not-sent';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreDateDayOrTimePipe } from '@/pipes/date-day-or-time';
import { CoreNavigator } from '@/singletons/companions';
import { AddonModWorkshopProvider } from '../../services/workshop';
import { AddonModWorkshopHelper } from '../../services/workshop-helper';
import type {
  AddonModWorkshopAccess,
  AddonModWorkshopAssessment,
  AddonModWorkshopSubmission,
  AddonModWorkshopWorkshop,
} from '../../services/workshop-records';
import type { AddonModWorkshopReportPlace } from '../../services/workshop-views';
import { AddonModWorkshopFeedbackComponent } from '../feedback/feedback';

const SUBMISSION_PAGE = 'AddonModWorkshopSubmissionPage';

/** What somebody has handed in: whole, or as one row of a list. */
@Component({
  selector: 'addon-mod-workshop-submission',
  imports: [
    AddonModWorkshopFeedbackComponent,
    CoreDateDayOrTimePipe,
    CoreFilesComponent,
    CoreFormatTextDirective,
    CoreNotSentComponent,
    CoreUserAvatarComponent,
    IonAvatar,
    IonBadge,
    IonButton,
    IonIcon,
    IonItem,
    IonLabel,
    IonNote,
    TranslatePipe,
  ],
  templateUrl: './submission.html',
  styleUrl: '../workshop.css',
})
export class AddonModWorkshopSubmissionComponent {
  readonly submission = input.required<AddonModWorkshopSubmission>();
  /**
   * Only the id is needed, so any object that has one will do. It becomes the cmId of the page.
   */
  readonly module = input.required<{ id: number }>();
  readonly workshop = input.required<AddonModWorkshopWorkshop>();
  readonly access = input.required<AddonModWorkshopAccess>();
  readonly courseId = input.required<number>();
  /** The user's own assessment of it, for what there is to assess. */
  readonly assessment = input<AddonModWorkshopAssessment>();
  /** "true" for a row. */
  readonly summary = input('');
  /** Whether its page has more to say: not on that page itself. */
  readonly viewDetails = input(true);
  /** Where it stands in the report. */
  readonly report = input<AddonModWorkshopReportPlace>();

  protected readonly component = AddonModWorkshopProvider.COMPONENT;
  protected readonly showGrade = AddonModWorkshopHelper.instance.showGrade;
  /** Who has handed in nothing has no page. */
  protected readonly canOpen = computed(() => !!this.submission().id || !!this.submission().offline);
  /** It stands beside the list, or one of its assessments does. */
  protected readonly isOpen = computed(
    () => this.canOpen() && this.panes?.openPage()?.params['submissionId'] === String(this.submission().id),
  );

  /**
   * Null outside a split view, which makes isOpen false. isOpen is declared above this field and
   * works because a computed runs only when read; reading it during construction, before this
   * line, would find no panes. It compares strings: id 12 matches an open page whose submissionId
   * is '12'.
   */
  private readonly panes = inject(CoreSplitViewComponent, { optional: true });

  protected gotoSubmission(): void {
    // An id of 0 alone is no reason to stop: offline work passes this test and is opened with that
    // id.
    if (!this.canOpen()) {
      return;
    }
    // Outside the report both stay undefined. The place is passed as two flat parameters, group
    // and page, not as an object.
    const { group, page } = this.report() ?? {};
    const params = {
      cmId: this.module().id,
      courseId: this.courseId(),
      submissionId: this.submission().id,
      assessmentId: this.assessment()?.id,
      group,
      page,
    };
    // Either target gets the same call, so the page receives the same parameters beside the list
    // as on its own.
    void (this.panes ?? CoreNavigator.instance).push(SUBMISSION_PAGE, params);
  }
}
