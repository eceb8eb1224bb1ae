/*
 * Shows a survey and collects its answers in one signal, keyed by question name, from which
 * validity, the draft and the check before leaving follow. Reading the content leaves the
 * questions out once the survey is answered or answers wait on the device, and that alone turns
 * the form into a finished screen. Submitting hands the answers to the sync service, then clears
 * them and reloads. The draft is opened when a form with questions appears and ended when its
 * answers are sent or discarded.
 */
import { Component, computed, effect, signal, untracked } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreMarkRequiredComponent } from '@/components/mark-required/mark-required';
import { CoreRefusedWorkComponent } from '@/components/refused-work/refused-work';
import { CoreCourseActivityFrameComponent } from '@/core/courses/frame/activity-frame';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import type { CoreActivityContent } from '@/core/courses/frame/resource-frame';
import { CoreLinkDirective } from '@/directives/link';
import { askBeforeLeaving } from '@/services/leave-checks';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreTextDraft } from '@/services/unsaved/drafts';
import { promiseWorks } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { AddonModSurvey, AddonModSurveyRecord } from '../../services/survey';
import { AddonModSurveyOffline } from '../../services/survey-offline';
import { AddonModSurveyAnswers, AddonModSurveyQuestion, isValidResponse } from '../../services/survey-questions';
import { AddonModSurveySync } from '../../services/survey-sync';

interface SurveyContent extends CoreActivityContent<AddonModSurveyRecord> {
  /** None when the user has answered them. */
  questions: readonly AddonModSurveyQuestion[];
}

/** The screen of a survey: its questions, until they are answered. */
@Component({
  selector: 'addon-mod-survey-index',
  imports: [
    CoreCourseModuleFrameComponent,
    CoreLinkDirective,
    CoreMarkRequiredComponent,
    CoreRefusedWorkComponent,
    IonButton,
    IonCard,
    IonIcon,
    IonItem,
    IonLabel,
    IonRadio,
    IonRadioGroup,
    IonSelect,
    IonSelectOption,
    IonTextarea,
    TranslatePipe,
  ],
  templateUrl: './index.html',
  styleUrl: './index.css',
})
export class AddonModSurveyIndexComponent extends CoreCourseActivityFrameComponent<SurveyContent> {
  override readonly component = 'mod_survey';
  override readonly failureText = 'addon.mod_survey.errorgetsurvey';
  protected override readonly viewed = ['mod_survey_view_survey', 'surveyid'] as const;
  protected override readonly sync = AddonModSurveySync.instance;

  protected readonly survey = this.activity;
  protected readonly questions = computed(() => this.content()?.questions ?? []);
  protected readonly answers = signal<AddonModSurveyAnswers>({});
  protected readonly isValidResponse = computed(() => isValidResponse(this.questions(), this.answers()));
  /**
   * The description goes as soon as there is nothing left to answer, also while the answers still
   * wait on the device.
   */
  override readonly displayDescription = computed(() => !this.survey()?.surveydone && !this.hasOffline());

  /** Many questions take a while: they are still answered when the app was closed in between. */
  private readonly draft = new CoreTextDraft(CoreSites.instance.getCurrentSiteId(), {
    // An empty text stands for no answers, so a form whose fields were all emptied again doesn't
    // leave "{}" or a set of blanks as its draft.
    text: () => (this.hasAnswers() ? JSON.stringify(this.answers()) : ''),
    write: (text) => this.answers.set(JSON.parse(text) as AddonModSurveyAnswers),
  });

  constructor() {
    super();
    askBeforeLeaving({ hasChanges: () => this.hasAnswers(), discard: () => this.clear() });
    this.destroyRef.onDestroy(() => this.draft.saveNow());
    // Undefined until questions are there, and again once they are answered. A reload of the same
    // survey gives an equal string, so the effect below doesn't run again and the draft isn't
    // reopened over what is being typed.
    const formId = computed(() => (this.questions().length ? `mod_survey ${this.survey()?.id}` : undefined));
    effect(() => {
      const id = formId();
      // Opening may read or write the answers through the two callbacks of the draft. Untracked,
      // the effect depends on the id alone and not on each answer.
      untracked(() => this.draft.open(id));
    });
  }

  protected setAnswer({ name }: AddonModSurveyQuestion, answer: number | string | null | undefined): void {
    // A new object makes the signal notify its readers. An emptied field gives null and becomes
    // undefined, while 0, the place of the first option, is kept.
    this.answers.update((answers) => ({ ...answers, [name]: answer ?? undefined }));
    this.draft.changed();
  }

  protected async submit(): Promise<void> {
    const question = Translate.instance.instant('addon.mod_survey.confirmsubmit');
    // Declining makes the confirmation reject, which counts as "no" here and isn't an error.
    if (!(await promiseWorks(CoreDomUtils.instance.showConfirm(question)))) {
      return;
    }
    const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
    try {
      const change = AddonModSurveyOffline.instance.toChange(this.survey()!, this.questions(), this.answers());
      await AddonModSurveySync.instance.save(change);
      // Only after saving worked: when it fails, the answers stay on the screen and in the draft
      // for another try.
      this.clear();
      await this.reload();
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.mod_survey.cannotsubmitsurvey', true);
    }
    // Reached after success and failure alike, as the catch above swallows the error.
    await loading.dismiss();
  }

  protected override async read(options: CoreReadOptions): Promise<SurveyContent> {
    // It can be answered only once, perhaps at another device.
    const newest = { readingStrategy: ReadingStrategy.PreferNetwork, ...options };
    // The caller's options are spread last, so a reading strategy that they bring wins over the
    // preference for the network.
    const activity = await AddonModSurvey.instance.getSurvey(this.courseId(), this.module().id, newest);
    const hasOffline = await AddonModSurveyOffline.instance.hasAnswers(activity.id);
    const isAnswered = !!activity.surveydone || hasOffline;
    // The questions are read with the caller's own options: only whether the survey is done has to
    // be this fresh.
    const questions = isAnswered ? [] : await AddonModSurvey.instance.getQuestions(activity, options);
    return { activity, questions, hasOffline };
  }

  private hasAnswers(): boolean {
    // Without questions nothing counts as an answer, so leaving a finished survey doesn't ask. An
    // option 0 does count; undefined and an empty text don't.
    const answers = this.questions().length ? Object.values(this.answers()) : [];
    return answers.some((answer) => answer !== undefined && answer !== '');
  }

  private clear(): void {
    // Emptied before the draft ends, so that the draft finds no text if it asks once more.
    this.answers.set({});
    this.draft.end();
  }
}
