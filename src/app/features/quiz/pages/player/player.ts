import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  ElementRef,
  OnDestroy,
  OnInit,
  computed,
  input,
  signal,
  viewChild,
  viewChildren,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCardContent } from '@ionic/angular/ion-card-content';
import { IonCardHeader } from '@ionic/angular/ion-card-header';
import { IonCardTitle } from '@ionic/angular/ion-card-title';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreTimerComponent } from '@/components/timer/timer';
import { CoreLinkDirective } from '@/directives/link';
import {
  CoreQuestion,
  CoreQuestionAnswers,
  CoreQuestionBehaviourButton,
  CoreQuestionComponent,
  CoreQuestionHelper,
  CoreQuestionRecord,
  CoreQuestionSequenceChecks,
} from '@/features/question';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourseModulePrefetch } from '@/core/courses/services/module-prefetch-delegate';
import { askBeforeLeaving } from '@/services/leave-checks';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreSyncPageBlock } from '@/services/sync/page-block';
import { CoreApp, CoreDomUtils, CoreNavigator, CoreSites, CoreUtils } from '@/singletons/companions';
import { openModal } from '@/singletons/modal';
import { idParam } from '@/singletons/params';
import { AlertController, Translate } from '@/singletons/platform';
import { AddonModQuizNavigationHost, AddonModQuizNavigationModalPage } from '../../components/navigation/navigation';
import { AddonModQuizQuestionHeaderComponent } from '../../components/question-header/question-header';
import { AddonModQuizAnswerSending } from '../../services/answer-sending';
import { readSituation } from '../../services/attempt-situation';
import {
  UNKNOWN_CHECK,
  answeredOnDevice,
  getPreventSubmitMessages,
  hasUnknownChecks,
} from '../../services/attempt-questions';
import { AddonModQuiz, AddonModQuizProvider, AddonModQuizReadOptions } from '../../services/quiz';
import { AddonModQuizHelper } from '../../services/quiz-helper';
import { AddonModQuizOffline } from '../../services/quiz-offline';
import type {
  AddonModQuizAccessInformation,
  AddonModQuizAttempt,
  AddonModQuizAttemptAccessInformation,
  AddonModQuizPreflightData,
  AddonModQuizQuiz,
} from '../../services/quiz-records';
import { postponeSiteTime, recallSiteClock, toDeviceTime } from '../../services/site-clock';
import { AddonModQuizAutoSave, AddonModQuizPlayed } from './auto-save';

/** In place of a page number: the summary. */
const SUMMARY = -1;
/** Below the summary: there is nothing further. */
const NOTHING = -2;
/** Seconds until the end of an attempt is reported to the site again. */
const TIME_UP_RETRY = 5;

const OUT_OF_SEQUENCE = 'submissionoutofsequencefriendlymessage';
const ALREADY_CLOSED = 'attemptalreadyclosed';

