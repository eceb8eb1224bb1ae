import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  DestroyRef,
  ElementRef,
  OnInit,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
} from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreTabComponent } from '@/components/tabs/tab';
import { CoreTabsComponent } from '@/components/tabs/tabs';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreUserLinkDirective } from '@/directives/user-link';
import { askBeforeLeaving } from '@/services/leave-checks';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreTypedText } from '@/services/unsaved/typed-text';
import { ignoreErrors, promiseWorks } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { CoreEvents, listenToSite } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import { AddonModAssignProvider } from '../../services/assign';
import { AddonModAssignHelper } from '../../services/assign-helper';
import {
  AddonModAssignSync,
  AddonModAssignSyncProvider,
  versionOfGrade,
  versionOfSubmission,
} from '../../services/assign-sync';
import { AddonModAssignFeedbackData, AddonModAssignFeedbackDelegate } from '../../services/feedback-delegate';
import { AddonModAssignFeedbackDraft } from '../../services/feedback-draft';
import type { AddonModAssignEnteredGrade } from '../../services/grade-form';
import {
  AddonModAssignSubmissionView,
  describeTimeRemaining,
  readSubmissionView,
} from '../../services/submission-view';
import { AddonModAssignGradeTabComponent } from './grade-tab';
import { AddonModAssignSubmissionTabComponent } from './submission-tab';

/** In pixels. */
const WIDTH_OF_BOTH = 720;

/** The times of what a teacher saw when beginning to enter a grade. */
interface Seen {
  grade: number;
  work: number;
}

/** What a teacher has entered and not saved, as the device keeps it. */
interface Unsaved {
  form: AddonModAssignEnteredGrade;
  feedback: AddonModAssignFeedbackData;
  begunOn: Seen;
}

