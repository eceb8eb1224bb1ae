/*
 * Shows one assessment and, where the view allows it, a form for judging it that this page owns.
 * read fetches the view first; only when that permits evaluating does it go on to block the
 * workshop and load the form. The evaluating flag combines that permission with the loaded form,
 * and the title follows the flag.
 */
import { Component, computed, input } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { idParam } from '@/singletons/params';
import { AddonModWorkshopAssessmentStrategyComponent } from '../../components/assessment-strategy/assessment-strategy';
import { AddonModWorkshopEvaluationComponent } from '../../components/evaluation/evaluation';
import { AddonModWorkshopFeedbackComponent } from '../../components/feedback/feedback';
import { AddonModWorkshopEvaluationForm, whileWritten } from '../../services/evaluation';
import { AddonModWorkshopHelper } from '../../services/workshop-helper';
import { AddonModWorkshopAssessmentView, readAssessmentView } from '../../services/workshop-views';
import { AddonModWorkshopFormPage } from '../form-page';

/** What a reviewer found, and for teachers what they say to that. */
@Component({
  selector: 'page-addon-mod-workshop-assessment-page',
  imports: [
    AddonModWorkshopAssessmentStrategyComponent,
    AddonModWorkshopEvaluationComponent,
    AddonModWorkshopFeedbackComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CoreUserAvatarComponent,
    IonAvatar,
    IonBadge,
    IonButton,
    IonCard,
    IonContent,
    IonItem,
    IonLabel,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './assessment.html',
})
export class AddonModWorkshopAssessmentPage extends AddonModWorkshopFormPage<AddonModWorkshopAssessmentView> {
  readonly assessmentId = input.required({ transform: idParam });

  protected readonly showGrade = AddonModWorkshopHelper.instance.showGrade;
  /**
   * Created once with the page, so each read loads into the same form and not into a new one. The
   * kind 'assessment' also picks the texts and the draft key in the evaluation component.
   */
  protected readonly evaluation = new AddonModWorkshopEvaluationForm('assessment');
  /**
   * The first function wants both the permission and a loaded form, so the permission alone is not
   * enough. The second reports changes that are not saved yet.
   */
  protected readonly evaluating = whileWritten(
    () => !!this.view()?.evaluating && this.evaluation.loaded(),
    () => this.evaluation.hasChanges(),
  );

  /**
   * Until the view is read there is no profile, so titleFor has to accept undefined.
   */
  protected readonly title = computed(() => this.titleFor(this.evaluating(), this.view()?.profile));

  protected override async read(options: CoreReadOptions): Promise<AddonModWorkshopAssessmentView> {
    const view = await readAssessmentView(this.courseId(), this.cmId(), this.assessmentId(), options);
    if (view.evaluating) {
      // Awaited before the form is loaded: if it rejects, the whole read fails and the load never
      // starts.
      await this.block(view.workshop);
      // A failed load does not fail the read, so the assessment can still be shown without its
      // form. Waiting for it means that the view is returned only after the load has ended, one
      // way or the other.
      await ignoreErrors(this.evaluation.load(view.workshop, this.assessmentId(), options));
    }
    return view;
  }
}
