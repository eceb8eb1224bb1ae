import { NgTemplateOutlet } from '@angular/common';
import { Component, ElementRef, OnDestroy, OnInit, computed, input, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CoreOpenOutsideComponent } from '@/components/open-outside/open-outside';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreTimerComponent } from '@/components/timer/timer';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreQuestion, CoreQuestionAnswers, CoreQuestionBehaviourButton } from '@/features/question';
import { closeQuestions } from '@/guards/overlay';
import { askBeforeLeaving } from '@/services/leave-checks';
import { CoreSyncPageBlock } from '@/services/sync/page-block';
import { ignoreErrors, promiseWorks } from '@/services/utils/utils/promises';
import { errorCodeOf, isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreApp, CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { openModal } from '@/singletons/modal';
import { idParam, numberParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { AddonModQuizAttemptSummaryComponent } from '../../components/attempt-summary/attempt-summary';
import { AddonModQuizNavigationHost, AddonModQuizNavigationModalPage } from '../../components/navigation/navigation';
import { AddonModQuizQuestionsComponent, scrollToQuestion } from '../../components/questions/questions';
import { AddonModQuizProvider } from '../../services/quiz';
import { AddonModQuizHelper } from '../../services/quiz-helper';
import { AddonModQuizAttemptView, SUMMARY } from './attempt-view';
import { AddonModQuizAutoSave } from './auto-save';
import { AddonModQuizDeadline } from './deadline';
import { AddonModQuizHandIn, AddonModQuizHandInOptions } from './hand-in';
import { AddonModQuizPageAnswers } from './page-answers';
import { AddonModQuizSession, isAlreadyClosed } from './session';

/** Seconds until the end of an attempt is reported to the site again. */
const TIME_UP_RETRY = 5;

/** Where a user answers the questions of an attempt, page by page, and hands them in. */
@Component({
  selector: 'page-addon-mod-quiz-player',
  imports: [
    AddonModQuizAttemptSummaryComponent,
    AddonModQuizQuestionsComponent,
    CoreLoadingComponent,
    CoreNoticeComponent,
    CoreOpenOutsideComponent,
    CorePageHeaderComponent,
    CoreTimerComponent,
    IonButton,
    IonContent,
    IonIcon,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  templateUrl: './player.html',
  styleUrl: './player.css',
  host: { '(document:visibilitychange)': 'appIsBack()' },
})
export class AddonModQuizPlayerPage implements OnInit, OnDestroy, AddonModQuizNavigationHost {
  readonly quizId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });
  /**
   * The newest attempt that was over when the user came here; 0 if there was none. The page can open once more, after a
   * reload, by the browser's Forward or after signing in again: that must not begin a further attempt.
   */
  readonly lastClosedId = input(undefined, { transform: numberParam });

  private readonly session = new AddonModQuizSession();
  protected readonly quiz = this.session.quiz;
  protected readonly attempt = this.session.attempt;
  protected readonly offline = this.session.offline;

  protected readonly view = new AddonModQuizAttemptView(this.session);
  readonly navigation = this.view.navigation;
  readonly currentPage = this.view.currentPage;
  private readonly deadline = new AddonModQuizDeadline();
  protected readonly endTime = this.deadline.endTime;

  protected readonly loaded = signal(false);
  /** The time is over, and the site doesn't know yet: nothing can be answered any more. */
  protected readonly timeIsUp = signal(false);
  /** Answers are on their way. */
  protected readonly busy = signal(false);

  /** A page of questions is on screen. */
  protected readonly showsQuestions = computed(() => this.view.questions().length > 0 && !this.view.showSummary());
  protected readonly showsTimer = computed(
    () => this.loaded() && !!this.endTime() && this.showsQuestions() && !this.timeIsUp(),
  );
  protected readonly moduleUrl = computed(() => {
    const quiz = this.quiz();
    return quiz && CoreSites.instance.getCurrentSite()?.createSiteUrl('/mod/quiz/view.php', { id: quiz.coursemodule });
  });

  private readonly content = viewChild.required(IonContent);
  private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('form');
  private readonly errorButton = viewChild('errorButton', { read: ElementRef<HTMLElement> });
  private readonly shownQuestions = viewChild(AddonModQuizQuestionsComponent);

  private readonly answers = new AddonModQuizPageAnswers(
    this.session,
    this.formElement,
    () => this.shownQuestions()?.components() ?? [],
  );
  private readonly autoSave = new AddonModQuizAutoSave(
    this.session,
    this.answers,
    () => this.errorButton()?.nativeElement,
    (error) => this.sendingFailed(error),
    () => this.updateEndTime(),
  );
  private readonly handIn = new AddonModQuizHandIn(this.session, this.answers, this.autoSave);
  protected readonly autoSaveError = this.autoSave.onError();
  private readonly syncBlock = new CoreSyncPageBlock();
  private readonly siteId = CoreSites.instance.getCurrentSiteId();

  private timeUpCalled = false;
  private timeUpTimer?: ReturnType<typeof setTimeout>;
  private reloadNavigaton = false;
  /** What keeps the page busy. Never fails. */
  private working: Promise<unknown> = Promise.resolve();
  /** Everything is handed in, or the user has agreed to go. */
  private forceLeave = false;
  private isCovered = false;
  private isDestroyed = false;

  constructor() {
    askBeforeLeaving({
      // Once its time is over, everything is on the device and goes to the site from there.
      hasChanges: () => this.isAnswering(),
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

  /** Another tab, or a page over this one. */
  ionViewWillLeave(): void {
    this.isCovered = true;
    if (this.isAnswering()) {
      this.autoSave.pause();
    }
  }

  ionViewDidEnter(): void {
    if (this.isCovered) {
      this.isCovered = false;
      void (this.forceLeave ? this.goBack() : this.comeBack());
    }
  }

  protected appIsBack(): void {
    if (!document.hidden && !this.isCovered) {
      void this.comeBack();
    }
  }

  private isAnswering(): boolean {
    return !this.forceLeave && !this.timeIsUp() && this.showsQuestions();
  }

  // The beginning

  protected async start(): Promise<void> {
    this.loaded.set(false);
    try {
      if (!this.quiz()) {
        await this.syncBlock.take(AddonModQuizProvider.COMPONENT, this.quizId());
        if (!(await this.session.load(this.courseId(), this.quizId(), this.lastClosedId()))) {
          // A new one would begin, and perhaps be the last.
          await this.closeAfter(Translate.instance.instant('addon.mod_quiz.finishedelsewhere'));
          return;
        }
      }
      if (!this.isDestroyed) {
        await this.startOrContinueAttempt();
      }
    } catch (error) {
      this.showFailure(error, 'addon.mod_quiz.errorgetquiz');
    }
    this.loaded.set(true);
  }

  /** Fails never: the user hears why it didn't work. */
  private async startOrContinueAttempt(): Promise<void> {
    try {
      const attempt = await this.session.begin();
      if (AddonModQuizHelper.instance.isClosed(attempt)) {
        // It was handed in without a network, and now the site knows.
        await this.close();
        return;
      }
      const endTime = await this.session.readEndTime(attempt);
      this.attempt.set(attempt);
      if (attempt.state === AddonModQuizProvider.ATTEMPT_OVERDUE || attempt.finishedOffline) {
        await Promise.all([this.view.loadNavigation(), this.loadSummary()]);
        return;
      }
      // First: a page must not be there without its countdown, though the list of questions may fail.
      this.deadline.set(endTime);
      await Promise.all([this.view.loadNavigation(), this.loadPage(attempt.currentpage)]);
      void this.session.keepForOffline();
    } catch (error) {
      this.showFailure(error, 'addon.mod_quiz.errorgetquestions');
    }
  }

  /** Who has left doesn't want to hear of it, nor who is asked to sign in again. */
  private showFailure(error: unknown, defaultText: string): void {
    if (!this.isDestroyed && errorCodeOf(error) !== 'invalidtoken') {
      void CoreDomUtils.instance.showErrorModalDefault(error, defaultText, true);
    }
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
    if (this.busy() || this.timeIsUp()) {
      return;
    }
    if (!this.view.mayOpen(page)) {
      if (fromNavigation && this.quiz()?.isSequential) {
        void CoreDomUtils.instance.showToast('addon.mod_quiz.onlyinorder', true, 4000);
      }
      return;
    }
    if (page !== current) {
      await this.whileBusy('core.loading', () => this.turnTo(page)).catch((error) => this.sendingFailed(error));
    }
    if (slot) {
      scrollToQuestion(this.content(), slot);
    }
  }

  private async turnTo(page: number): Promise<void> {
    if (this.showsQuestions()) {
      await this.sendPage();
      void this.session.refreshCopy(this.session.played.attempt.currentpage);
    }
    await (page === SUMMARY ? this.loadSummary() : this.loadPage(page));
    void this.updateEndTime();
    void this.content().scrollToTop(0);
  }

  private async updateEndTime(): Promise<void> {
    const changed = await this.session.findNewEndTime(this.deadline.siteTime);
    if (changed?.endtime) {
      this.deadline.set(changed.endtime);
    }
  }

  private async loadPage(page: number): Promise<void> {
    await this.view.loadPage(page);
    this.autoSave.stopCheckChangesProcess();
    this.autoSave.cancelAutoSave();
    this.answers.begin();
    if (!this.isDestroyed) {
      this.autoSave.startCheckChangesProcess();
      this.session.viewPage(page);
    }
  }

  private async loadSummary(): Promise<void> {
    await this.view.loadSummary();
    this.autoSave.stopCheckChangesProcess();
  }

  protected async openNavigation(): Promise<void> {
    if (this.reloadNavigaton) {
      const loading = await CoreDomUtils.instance.showModalLoading();
      this.reloadNavigaton = !(await promiseWorks(this.view.loadNavigation()));
      await loading.dismiss();
    }
    const label: string = Translate.instance.instant('addon.mod_quiz.quiznavigation');
    await openModal(AddonModQuizNavigationModalPage, { page: this }, label);
  }

  /** The attempt may have gone on elsewhere meanwhile. */
  private async comeBack(): Promise<void> {
    await this.working;
    if (!this.isAnswering()) {
      return;
    }
    this.autoSave.startCheckChangesProcess();
    if (this.offline()) {
      return;
    }
    void this.updateEndTime();
    const { working } = this;
    try {
      const onSite = await this.session.readQuestionsOnSite();
      if (working !== this.working) {
        // The page is on its way to the site.
        return;
      }
      if (this.answers.areOlderThan(onSite)) {
        await this.whileBusy('core.loading', async () => {
          // What is only on the device comes back with the page.
          await this.autoSave.settle();
          await this.loadPage(this.session.played.attempt.currentpage);
        });
        void CoreDomUtils.instance.showAlertTranslated('core.notice', 'addon.mod_quiz.changedelsewhere');
        return;
      }
      this.answers.replaceChecks(CoreQuestion.instance.getSequenceChecks(onSite));
      if (this.autoSave.hasUnsaved()) {
        // They didn't reach the site when the user left.
        await this.autoSave.save();
      }
    } catch (error) {
      // Without a network the page is as it was.
      if (isAlreadyClosed(error)) {
        await this.sendingFailed(error);
      }
    }
  }

  // Answers

  protected userBegins(): void {
    this.autoSave.userBegins();
  }

  private async sendPage(extra?: CoreQuestionAnswers): Promise<void> {
    await this.processAttempt({ extra });
  }

  private async processAttempt(options: AddonModQuizHandInOptions): Promise<string> {
    const state = await this.syncBlock.hold(this.handIn.processAttempt(options));
    this.reloadNavigaton = true;
    return state;
  }

  protected async behaviourButtonClicked({ answers }: CoreQuestionBehaviourButton): Promise<void> {
    if (this.busy()) {
      return;
    }
    await this.whileBusy('core.sending', async () => {
      await this.sendPage(answers);
      await this.loadPage(this.session.played.attempt.currentpage);
    }).catch((error) => this.sendingFailed(error));
    const slot = /^q\d+:(\d+)_/.exec(Object.keys(answers)[0] ?? '')?.[1];
    scrollToQuestion(this.content(), Number(slot));
  }

  protected showConnectionError(event: Event): void {
    void this.autoSave.showAutoSaveError(event);
  }

  /**
   * One thing after the other, and nothing can be typed meanwhile: it would be neither in what is sent nor on the next
   * page.
   */
  private async whileBusy<T>(text: string, work: () => Promise<T>): Promise<T> {
    const done = this.working.then(async () => {
      this.busy.set(true);
      // The time may run out while the user is somewhere else.
      const loading = this.isCovered ? undefined : await CoreDomUtils.instance.showModalLoading(text, true);
      try {
        return await work();
      } finally {
        this.busy.set(false);
        // Going back would only close the overlay.
        await loading?.dismiss();
      }
    });
    this.working = ignoreErrors(done);
    return done;
  }

  private async sendingFailed(error: unknown): Promise<void> {
    if (!isAlreadyClosed(error) || this.isDestroyed) {
      this.showFailure(error, 'addon.mod_quiz.errorsaveattempt');
      return;
    }
    // It was handed in somewhere else, or its time ran out there. Whatever is on its way will say so too.
    if (!this.forceLeave) {
      this.forceLeave = true;
      await this.autoSave.settle();
      this.autoSave.stopCheckChangesProcess();
      this.autoSave.cancelAutoSave();
      const warning = await ignoreErrors(this.session.giveUpKept());
      await this.closeAfter(warning ?? error);
    }
  }

  // The end

  protected async timeUp(): Promise<void> {
    if (!this.timeUpCalled) {
      this.timeUpCalled = true;
      if (!this.forceLeave) {
        this.closeQuestions();
      }
      await this.finishAttempt(false, true);
    }
  }

  protected async finishAttempt(userFinish: boolean, timeUp = false): Promise<void> {
    const question: string = Translate.instance.instant('addon.mod_quiz.confirmclose');
    if (userFinish && !(await promiseWorks(CoreDomUtils.instance.showConfirm(question)))) {
      return;
    }
    try {
      const state = await this.whileBusy('core.sending', () => this.processAttempt({ finish: userFinish, timeUp }));
      await this.afterTheEnd(state, timeUp);
    } catch (error) {
      if (userFinish && errorCodeOf(error) === 'invalidtoken') {
        await this.session.keepEnd();
      }
      await (timeUp && !isAlreadyClosed(error) ? this.handInLater(error) : this.sendingFailed(error));
    }
  }

  private async afterTheEnd(state: string, timeUp: boolean): Promise<void> {
    this.timeIsUp.set(false);
    if (state === AddonModQuizProvider.ATTEMPT_IN_PROGRESS && !this.offline()) {
      if (timeUp) {
        this.timeUpCalled = false;
        const changed = await this.session.findNewEndTime(this.deadline.siteTime);
        if (changed) {
          this.deadline.set(changed.endtime);
        } else {
          this.deadline.postpone();
        }
      } else {
        // Answers from a time without the site were lost, so the user has to look at them again.
        await this.loadSummary();
      }
      return;
    }
    if (state === AddonModQuizProvider.ATTEMPT_OVERDUE && timeUp) {
      this.deadline.set(undefined);
      this.attempt.update((attempt) => attempt && { ...attempt, state });
      await this.loadSummary();
      return;
    }
    if (timeUp) {
      const text = this.offline() ? 'addon.mod_quiz.timeisup' : 'addon.mod_quiz.handedinintime';
      void CoreDomUtils.instance.showToast(text, true, 5000);
    }
    await this.close();
  }

  /** The answers are fixed from here on. They are on the device, and go to the site as soon as it can be reached. */
  private async handInLater(error: unknown): Promise<void> {
    this.timeIsUp.set(true);
    await this.handIn.keepForLater(!isWebServiceError(error));
    this.tryAgainSoon();
  }

  private tryAgainSoon(): void {
    this.timeUpTimer = setTimeout(() => void this.handInNow(), TIME_UP_RETRY * 1000);
  }

  private async handInNow(): Promise<void> {
    const state = await this.syncBlock.hold(this.handIn.sendKept());
    if (this.isDestroyed) {
      return;
    }
    if (!state) {
      this.tryAgainSoon();
      return;
    }
    if (state === AddonModQuizProvider.ATTEMPT_IN_PROGRESS && !this.view.showSummary()) {
      // There is time left, and the questions have gone on.
      await ignoreErrors(this.loadPage(this.session.played.attempt.currentpage));
    }
    await this.afterTheEnd(state, true);
  }

  /** Nobody should choose an answer, or agree to something, that doesn't count any more. */
  private closeQuestions(): void {
    if (!this.isCovered) {
      closeQuestions();
    }
  }

  private async closeAfter(error: unknown): Promise<void> {
    this.closeQuestions();
    const alert = await CoreDomUtils.instance.showErrorModal(error);
    await alert?.onDidDismiss();
    await this.close();
  }

  private async close(): Promise<void> {
    this.forceLeave = true;
    const quiz = this.quiz();
    if (quiz && !this.offline()) {
      const done = CoreCourse.instance.moduleMayBeDone(this.courseId(), quiz.coursemodule, this.siteId);
      void ignoreErrors(done);
    }
    if (this.isCovered) {
      // Going back would close what the user is at. This page goes when they come back to it.
      this.loaded.set(false);
    } else {
      await this.goBack();
    }
  }

  private async goBack(): Promise<void> {
    // The list of questions would be closed in place of the page.
    await CoreApp.instance.closeModal();
    await CoreNavigator.instance.back();
  }

  /** @returns Whether the page may close. */
  private async saveBeforeLeaving(): Promise<boolean> {
    try {
      await this.whileBusy('core.sending', () => this.sendPage());
    } catch (error) {
      // Who has to sign in again comes back to this page.
      if (errorCodeOf(error) !== 'invalidtoken') {
        await CoreDomUtils.instance.showConfirm(Translate.instance.instant('addon.mod_quiz.confirmleavequizonerror'));
      }
      // What is on the device is sent later.
      CoreDomUtils.instance.triggerFormCancelledEvent(this.formElement(), this.siteId);
    }
    this.forceLeave = true;
    return true;
  }
}