/** What one person has handed in, and the grade for it; for those who grade with the form to do so. */
@Component({
  selector: 'addon-mod-assign-submission',
  imports: [
    AddonModAssignGradeTabComponent,
    AddonModAssignSubmissionTabComponent,
    CoreEmptyBoxComponent,
    CoreLoadingComponent,
    CoreTabComponent,
    CoreTabsComponent,
    CoreUserAvatarComponent,
    CoreUserLinkDirective,
    IonAvatar,
    IonBadge,
    IonButton,
    IonCard,
    IonItem,
    IonLabel,
    IonList,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  providers: [AddonModAssignFeedbackDraft],
  templateUrl: './submission.html',
  styleUrl: './submission.css',
})
export class AddonModAssignSubmissionComponent implements OnInit {
  readonly courseId = input.required<number>();
  readonly moduleId = input.required<number>();
  /** Always the id of a person, also while names are hidden. Absent for the user's own submission. */
  readonly submitId = input<number>();
  /** Shown in place of a hidden name. */
  readonly blindId = input<number>();
  readonly showGrade = input(false);

  /** Each time it was read. */
  readonly viewChanged = output<AddonModAssignSubmissionView>();

  protected readonly view = signal<AddonModAssignSubmissionView | undefined>(undefined);
  protected readonly loaded = signal(false);
  protected readonly failure = signal('');
  protected readonly selectedTab = computed(() => (this.showGrade() && this.hasGradeTab() ? 1 : 0));
  protected readonly hasGradeTab = computed(() => !!this.view()?.feedback || !!this.view()?.isGrading);

  protected readonly statusTranslated = computed(() =>
    AddonModAssignHelper.instance.getStatusText(this.view()?.userSubmission?.status),
  );
  protected readonly statusColor = computed(() => {
    const { assign, lastAttempt, userSubmission } = this.view() ?? {};
    const isLate = !!assign && describeTimeRemaining(assign, lastAttempt, userSubmission).state === 'overdue';
    return isLate ? 'danger' : AddonModAssignHelper.instance.getStatusColor(userSubmission?.status);
  });
  /** That nothing is graded goes without saying where nothing was handed in. */
  protected readonly gradingStatusTranslationId = computed(() => {
    const { userSubmission, lastAttempt } = this.view() ?? {};
    const status = lastAttempt?.gradingstatus;
    const isIdle = !userSubmission && (status === 'notgraded' || status === 'notmarked');
    return isIdle ? '' : AddonModAssignHelper.instance.getGradingStatusKey(status);
  });
  protected readonly gradingColor = computed(() =>
    AddonModAssignHelper.instance.getGradingColor(this.view()?.lastAttempt?.gradingstatus),
  );

  /** Who grades sees the work and the grade side by side. */
  protected readonly isSideBySide = computed(() => this.hasRoom() && !!this.view()?.isGrading);
  private readonly hasRoom = signal(false);

  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  private readonly draft = inject(AddonModAssignFeedbackDraft);
  private readonly feedback = inject(AddonModAssignFeedbackDelegate);
  private readonly destroyRef = inject(DestroyRef);
  private loads = 0;
  /** What is entered waits to be sent, while the site is told. */
  private readonly isStored = signal(false);
  private readonly typed = new CoreTypedText(() => `AddonModAssign:grading:${this.moduleId()}:${this.submitId()}`);
  /** Once there may be something newer on the screen. */
  private begunOn?: Seen;
  /** The next grade that is read may be the one just saved here. */
  private hasSaved = false;
  /** The site has newer work than the device knows: "Nothing submitted" would be wrong. */
  private isOvertaken = false;

  constructor() {
    askBeforeLeaving({
      hasChanges: () => this.hasChanges(),
      isInDrafts: () => true,
      discard: () => this.typed.text.set(''),
    });
    effect(() => this.typed.text.set(this.describeChanges()));
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const sizes = new ResizeObserver(([{ contentRect }]) => this.hasRoom.set(contentRect.width >= WIDTH_OF_BOTH));
    sizes.observe(element);
    this.destroyRef.onDestroy(() => sizes.disconnect());
    listenToSite<{ assignmentId: number }>(AddonModAssignProvider.SUBMISSION_SAVED_EVENT, ({ assignmentId }) =>
      this.reloadFor(assignmentId),
    );
    listenToSite<{ assignId: number }>(AddonModAssignSyncProvider.AUTO_SYNCED, ({ assignId }) =>
      this.reloadFor(assignId),
    );
  }

  ngOnInit(): void {
    void this.load();
  }

  /** Reads everything again. What a teacher has begun to enter stays. */
  async load(): Promise<void> {
    const error = await this.loadQuietly();
    if (error !== undefined) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.error', true);
    }
  }

  /** For who has just heard what became of their work. Gives why it failed, if that doesn't show. */
  private async loadQuietly(): Promise<unknown> {
    const load = ++this.loads;
    const place = { courseId: this.courseId(), moduleId: this.moduleId(), submitId: this.submitId() };
    if (!place.submitId) {
      // On a bad network the student sees at once what the device knows, and what has just been saved there. Who grades
      // needs what is there now.
      const known = await ignoreErrors(readSubmissionView(place, ReadingStrategy.OnlyCache));
      if (known && load === this.loads && !this.destroyRef.destroyed) {
        if (this.isOvertaken && !known.pending) {
          this.view.set(undefined);
          this.loaded.set(false);
        } else {
          this.show(known);
          this.loaded.set(true);
        }
      }
    }
    try {
      const view = await readSubmissionView(place);
      if (!this.view()) {
        await this.restore(view);
      }
      if (load !== this.loads || this.destroyRef.destroyed) {
        return undefined;
      }
      this.isOvertaken = false;
      this.show(view);
      this.failure.set('');
    } catch (error) {
      if (load !== this.loads || this.destroyRef.destroyed) {
        return undefined;
      }
      if (this.view()) {
        this.loaded.set(true);
        return error;
      }
      this.failure.set(CoreDomUtils.instance.getReason(error, 'core.error'));
    }
    this.loaded.set(true);
    return undefined;
  }

  /** Saves the grade, on the site or for later. Fails with what the user should read. */
  async submitGrade(): Promise<void> {
    const view = this.view();
    const grading = view?.grading;
    if (!view || !grading?.canSave) {
      return;
    }
    const { assign, lastAttempt, userSubmission } = view;
    if (!this.hasChanges() && !(await this.wantsToConfirm(view))) {
      return;
    }
    const userId = this.submitId()!;
    const form = {
      attemptnumber: String(userSubmission?.attemptnumber ?? -1),
      workflowstate: assign.markingworkflow ? (lastAttempt?.gradingstatus ?? '') : '',
      'assignfeedbackcomments_editor[text]': '',
      'assignfeedbackcomments_editor[format]': '1',
      ...this.feedback.getData(this.draft.edited()),
      ...grading.form.read(userId),
    };
    const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
    try {
      const { pending } = grading;
      // Until the teacher was told of another grade on the site, the own one stands on what was there before.
      const seen = this.begunOn ?? versionsIn(view);
      const basedOn = pending && pending.refusal === undefined ? pending.data.basedOn : seen.grade;
      const outcomes = [...(pending?.data.outcomes ?? []), ...grading.form.changedOutcomes()];
      const place = { userId, courseId: assign.course, cmId: assign.cmid };
      const change = { ...place, form, outcomes, basedOn, gradedWork: seen.work };
      const { destroyRef } = this;
      await AddonModAssignSync.instance.saveGrade(assign.id, change, {
        // Leaving costs nothing any more, should the session end now for example.
        release: () => this.isStored.set(true),
        resume: () => {
          this.isStored.set(false);
          this.typed.text.set(this.describeChanges());
          return this.typed.keep();
        },
        get isClosed() {
          return destroyRef.destroyed;
        },
      });
    } catch (error) {
      this.isStored.set(false);
      // Perhaps somebody else has graded meanwhile: the teacher sees that grade, and can save again.
      await this.loadQuietly();
      this.begunOn = undefined;
      throw error;
    } finally {
      await loading.dismiss();
      // Also after a refusal: lists show that the grade waits, or what somebody else has given.
      CoreEvents.trigger(
        AddonModAssignProvider.GRADED_EVENT,
        { assignmentId: assign.id, userId: CoreSites.instance.getCurrentSiteUserId() },
        this.siteId,
      );
    }
    grading.form.markSaved();
    this.draft.data.set({});
    this.draft.isRestored.set(false);
    this.begunOn = undefined;
    this.hasSaved = true;
    this.isStored.set(false);
    void this.loadQuietly();
  }

  /** Whether the teacher has entered something that isn't saved. */
  hasChanges(): boolean {
    const hasFeedback = Object.keys(this.draft.data()).length > 0;
    return !this.isStored() && (!!this.view()?.grading?.form.hasChanges() || hasFeedback);
  }

  /** Who only looked at it has not graded it; but what was graded before can hold for what is there now. */
  private async wantsToConfirm({ userSubmission, feedback, grading }: AddonModAssignSubmissionView): Promise<boolean> {
    const graded = versionOfGrade(feedback);
    if (grading?.pending?.refusal !== undefined) {
      return true; // The teacher has read what is on the site, and wants the own grade there.
    }
    const isSubmitted = userSubmission?.status === AddonModAssignProvider.SUBMISSION_STATUS_SUBMITTED;
    if (!graded || !isSubmitted || versionOfSubmission(userSubmission) <= graded) {
      return false;
    }
    return promiseWorks(
      CoreDomUtils.instance.showConfirm(
        Translate.instance.instant('addon.mod_assign.confirmgradeofchangedwork'),
        undefined,
        Translate.instance.instant('addon.mod_assign.keepgrade'),
        Translate.instance.instant('core.notnow'),
      ),
    );
  }

  /** For the device to keep; nothing when all is saved. */
  private describeChanges(): string {
    const view = this.view();
    if (!view?.grading || !this.hasChanges()) {
      return '';
    }
    const begunOn = this.begunOn ?? versionsIn(view);
    const unsaved: Unsaved = { form: view.grading.form.entered(), feedback: this.draft.data(), begunOn };
    return JSON.stringify(unsaved);
  }

  /** The app was closed, or the session ended, before the teacher had saved. */
  private async restore({ grading }: AddonModAssignSubmissionView): Promise<void> {
    if (!grading?.canSave) {
      return;
    }
    await this.typed.restore();
    const text = this.typed.text();
    if (text) {
      const { form, feedback, begunOn } = JSON.parse(text) as Unsaved;
      grading.form.takeOver(form);
      this.draft.data.set(feedback);
      this.draft.isRestored.set(true);
      this.begunOn = begunOn;
    }
  }

  private show(view: AddonModAssignSubmissionView): void {
    const before = this.view();
    const pending = before?.grading?.pending;
    const isOwn = this.hasSaved || (pending && pending.refusal === undefined);
    if (before && !isOwn && this.hasChanges()) {
      // Another teacher's grade may come with this, or newer work: nobody replaces or grades it without noticing.
      this.begunOn ??= versionsIn(before);
    }
    this.hasSaved = false;
    if (view.grading && before?.grading?.form.hasChanges()) {
      view.grading.form.takeOver(before.grading.form.entered());
    }
    this.view.set(view);
    this.draft.plugins.set(view.grading?.editablePlugins ?? []);
    this.viewChanged.emit(view);
  }

  private reloadFor(assignId: number): void {
    if (assignId === (this.view()?.assign.id ?? assignId)) {
      this.isOvertaken = true;
      void this.loadQuietly();
    }
  }
}

function versionsIn({ feedback, userSubmission }: AddonModAssignSubmissionView): Seen {
  return { grade: versionOfGrade(feedback), work: versionOfSubmission(userSubmission) };
}