/** Where a user answers the questions of an attempt, page by page, and hands them in. */
@Component({
  selector: 'page-addon-mod-quiz-player',
  imports: [
    AddonModQuizQuestionHeaderComponent,
    CoreLinkDirective,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CoreQuestionComponent,
    CoreTimerComponent,
    IonButton,
    IonCard,
    IonCardContent,
    IonCardHeader,
    IonCardTitle,
    IonContent,
    IonIcon,
    IonItem,
    IonLabel,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  templateUrl: './player.html',
  styleUrl: './player.css',
})
export class AddonModQuizPlayerPage implements OnInit, OnDestroy, AddonModQuizNavigationHost {
  readonly quizId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });

  protected readonly component = AddonModQuizProvider.COMPONENT;
  protected readonly quiz = signal<AddonModQuizQuiz | undefined>(undefined);
  protected readonly attempt = signal<AddonModQuizAttempt | undefined>(undefined);
  protected readonly questions = signal<CoreQuestionRecord[]>([]);
  protected readonly previousPage = signal(NOTHING);
  protected readonly nextPage = signal(NOTHING);
  protected readonly showSummary = signal(false);
  protected readonly summaryQuestions = signal<CoreQuestionRecord[]>([]);
  protected readonly canReturn = signal(false);
  protected readonly preventSubmitMessages = signal<string[]>([]);
  protected readonly dueDateWarning = signal('');
  readonly navigation = signal<CoreQuestionRecord[]>([]);
  /** By this device's clock. */
  protected readonly endTime = signal<number | undefined>(undefined);
  protected readonly loaded = signal(false);
  protected readonly quizAborted = signal(false);
  /** The time is over, and the site doesn't know yet: nothing can be answered any more. */
  protected readonly timeIsUp = signal(false);
  /** Answers are on their way. */
  protected readonly busy = signal(false);

  /** A page of questions is on screen. */
  protected readonly showsQuestions = computed(
    () => this.questions().length > 0 && !this.showSummary() && !this.quizAborted(),
  );
  protected readonly showsTimer = computed(
    () => this.loaded() && !!this.endTime() && this.showsQuestions() && !this.timeIsUp(),
  );
  /** From a row of the summary to its question. */
  protected readonly canJump = computed(() => this.canReturn() && !this.quiz()?.isSequential && !this.timeIsUp());
  readonly currentPage = computed(() => (this.showSummary() ? undefined : this.attempt()?.currentpage));
  protected readonly moduleUrl = computed(() => {
    const quiz = this.quiz();
    return quiz && CoreSites.instance.getCurrentSite()?.createSiteUrl('/mod/quiz/view.php', { id: quiz.coursemodule });
  });

  private readonly content = viewChild.required(IonContent);
  private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('form');
  private readonly errorButton = viewChild('errorButton', { read: ElementRef<HTMLElement> });
  private readonly questionComponents = viewChildren(CoreQuestionComponent);

  private readonly sending = new AddonModQuizAnswerSending();
  protected readonly offline = this.sending.offline;
  private readonly autoSave = new AddonModQuizAutoSave(
    () => this.formElement()?.nativeElement,
    () => this.errorButton()?.nativeElement,
  );
  protected readonly autoSaveError = this.autoSave.onError();
  private readonly syncBlock = new CoreSyncPageBlock();
  private readonly siteId = CoreSites.instance.getCurrentSiteId();

  private quizAccessInfo!: AddonModQuizAccessInformation;
  private attemptAccessInfo?: AddonModQuizAttemptAccessInformation;
  /** The one to go on with. Without it a new one begins. */
  private openAttempt?: AddonModQuizAttempt;
  private quizDataLoaded = false;
  private reloadNavigaton = false;
  private timeUpCalled = false;
  /** How often the site said that there is time left. */
  private earlyEnds = 0;
  private timeUpTimer?: ReturnType<typeof setTimeout>;
  /** Filled by the access rules; the site wants it with every call. */
  private readonly preflightData: AddonModQuizPreflightData = {};
  /** Everything is handed in, or the user has agreed to go. */
  private forceLeave = false;
  private isCovered = false;
  private isDestroyed = false;
  /** The page was sent, and nobody knows whether the site got it. */
  private mayHaveArrived = false;

  constructor() {
    askBeforeLeaving({
      // Once its time is over, everything is on the device and goes to the site from there.
      hasChanges: () => !this.forceLeave && !this.timeIsUp() && this.showsQuestions(),
      canLeave: () => this.saveBeforeLeaving(),
    });
  }

  ngOnInit(): void {
    void this.start();
  }

  ngOnDestroy(): void {
    this.isDestroyed = true;
    clearTimeout(this.timeUpTimer);
    this.autoSave.cancelAutoSave();
    this.autoSave.stopCheckChangesProcess();
    this.autoSave.hideAutoSaveError();
  }

  ionViewWillLeave(): void {
    this.isCovered = true;
    const played = this.getPlayed();
    if (played && this.showsQuestions() && !this.forceLeave && !this.timeIsUp()) {
      // Another tab, or a page over this one: the user may be away for long.
      void this.autoSave.save(played);
    }
    this.autoSave.stopCheckChangesProcess();
  }

  ionViewWillEnter(): void {
    if (this.isCovered) {
      this.isCovered = false;
      void this.comeBack();
    }
  }

  protected async start(): Promise<void> {
    this.loaded.set(false);
    try {
      if (!this.quizDataLoaded) {
        await this.fetchData();
        this.quizDataLoaded = true;
      }
      if (!this.isDestroyed) {
        await this.startOrContinueAttempt();
      }
    } catch (error) {
      this.showFailure(error, 'addon.mod_quiz.errorgetquiz');
    }
    this.loaded.set(true);
  }

  private async fetchData(): Promise<void> {
    await this.syncBlock.take(AddonModQuizProvider.COMPONENT, this.quizId());
    await recallSiteClock();
    const { quiz, accessInfo, openAttempt, offline } = await readSituation(this.courseId(), this.quizId());
    this.quiz.set(quiz);
    this.quizAccessInfo = accessInfo;
    this.openAttempt = openAttempt;
    this.sending.offline.set(offline);
  }

  /** Fails never: the user hears why it didn't work. */
  private async startOrContinueAttempt(): Promise<void> {
    const quiz = this.quiz()!;
    try {
      let attempt = await this.sending.orOffline(quiz, (offline) =>
        AddonModQuizHelper.instance.getAndCheckPreflightData(
          quiz,
          this.quizAccessInfo,
          this.preflightData,
          this.openAttempt,
          offline,
          false,
          'addon.mod_quiz.startattempt',
        ),
      );
      // Its time runs: whatever fails from here on, the next try goes on with it.
      this.openAttempt = attempt;
      if (!this.offline()) {
        const kept = await this.sending.sendKept(quiz, attempt, this.preflightData);
        attempt = kept.attempt;
        if (kept.warning) {
          const alert = await CoreDomUtils.instance.showErrorModal(kept.warning);
          await alert?.onDidDismiss();
        }
        if (AddonModQuizHelper.instance.isClosed(attempt)) {
          // It was handed in without a network, and now the site knows.
          this.attempt.set(attempt);
          await this.close();
          return;
        }
      }
      this.attemptAccessInfo = await AddonModQuiz.instance.getAttemptAccessInformation(
        quiz.id,
        attempt.id,
        this.getReadOptions(),
      );
      this.attempt.set(attempt);
      await this.loadNavigation();
      if (attempt.state === AddonModQuizProvider.ATTEMPT_OVERDUE || attempt.finishedOffline) {
        await this.loadSummary();
        return;
      }
      await this.loadPage(attempt.currentpage);
      this.initTimer();
      if (quiz.allowofflineattempts && !this.offline()) {
        void CoreUtils.instance.ignoreErrors(this.keepForOffline(quiz));
      }
    } catch (error) {
      this.showFailure(error, 'addon.mod_quiz.errorgetquestions');
    }
  }

  /** Who has left doesn't want to hear of it. */
  private showFailure(error: unknown, defaultText: string): void {
    if (!this.isDestroyed) {
      void CoreDomUtils.instance.showErrorModalDefault(error, defaultText, true);
    }
  }

  /** The network may go away: from now on all pages are on the device. */
  private async keepForOffline({ coursemodule }: AddonModQuizQuiz): Promise<void> {
    const module = await CoreCourse.instance.getModule(coursemodule, this.courseId());
    await CoreCourseModulePrefetch.instance.downloadModule(module, this.courseId(), true);
  }

  private initTimer(): void {
    const endTime = this.attemptAccessInfo?.endtime;
    this.endTime.set(endTime ? toDeviceTime(endTime) : undefined);
  }

  // Pages

  /**
   * Hands in the page that is shown, and shows another one.
   *
   * @param page -1: the summary.
   * @param slot The question to scroll to.
   */
  async changePage(page: number, fromNavigation = false, slot?: number): Promise<void> {
    const current = this.currentPage();
    if (this.busy() || this.timeIsUp() || !this.mayGoTo(page, fromNavigation)) {
      return;
    }
    if (page === current) {
      this.scrollToQuestion(slot);
      return;
    }
    await this.whileBusy('core.loading', async () => {
      if (this.showsQuestions()) {
        await this.sendPage();
      }
      await (page === SUMMARY ? this.loadSummary() : this.loadPage(page));
      await this.content().scrollToTop(0);
      this.scrollToQuestion(slot);
    });
  }

  private mayGoTo(page: number, fromNavigation: boolean): boolean {
    const { currentpage } = this.attempt()!;
    if (page === SUMMARY) {
      return true;
    }
    if (this.showSummary() && !this.canReturn()) {
      return false;
    }
    const allowed = this.showSummary() ? [currentpage] : [currentpage, currentpage + 1];
    if (this.quiz()?.isSequential && !allowed.includes(page)) {
      if (fromNavigation) {
        void CoreDomUtils.instance.showToast('addon.mod_quiz.onlyinorder', true, 4000);
      }
      return false;
    }
    return true;
  }

  /** Nothing can be typed meanwhile: it would be neither in what is sent nor on the next page. */
  private async whileBusy(text: string, work: () => Promise<void>): Promise<void> {
    this.busy.set(true);
    const loading = await CoreDomUtils.instance.showModalLoading(text, true);
    const done = work();
    await CoreUtils.instance.ignoreErrors(done);
    this.busy.set(false);
    await loading.dismiss();
    await done.catch((error: unknown) => this.sendingFailed(error));
  }

  private async sendingFailed(error: unknown): Promise<void> {
    if (errorCodeOf(error) !== ALREADY_CLOSED || this.isDestroyed) {
      this.showFailure(error, 'addon.mod_quiz.errorsaveattempt');
      return;
    }
    // It was handed in somewhere else, or its time ran out there.
    await this.autoSave.forgetPage(this.attempt()!);
    const alert = await CoreDomUtils.instance.showErrorModal(error);
    await alert?.onDidDismiss();
    await this.close();
  }

  private async loadPage(page: number): Promise<void> {
    const attempt = this.attempt()!;
    const data = await AddonModQuiz.instance.getAttemptData(
      attempt.id,
      page,
      this.preflightData,
      this.getReadOptions(),
    );
    const kept = await AddonModQuizOffline.instance.getAnswers(attempt.id);
    const questions = CoreQuestion.instance.prepareQuestions(data.questions);
    if (this.isDestroyed) {
      return;
    }
    this.autoSave.stopCheckChangesProcess();
    this.autoSave.cancelAutoSave();
    this.attempt.set({ ...attempt, currentpage: page });
    this.mayHaveArrived = false;
    this.questions.set(CoreQuestion.instance.restoreAnswers(questions, kept));
    this.previousPage.set(this.quiz()?.isSequential ? NOTHING : page - 1);
    this.nextPage.set(data.nextpage);
    this.showSummary.set(false);
    this.autoSave.startCheckChangesProcess(this.getPlayed()!);
    if (!this.offline()) {
      void CoreUtils.instance.ignoreErrors(AddonModQuiz.instance.viewAttempt(attempt.id, page, this.preflightData));
    }
  }

  private async loadSummary(): Promise<void> {
    const attempt = this.attempt()!;
    const questions = await this.readSummary(attempt);
    this.autoSave.stopCheckChangesProcess();
    this.summaryQuestions.set(questions);
    this.preventSubmitMessages.set(await getPreventSubmitMessages(questions));
    this.canReturn.set(attempt.state === AddonModQuizProvider.ATTEMPT_IN_PROGRESS && !attempt.finishedOffline);
    this.dueDateWarning.set(AddonModQuizHelper.instance.getDueDateWarning(this.quiz()!, attempt));
    this.showSummary.set(true);
  }

  private async loadNavigation(): Promise<void> {
    this.navigation.set(await this.readSummary(this.attempt()!));
    this.reloadNavigaton = false;
  }

  private async readSummary({ id }: AddonModQuizAttempt): Promise<CoreQuestionRecord[]> {
    const all = await AddonModQuiz.instance.getAttemptSummary(id, this.preflightData, this.getReadOptions());
    const questions = CoreQuestion.instance.prepareQuestions(all);
    return this.offline() ? answeredOnDevice(questions, await AddonModQuizOffline.instance.getAnswers(id)) : questions;
  }

  protected scrollToQuestion(slot: number | undefined): void {
    if (slot) {
      // The page is drawn by then.
      setTimeout(() =>
        CoreDomUtils.instance.scrollToElementBySelector(this.content(), `#addon-mod_quiz-question-${slot}`),
      );
    }
  }

  protected async openNavigation(): Promise<void> {
    if (this.reloadNavigaton) {
      const loading = await CoreDomUtils.instance.showModalLoading();
      await CoreUtils.instance.ignoreErrors(this.loadNavigation());
      await loading.dismiss();
    }
    const label: string = Translate.instance.instant('addon.mod_quiz.quiznavigation');
    await openModal(AddonModQuizNavigationModalPage, { page: this }, label);
  }

  /** The page was covered, or in another tab. The attempt may have gone on elsewhere. */
  private async comeBack(): Promise<void> {
    const attempt = this.attempt();
    if (!attempt || !this.showsQuestions() || this.timeIsUp()) {
      return;
    }
    this.autoSave.startCheckChangesProcess(this.getPlayed()!);
    if (this.offline()) {
      return;
    }
    const fresh = await CoreUtils.instance.ignoreErrors(this.readQuestionsAgain());
    const checks = CoreQuestion.instance.getSequenceChecks(fresh ?? []);
    const answers = this.getAnswers();
    if (Object.values(checks).some(({ name, value }) => answers[name] && answers[name] !== value)) {
      // What was answered elsewhere is newer.
      await this.autoSave.forgetPage(attempt);
      await CoreUtils.instance.ignoreErrors(this.loadPage(attempt.currentpage));
      void CoreDomUtils.instance.showAlertTranslated('core.notice', 'addon.mod_quiz.changedelsewhere');
    } else {
      this.replaceChecks(checks);
    }
  }

  // Answers

  protected getAnswers(): CoreQuestionAnswers {
    return CoreQuestionHelper.instance.getAnswersFromForm(this.formElement()?.nativeElement);
  }

  protected prepareAnswers(): Promise<CoreQuestionAnswers> {
    const quiz = this.quiz()!;
    return this.sending.orOffline(quiz, (offline) =>
      CoreQuestionHelper.instance.prepareAnswers(
        this.questions(),
        this.getAnswers(),
        offline,
        this.component,
        quiz.coursemodule,
      ),
    );
  }

  protected userBegins(): void {
    this.autoSave.userBegins();
  }

  /**
   * Hands in the answers of the page, and with them the attempt when the user or the clock ends it.
   *
   * @param extra What a button of a question adds.
   * @returns The state of the attempt from now on.
   */
  protected async processAttempt(
    userFinish: boolean,
    timeUp: boolean,
    retrying = false,
    extra: CoreQuestionAnswers = {},
  ): Promise<string> {
    const quiz = this.quiz()!;
    const attempt = this.attempt()!;
    const answers = this.showSummary() ? {} : { ...(await this.prepareAnswers()), ...extra };
    await this.autoSave.settle();
    let state: string;
    try {
      state = await this.sending.send(quiz, attempt, answers, this.preflightData, userFinish, timeUp);
    } catch (error) {
      if (errorCodeOf(error) !== OUT_OF_SEQUENCE) {
        this.mayHaveArrived = true;
        throw error;
      }
      const isFixed = await CoreUtils.instance.promiseWorks(this.fixSequenceChecks());
      if (!isFixed || retrying) {
        throw error;
      }
      return this.processAttempt(userFinish, timeUp, true, extra);
    }
    this.markChecksAsOld();
    if (this.offline()) {
      this.autoSave.cancelAutoSave();
    } else {
      await this.autoSave.forgetPage(attempt);
    }
    this.autoSave.hideAutoSaveError();
    this.reloadNavigaton = true;
    CoreDomUtils.instance.triggerFormSubmittedEvent(this.formElement(), !this.offline(), this.siteId);
    await CoreQuestionHelper.instance.clearTmpData(this.questions(), this.component, quiz.coursemodule);
    return state;
  }

  private async sendPage(extra?: CoreQuestionAnswers): Promise<void> {
    const { currentpage } = this.attempt()!;
    await this.syncBlock.hold(this.processAttempt(false, false, false, extra));
    if (this.quiz()?.allowofflineattempts && !this.offline()) {
      // The copy for the time without a network must know what the site knows now.
      await CoreUtils.instance.ignoreErrors(this.readQuestionsAgain(currentpage));
    }
  }

  private async readQuestionsAgain(page = this.attempt()!.currentpage): Promise<CoreQuestionRecord[]> {
    const { id } = this.attempt()!;
    return (await AddonModQuiz.instance.getAttemptData(id, page, this.preflightData, this.getReadOptions())).questions;
  }

  private async fixSequenceChecks(): Promise<void> {
    this.replaceChecks(CoreQuestion.instance.getSequenceChecks(await this.readQuestionsAgain()));
  }

  /**
   * The site has taken the page, so its questions have gone on. If the next page can't be loaded, the user goes on with
   * this one, and what is changed on it must not pass for an answer to the state before.
   */
  private markChecksAsOld(): void {
    if (!this.offline()) {
      const checks = CoreQuestion.instance.getSequenceChecks(this.questions());
      Object.values(checks).forEach((check) => (check.value = UNKNOWN_CHECK));
      this.replaceChecks(checks);
    }
  }

  private replaceChecks(checks: CoreQuestionSequenceChecks): void {
    this.mayHaveArrived = false;
    this.questionComponents().forEach((question) => question.replaceSequenceCheck(checks));
  }

  protected async behaviourButtonClicked(button: CoreQuestionBehaviourButton): Promise<void> {
    if (this.busy()) {
      return;
    }
    await this.whileBusy('core.sending', async () => {
      await this.sendPage(button.answers);
      await this.loadPage(this.attempt()!.currentpage);
      const slot = /^q\d+:(\d+)_/.exec(Object.keys(button.answers)[0] ?? '')?.[1];
      this.scrollToQuestion(Number(slot));
    });
  }

  protected abortQuiz(): void {
    this.quizAborted.set(true);
    this.autoSave.stopCheckChangesProcess();
    this.autoSave.cancelAutoSave();
  }

  protected showConnectionError(event: Event): void {
    void this.autoSave.showAutoSaveError(event);
  }

  // The end

  protected async timeUp(): Promise<void> {
    if (!this.timeUpCalled) {
      this.timeUpCalled = true;
      await this.finishAttempt(false, true);
    }
  }

  protected async finishAttempt(userFinish: boolean, timeUp = false): Promise<void> {
    if (userFinish) {
      try {
        await CoreDomUtils.instance.showConfirm(Translate.instance.instant('addon.mod_quiz.confirmclose'));
      } catch {
        return;
      }
    }
    // Later tries are made quietly.
    const loading = this.timeIsUp() ? undefined : await CoreDomUtils.instance.showModalLoading('core.sending', true);
    this.busy.set(true);
    const sent = this.syncBlock.hold(this.processAttempt(userFinish, timeUp));
    await CoreUtils.instance.ignoreErrors(sent);
    // Going back would only close the overlay.
    await loading?.dismiss();
    this.busy.set(false);
    try {
      await this.afterTheEnd(await sent, timeUp);
    } catch (error) {
      await this.endFailed(error, timeUp);
    }
  }

  private async afterTheEnd(state: string, timeUp: boolean): Promise<void> {
    this.timeIsUp.set(false);
    if (timeUp && state === AddonModQuizProvider.ATTEMPT_IN_PROGRESS && !this.offline()) {
      // The site's clock counts, and it isn't there yet. With a device that is far ahead, it takes longer and longer.
      postponeSiteTime(this.attemptAccessInfo!.endtime!, Math.min(60, TIME_UP_RETRY * 2 ** this.earlyEnds++));
      this.timeUpCalled = false;
      this.initTimer();
      return;
    }
    if (state === AddonModQuizProvider.ATTEMPT_OVERDUE && timeUp) {
      this.endTime.set(undefined);
      this.attempt.update((attempt) => attempt && { ...attempt, state });
      await this.loadSummary();
      return;
    }
    if (timeUp) {
      void CoreDomUtils.instance.showToast('addon.mod_quiz.handedinintime', true, 5000);
    }
    await this.close();
  }

  private async endFailed(error: unknown, timeUp: boolean): Promise<void> {
    if (!timeUp || errorCodeOf(error) === ALREADY_CLOSED) {
      await this.sendingFailed(error);
      return;
    }
    // The answers are fixed from here on. They are on the device, and go to the site as soon as it can be reached.
    this.timeUpCalled = false;
    this.timeIsUp.set(true);
    this.autoSave.stopCheckChangesProcess();
    this.autoSave.cancelAutoSave();
    const answers = this.showSummary() ? {} : this.getAnswers();
    await AddonModQuizOffline.instance.saveAttempt(this.quiz()!, this.attempt()!, answers, { timeUp: true });
    this.timeUpTimer = setTimeout(() => void this.timeUp(), TIME_UP_RETRY * 1000);
  }

  private async close(): Promise<void> {
    this.forceLeave = true;
    if (!this.offline()) {
      const done = CoreCourse.instance.moduleMayBeDone(this.courseId(), this.quiz()!.coursemodule, this.siteId);
      void CoreUtils.instance.ignoreErrors(done);
    }
    // Going back would only close what lies over the page: the list of questions, or a question that is just leaving.
    await CoreApp.instance.closeModal();
    await (await AlertController.instance.getTop())?.dismiss(undefined, 'backdrop');
    await CoreNavigator.instance.back();
  }

  /** @returns Whether the page may close. */
  private async saveBeforeLeaving(): Promise<boolean> {
    this.busy.set(true);
    const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
    const isSent = await CoreUtils.instance.promiseWorks(this.syncBlock.hold(this.processAttempt(false, false)));
    await loading.dismiss();
    this.busy.set(false);
    if (!isSent) {
      const question: string = Translate.instance.instant('addon.mod_quiz.confirmleavequizonerror');
      await CoreDomUtils.instance.showConfirm(question);
      // What is on the device is sent later.
      CoreDomUtils.instance.triggerFormCancelledEvent(this.formElement(), this.siteId);
    }
    this.forceLeave = true;
    return true;
  }

  private getPlayed(): AddonModQuizPlayed | undefined {
    const [quiz, attempt] = [this.quiz(), this.attempt()];
    return (
      quiz &&
      attempt && {
        quiz,
        attempt,
        preflightData: this.preflightData,
        offline: this.offline,
        checksAreOld: (answers) => this.mayHaveArrived || hasUnknownChecks(answers),
        refreshChecks: () => this.fixSequenceChecks(),
      }
    );
  }

  private getReadOptions(): AddonModQuizReadOptions {
    const readingStrategy = this.offline() ? ReadingStrategy.PreferCache : ReadingStrategy.OnlyNetwork;
    return { cmId: this.quiz()?.coursemodule, readingStrategy };
  }
}

function errorCodeOf(error: unknown): string | undefined {
  return (error as { errorcode?: string } | undefined)?.errorcode;
}
