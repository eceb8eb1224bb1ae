/*
 * Shows one person's grade and feedback, all derived from the required `view` input, so that a new
 * view from the parent refreshes the grade, the plugins and the workflow status together. Feedback
 * being entered lives in an injected draft and is laid over the view's plugins, after what already
 * waits on the device. The one action that changes data gives up a waiting grade: it removes the
 * record first, then tells the parent through an output and other screens through an event.
 */
import { Component, computed, inject, input, output } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreNotSentComponent } from '@/components/not-sent/not-sent';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreLinkDirective } from '@/directives/link';
import { CoreUserLinkDirective } from '@/directives/user-link';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { nounInSentence } from '@/services/lang/nouns';
import { formatFloat } from '@/services/utils/utils/values';
import { CoreDomUtils, CoreSites, CoreTextUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import { AddonModAssignProvider } from '../../services/assign';
import { AddonModAssignHelper } from '../../services/assign-helper';
import { AddonModAssignOffline } from '../../services/assign-offline';
import { AddonModAssignFeedbackDelegate } from '../../services/feedback-delegate';
import { AddonModAssignFeedbackDraft } from '../../services/feedback-draft';
import { AddonModAssignSubmissionView, describeAttempt, isGradeConflict } from '../../services/submission-view';
import { AddonModAssignFeedbackPluginComponent } from '../feedback-plugin/feedback-plugin';

/** The grade with its feedback, and for those who grade the form. */
@Component({
  selector: 'addon-mod-assign-grade-tab',
  imports: [
    AddonModAssignFeedbackPluginComponent,
    CoreFormatDatePipe,
    CoreFormatTextDirective,
    CoreLinkDirective,
    CoreNoticeComponent,
    CoreNotSentComponent,
    CoreUserAvatarComponent,
    CoreUserLinkDirective,
    FormsModule,
    IonAvatar,
    IonButton,
    IonCard,
    IonIcon,
    IonInput,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonList,
    IonSelect,
    IonSelectOption,
    IonToggle,
    TranslatePipe,
  ],
  templateUrl: './grade-tab.html',
  styleUrl: './submission-tab.css',
})
export class AddonModAssignGradeTabComponent {
  readonly view = input.required<AddonModAssignSubmissionView>();
  readonly courseId = input.required<number>();
  readonly submitId = input<number>();
  /** Something was changed here: read it again. */
  readonly changed = output<void>();

  /**
   * AddonModAssignSubmissionComponent provides this draft, so both components work on the same
   * instance: what is in it here also counts in the parent's hasChanges() and goes along in its
   * submitGrade().
   */
  private readonly draft = inject(AddonModAssignFeedbackDraft);
  private readonly delegate = inject(AddonModAssignFeedbackDelegate);

  protected readonly component = AddonModAssignProvider.COMPONENT;
  /**
   * The draft's own signal, not a copy. The parent sets it when it brings back unsaved input and
   * clears it after a successful save.
   */
  protected readonly isRestored = this.draft.isRestored;
  protected readonly assign = computed(() => this.view().assign);
  protected readonly feedback = computed(() => this.view().feedback);
  protected readonly grading = computed(() => this.view().grading);
  /**
   * Undefined when the view has no grading part, so readers need a fallback, as in gradebookGrade.
   */
  protected readonly grade = computed(() => this.grading()?.form);
  protected readonly canSaveGrades = computed(() => !!this.grading()?.canSave);
  protected readonly isConflict = computed(() => isGradeConflict(this.view()));
  /** With what the teacher has changed, saved or not. */
  protected readonly plugins = computed(() =>
    this.delegate.applyData(this.view().feedbackPlugins, {
      ...this.grading()?.pending?.data.form,
      ...this.draft.data(),
    }),
  );
  protected readonly moduleName = nounInSentence(Translate.instance.instant('core.mod_assign'));

  /** The site sends the detail of a rubric with the grade. It needs a screen of its own. */
  protected readonly advancedgrade = computed(() =>
    this.feedback()?.gradefordisplay?.includes('advancedgrade') ? this.feedback()!.gradefordisplay! : '',
  );
  /**
   * What remains for the tab itself once the rubric is taken out. Without a rubric the HTML passes
   * unchanged, and without feedback the result is an empty string.
   */
  protected readonly gradefordisplay = computed(() => {
    const html = this.feedback()?.gradefordisplay ?? '';
    return this.advancedgrade() ? CoreDomUtils.instance.removeElementFromHtml(html, '.advancedgrade') : html;
  });
  /**
   * A missing form and a form without a gradebook grade both end as null and show '-'. With a
   * scale the grade is an index into its list: for entries "No grade", "Poor" and "Good", a grade
   * of 2 gives "Good", and an index outside the list gives '-' again. Without a scale the number
   * itself is formatted.
   */
  protected readonly gradebookGrade = computed(() => {
    const { scale, gradebookGrade = null } = this.grade() ?? {};
    if (gradebookGrade === null) {
      return '-';
    }
    // The first word of the list says that there is no grade.
    return scale ? (scale[gradebookGrade]?.label ?? '-') : formatFloat(gradebookGrade);
  });
  /**
   * Empty when the assignment doesn't use the marking workflow, whatever status the last attempt
   * carries.
   */
  protected readonly workflowStatusTranslationId = computed(() =>
    this.assign().markingworkflow
      ? AddonModAssignHelper.instance.getGradingStatusKey(this.view().lastAttempt?.gradingstatus)
      : '',
  );
  /**
   * Takes both: the viewer grades, and the assignment lets attempts be reopened in some way.
   */
  protected readonly hasAttemptSettings = computed(
    () =>
      this.view().isGrading && this.assign().attemptreopenmethod !== AddonModAssignProvider.ATTEMPT_REOPEN_METHOD_NONE,
  );
  protected readonly attempt = computed(() => describeAttempt(this.view()));

  /**
   * Opens the full text of the grade, rubric included, and not the shortened one from
   * gradefordisplay. The promise isn't awaited, as nothing here depends on when the text is
   * closed.
   */
  protected showAdvancedGrade(): void {
    const { cmid, course } = this.assign();
    void CoreTextUtils.instance.viewText(Translate.instance.instant('core.grades.grade'), this.advancedgrade(), {
      component: this.component,
      componentId: cmid,
      contextLevel: 'module',
      instanceId: cmid,
      courseId: course,
    });
  }

  /** The teacher gives up a grade that the site doesn't have. */
  protected async discard(): Promise<void> {
    // Read once before waiting, so the record that is checked is also the one that is discarded.
    // With nothing waiting, neither the output nor the event fires.
    const pending = this.grading()?.pending;
    if (pending) {
      // This has to finish first: whoever reads again on the signals below would otherwise still
      // find the grade waiting. If it fails, neither signal is sent.
      await AddonModAssignOffline.instance.discard(pending);
      this.changed.emit();
      // Here userId is the account that is signed in, not the person graded; submitGrade() in the
      // parent sends the same event in the same form.
      CoreEvents.trigger(
        AddonModAssignProvider.GRADED_EVENT,
        { assignmentId: this.assign().id, userId: CoreSites.instance.getCurrentSiteUserId() },
        CoreSites.instance.getCurrentSiteId(),
      );
    }
  }
}
