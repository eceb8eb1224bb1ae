import { Component, DestroyRef, OnDestroy, OnInit, computed, inject, input, signal, viewChild } from '@angular/core';
import type { FormGroup } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreError } from '@/classes/errors';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreProgressBarComponent } from '@/components/progress-bar/progress-bar';
import { CoreRefusedWorkComponent } from '@/components/refused-work/refused-work';
import { CoreTimerComponent } from '@/components/timer/timer';
import { CoreCourse } from '@/core/courses/services/course';
import { askBeforeLeaving } from '@/services/leave-checks';
import { toDeviceTime } from '@/services/site-clock';
import { CoreSyncPageBlock } from '@/services/sync/page-block';
import { CoreUnsavedFields } from '@/services/unsaved/unsaved-fields';
import { ignoreErrors, promiseWorks, wait } from '@/services/utils/utils/promises';
import { errorCodeOf } from '@/services/utils/utils/ws-errors';
import { CoreApp, CoreDomUtils, CoreNavigator, CoreSites, CoreUtils } from '@/singletons/companions';
import { listenToSite } from '@/singletons/events';
import { openModal } from '@/singletons/modal';
import { idParam, numberParam, switchParam } from '@/singletons/params';
import { Network, Translate } from '@/singletons/platform';
import { AddonModLessonEndComponent } from '../../components/end-of-lesson/end-of-lesson';
import { AddonModLessonFeedbackComponent, AddonModLessonProcessData } from '../../components/feedback/feedback';
import { AddonModLessonMenuHost, AddonModLessonMenuModalPage } from '../../components/menu-modal/menu-modal';
import { AddonModLessonQuestionFormComponent } from '../../components/question-form/question-form';
import { AddonModLessonTextComponent } from '../../components/text';
import { AddonModLesson, AddonModLessonProvider } from '../../services/lesson';
import { AddonModLessonHelper } from '../../services/lesson-helper';
import {
  AddonModLessonEolData,
  AddonModLessonFormData,
  AddonModLessonLesson,
  AddonModLessonNotice,
  AddonModLessonPage,
  AddonModLessonPageData,
  AddonModLessonProcessed,
  LESSON_EOL,
} from '../../services/lesson-records';
import { AddonModLessonOffline } from '../../services/lesson-offline';
import { AddonModLessonSync } from '../../services/lesson-sync';
import type { AddonModLessonPageButton, AddonModLessonQuestion } from '../../services/question';
import { AddonModLessonSession } from './session';

/** Milliseconds until a spinner says that something takes longer. */
const PATIENCE = 150;

/** Milliseconds that somebody waits for the site's own words on a retake that ended on the device. */
const PATIENCE_AT_END = 3000;

/** A page with a question, and what stood in its form at first. */
interface ShownQuestion {
  question: AddonModLessonQuestion;
  form: FormGroup;
  atFirst: unknown;
}

/** What was chosen or typed, and isn't sent yet. */
interface UnsentAnswer {
  retake: number;
  pageId: number;
  values: Record<string, unknown>;
}

/** Where a user plays a lesson, page by page, to its end, and looks through it afterwards. */
@Component({
  selector: 'page-addon-mod-lesson-player',
  imports: [
    AddonModLessonEndComponent,
    AddonModLessonFeedbackComponent,
    AddonModLessonQuestionFormComponent,
    AddonModLessonTextComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreNoticeComponent,
    CorePageHeaderComponent,
    CoreProgressBarComponent,
    CoreRefusedWorkComponent,
    CoreTimerComponent,
    IonButton,
    IonCard,
    IonContent,
    IonIcon,
    TranslatePipe,
  ],
  templateUrl: './player.html',
  styleUrl: './player.css',
})
export class AddonModLessonPlayerPage implements OnInit, OnDestroy, AddonModLessonMenuHost {
  readonly lessonId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });
  /** Goes on where the user left, instead of at the first page. */
  readonly continueLast = input(false, { transform: (value: unknown) => !!switchParam(value) });
  /** The page with which the review of the last retake begins. */
  readonly reviewPage = input(undefined, { transform: numberParam });

  readonly component = AddonModLessonProvider.COMPONENT;
  protected readonly LESSON_EOL = LESSON_EOL;
  private session!: AddonModLessonSession;
  /** Set also when a phone that is short of memory has closed the page, and loads it again. */
  private hasBegun = CoreNavigator.instance.getRecords<{ hasBegun: boolean }>().hasBegun;

  readonly lesson = signal<AddonModLessonLesson | undefined>(undefined);
  protected readonly title = computed(() => this.lesson()?.name ?? Translate.instance.instant('core.mod_lesson'));
  protected readonly loaded = signal(false);
  protected readonly failure = signal<unknown>(undefined);
  protected readonly messages = signal<readonly AddonModLessonNotice[]>([]);
  /** By this device's clock. */
  protected readonly endTime = signal<number | undefined>(undefined);
  protected readonly retake = signal(0);
  protected readonly canManage = signal(false);

  protected readonly pageData = signal<AddonModLessonPageData | undefined>(undefined);
  protected readonly pageContent = signal('');
  protected readonly pageButtons = signal<readonly AddonModLessonPageButton[]>([]);
  /** A list, so that each question gets a form of its own. */
  protected readonly questions = signal<readonly ShownQuestion[]>([]);
  protected readonly processData = signal<AddonModLessonProcessData | undefined>(undefined);
  readonly eolData = signal<AddonModLessonEolData | undefined>(undefined);
  protected readonly review = signal(false);

  readonly currentPage = signal(0);
  /** A retake that has ended can only be looked through. */
  private readonly isOver = computed(() => !!this.eolData() && !this.review());
  private readonly hasMenu = signal(false);
  readonly displayMenu = computed(() => this.hasMenu() && !this.isOver());
  readonly loadingMenu = signal(false);
  readonly lessonPages = signal<readonly AddonModLessonPage[]>([]);
  readonly mediaFile = computed<CoreWSFileRecord | undefined>(() => this.lesson()?.mediafiles?.[0]);

  protected readonly showsPage = computed(() => !this.eolData() && !this.processData());
  protected readonly isSlideshow = computed(() => !!this.lesson()?.slideshow);
  protected readonly lessonWidth = computed(() => sizeOf(this.isSlideshow() && this.lesson()?.width));
  protected readonly lessonHeight = computed(() => sizeOf(this.isSlideshow() && this.lesson()?.height));

  private readonly content = viewChild.required(IonContent);
  private readonly questionForm = viewChild(AddonModLessonQuestionFormComponent);
  private readonly syncBlock = new CoreSyncPageBlock();
  private readonly siteId = CoreSites.instance.getCurrentSiteId();

  private forceLeave = false;
  /** The end as the site described it: a review comes back to it. */
  private end?: AddonModLessonEolData;
  /** What was sent from the page on screen, though it is no answer yet. */
  private unfinished?: Record<string, unknown>;
  private readonly unsentAnswer = signal<UnsentAnswer | undefined>(undefined);
  private readonly unsent = new CoreUnsavedFields<UnsentAnswer>(
    () => `AddonModLessonAnswer#${this.lessonId()}`,
    () => this.unsentAnswer(),
  );
  /** It stood there when the app was closed, or the session ended. */
  private leftAnswer?: UnsentAnswer;
  private isBusy = false;
  /** What keeps the page busy. Never fails. */
  private working: Promise<void> = Promise.resolve();
  private isDestroyed = false;

  constructor() {
    askBeforeLeaving({
      // An answer on its way is no loss, unless it comes back.
      hasChanges: () => (this.isBusy ? this.untilFree().then(() => this.mayLose()) : this.mayLose()),
      isInDrafts: () => true,
      question: () => (this.endsWhenLeft() ? Translate.instance.instant('addon.mod_lesson.confirmleave') : undefined),
      discard: () => {
        this.tellFormCancelled();
        this.unsent.end();
        this.forceLeave = true;
      },
    });
    const changes = Network.instance.onChange().subscribe(() => void this.sendWaiting());
    inject(DestroyRef).onDestroy(() => changes.unsubscribe());
    listenToSite<{ lessonId: number }>(
      AddonModLessonSync.instance.autoSynced,
      ({ lessonId }) => lessonId === this.lessonId() && void this.showOutcome(),
    );
  }

  ngOnInit(): void {
    void this.start();
  }

  ngOnDestroy(): void {
    this.isDestroyed = true;
    // The draft of an answer that nobody has given up is needed when the page opens again.
    if (!this.forceLeave && !this.hasChangedAnswer()) {
      this.tellFormCancelled();
    }
  }

  protected async start(): Promise<void> {
    this.loaded.set(false);
    this.failure.set(undefined);
    this.session = new AddonModLessonSession();
    try {
      // What waits goes first, so that the retake can go on on the site.
      const { end } = await this.sendOlder();
      await this.syncBlock.take(AddonModLessonProvider.COMPONENT, this.lessonId());
      await this.session.open(this.courseId(), this.lessonId());
      if (this.isDestroyed) {
        // Its time would run, perhaps in the account that is open by now.
        return;
      }
      this.canManage.set(this.session.access.canmanage);
      this.lesson.set(this.session.lesson);
      const reviewPage = this.reviewPage();
      if (reviewPage) {
        await this.beginReview(reviewPage);
      } else if (end) {
        this.showEndOf(end);
      } else if (this.hasBegun && !(await this.session.isUnderWay())) {
        // It had ended. Nobody has asked for another one.
        this.forceLeave = true;
        await CoreNavigator.instance.back();
        return;
      } else {
        this.leftAnswer = await this.unsent.restore();
        // The device keeps it until its page is there: that may take long, or fail.
        this.unsentAnswer.set(this.leftAnswer);
        const { pageId, messages } = await this.session.begin(this.hasBegun || this.continueLast());
        this.hasBegun = true;
        CoreNavigator.instance.addRecords({ hasBegun: true });
        void ignoreErrors(AddonModLessonSync.instance.forgetRetakeToReview(this.lessonId(), this.siteId));
        this.retake.set(this.session.retake + 1);
        const { endTime } = this.session;
        this.endTime.set(endTime ? toDeviceTime(endTime) : undefined);
        await this.showPage(pageId, messages);
      }
    } catch (error) {
      this.failure.set(error);
    }
    this.loaded.set(true);
  }

  // Pages

  /**
   * Shows a page, or the end of the lesson.
   *
   * @param isNext The page follows from the one on screen, as its feedback says. Otherwise the user jumps to it, and may
   * have changed an answer.
   */
  async changePage(pageId: number, isNext = false): Promise<void> {
    if (!isNext) {
      // The menu can be open while a page still comes, or while the time runs out.
      await this.untilFree();
      if ((this.hasChangedAnswer() && !(await this.confirmLoss())) || this.isOver()) {
        return;
      }
    }
    await this.whileLoading(() => this.showPage(pageId), 'core.course.errorgetmodule');
  }

  protected buttonClicked(data: AddonModLessonFormData): void {
    void this.whileLoading(() => this.processPage(data), 'core.course.errorgetmodule');
  }

  protected async submitQuestion(event: Event, shown: ShownQuestion): Promise<void> {
    event.preventDefault();
    event.stopPropagation();
    const data = AddonModLessonHelper.instance.prepareQuestionData(shown.question, shown.form.getRawValue());
    await this.whileLoading(() => this.processPage(data, true), 'core.course.errorgetmodule');
  }

  protected async reviewLesson(pageId: number): Promise<void> {
    await this.whileLoading(() => this.beginReview(pageId), 'core.course.errorgetmodule');
  }

  private async beginReview(pageId: number): Promise<void> {
    await this.session.beginReview();
    this.review.set(true);
    this.endTime.set(undefined);
    await this.showPage(pageId);
  }

  private async processPage(data: AddonModLessonFormData, fromForm = false): Promise<void> {
    const processed = await this.send(data, fromForm);
    this.unfinished = processed.noanswer ? this.questions()[0]?.form.getRawValue() : undefined;
    this.messages.set(processed.messages);
    if (processed.nodefaultresponse || processed.inmediatejump) {
      await this.showPage(processed.newpageid, processed.messages);
    } else {
      this.questions.set([]);
      this.unsentAnswer.set(undefined);
      this.processData.set({ ...processed, buttons: this.getWaysOn(processed) });
      void this.content().scrollToTop(0);
    }
  }

  private async send(data: AddonModLessonFormData, fromForm: boolean): Promise<AddonModLessonProcessed> {
    const processed = await this.syncBlock.hold(this.session.process(this.currentPage(), data));
    if (fromForm && !processed.noanswer) {
      // The draft of an essay ends with it, as long as the form is there.
      const isOnline = !this.session.offline();
      CoreDomUtils.instance.triggerFormSubmittedEvent(this.questionForm()?.form(), isOnline, this.siteId);
    }
    return processed;
  }

  /** After a wrong answer the question may be offered again. */
  private getWaysOn(processed: AddonModLessonProcessed): AddonModLessonProcessData['buttons'] {
    const { correctanswer, noanswer, isessayquestion, maxattemptsreached, reviewmode, newpageid } = processed;
    const current = this.currentPage();
    const isWrong = !correctanswer && !noanswer && !isessayquestion && !reviewmode;
    const mayTryAgain = isWrong && !maxattemptsreached && (!!this.lesson()?.review || newpageid === current);
    if (!mayTryAgain) {
      return [{ label: 'addon.mod_lesson.continue', pageId: newpageid }];
    }
    return [
      { label: 'addon.mod_lesson.tryagain', pageId: current },
      ...(newpageid === current ? [] : [{ label: 'addon.mod_lesson.nextquestion', pageId: newpageid }]),
    ];
  }

  /** @param messages What led here has said them. Those about a question stay when it comes again. */
  private async showPage(
    pageId: number,
    messages: readonly AddonModLessonNotice[] = pageId === this.currentPage() ? this.messages() : [],
  ): Promise<void> {
    if (pageId === LESSON_EOL) {
      await this.showEnd(false);
      return;
    }
    const data = await this.session.readPage(pageId);
    if (!data.page || data.newpageid === LESSON_EOL) {
      await this.showEnd(false);
      return;
    }
    const helper = AddonModLessonHelper.instance;
    this.unsentAnswer.set(undefined);
    if (data.page.type === 0) {
      const { question, form } = helper.getQuestion(data);
      const shown = { question, form, atFirst: structuredClone(form.getRawValue()) };
      this.questions.set([shown]);
      this.keepAnswer(shown, data.newpageid);
      if (this.unfinished && data.newpageid === this.currentPage()) {
        form.patchValue(this.unfinished);
      }
      this.unfinished = undefined;
      this.pageButtons.set([]);
    } else {
      this.questions.set([]);
      this.pageButtons.set(helper.getPageButtons(data));
    }
    this.pageContent.set(helper.getPageContents(data));
    this.pageData.set(data);
    this.currentPage.set(data.newpageid);
    this.hasMenu.set(data.displaymenu);
    this.messages.set([...messages, ...data.messages]);
    this.processData.set(undefined);
    this.eolData.set(undefined);
    void this.content().scrollToTop(0);
    if (data.displaymenu && !this.lessonPages().length) {
      void this.loadMenu();
    }
  }

  /** Essays are kept by their editor. */
  private keepAnswer(shown: ShownQuestion, pageId: number): void {
    if (this.review() || shown.question.template === 'essay') {
      return;
    }
    const { retake } = this.session;
    const { form } = shown;
    form.valueChanges.subscribe(() => {
      this.unsentAnswer.set(isChanged(shown) ? { retake, pageId, values: form.getRawValue() } : undefined);
    });
    if (this.leftAnswer?.retake === retake && this.leftAnswer.pageId === pageId) {
      form.patchValue(this.leftAnswer.values);
    }
    this.leftAnswer = undefined;
  }

  // The end

  protected async timeUp(): Promise<void> {
    this.endTime.set(undefined);
    // The last answer counts, if it was on its way, and may end the lesson itself.
    await this.untilFree();
    if (!this.isOver()) {
      await this.whileLoading(async () => {
        const keepAnswer = await this.sendLastAnswer();
        await this.finishRetake(true);
        await keepAnswer?.();
      }, 'addon.mod_lesson.errorfinishing');
    }
    if (this.isOver()) {
      this.messages.set([{ message: Translate.instance.instant('core.timesup') }]);
    }
  }

  /**
   * What was chosen or written when the time ran out.
   *
   * @returns If the site finds it too late: what keeps it for the user to read, once its form is gone.
   */
  private async sendLastAnswer(): Promise<(() => Promise<unknown>) | undefined> {
    const [shown] = this.questions();
    if (!shown || !this.hasChangedAnswer()) {
      return undefined;
    }
    const pageId = this.currentPage();
    const data = AddonModLessonHelper.instance.prepareQuestionData(shown.question, shown.form.getRawValue());
    try {
      await this.send(data, true);
      return undefined;
    } catch (error) {
      return () => ignoreErrors(this.session.keepNotTaken(pageId, data, error));
    }
  }

  private async showEnd(outOfTime: boolean): Promise<void> {
    if (this.review() && this.end) {
      this.showEndOf(this.end);
    } else {
      await this.finishRetake(outOfTime);
    }
  }

  private async finishRetake(outOfTime: boolean): Promise<void> {
    const data = await this.syncBlock.hold(this.session.finish(outOfTime));
    this.endTime.set(undefined);
    this.messages.set([]);
    this.showEndOf(data);
    if (this.session.offline()) {
      // Where the site is there again, it says at once how the retake went.
      await Promise.race([this.sendWaiting(), wait(PATIENCE_AT_END)]);
    } else if (!this.review()) {
      void ignoreErrors(CoreCourse.instance.moduleMayBeDone(this.courseId(), this.lesson()!.coursemodule, this.siteId));
    }
  }

  private showEndOf(data: AddonModLessonEolData): void {
    this.end = data;
    this.questions.set([]);
    this.unsentAnswer.set(undefined);
    this.processData.set(undefined);
    this.eolData.set(data);
    void this.content().scrollToTop(0);
  }

  // Without the site

  private async sendOlder(): Promise<{ end?: AddonModLessonEolData }> {
    const sync = AddonModLessonSync.instance;
    const result = await ignoreErrors(sync.syncIfNeeded(this.lessonId(), this.siteId));
    return result ? sync.getOutcome(this.lessonId(), this.siteId) : {};
  }

  /** What was done without the site goes there as soon as it can be reached: the time of a retake runs there too. */
  private async sendWaiting(): Promise<void> {
    if (!this.session.offline() || !CoreApp.instance.isOnline() || this.isDestroyed) {
      return;
    }
    const lessonId = this.lessonId();
    this.syncBlock.release();
    const sending = AddonModLessonSync.instance.sync(lessonId, this.siteId);
    if (!this.isOver()) {
      void this.syncBlock.take(AddonModLessonProvider.COMPONENT, lessonId);
    }
    await ignoreErrors(sending);
  }

  /** What waited has been sent, from here or by itself: what became of it takes the place of what the device thought. */
  private async showOutcome(): Promise<void> {
    const session = this.session as AddonModLessonSession | undefined;
    if (!session?.offline() || session.conflict) {
      return;
    }
    const { conflict, refusal, end } = AddonModLessonSync.instance.getOutcome(this.lessonId(), this.siteId);
    const problem = conflict ?? refusal;
    if (problem !== undefined) {
      session.conflict = new CoreError(problem);
      this.failure.set(session.conflict);
      this.endTime.set(undefined);
      if (!this.hasChangedAnswer()) {
        this.messages.set([]);
        this.pageData.set(undefined);
        this.processData.set(undefined);
        this.eolData.set(undefined);
      }
      void this.content().scrollToTop(0);
      return;
    }
    const { offline, ...shown } = this.eolData() ?? {};
    if (offline && !(await AddonModLessonOffline.instance.getRetake(this.lessonId(), this.siteId))) {
      // Where only the site's answer was lost, the device's own count is all there is.
      this.showEndOf(end ?? shown);
    }
  }

  // The menu

  protected openMenu(): void {
    const label: string = Translate.instance.instant('addon.mod_lesson.lessonmenu');
    void openModal(AddonModLessonMenuModalPage, { page: this }, label);
  }

  private async loadMenu(): Promise<void> {
    this.loadingMenu.set(true);
    this.lessonPages.set((await ignoreErrors(AddonModLesson.instance.getPages(this.session.lesson))) ?? []);
    this.loadingMenu.set(false);
  }

  // Leaving

  ionViewWillLeave(): void {
    void CoreApp.instance.closeModal();
  }

  private hasChangedAnswer(): boolean {
    const [shown] = this.showsPage() ? this.questions() : [];
    return !!shown && isChanged(shown);
  }

  private mayLose(): boolean {
    return !this.forceLeave && (this.hasChangedAnswer() || this.endsWhenLeft());
  }

  /** Who leaves such a lesson can neither go on nor begin again. */
  private endsWhenLeft(): boolean {
    const { timelimit, retake: mayRetake } = this.lesson() ?? {};
    const isPlaying = !!this.pageData() && !this.eolData() && !this.review() && !this.failure();
    return isPlaying && !!timelimit && !mayRetake && !this.canManage();
  }

  private async confirmLoss(): Promise<boolean> {
    const question: string = Translate.instance.instant('core.confirmcanceledit');
    if (!(await promiseWorks(CoreDomUtils.instance.showConfirm(question)))) {
      return false;
    }
    this.tellFormCancelled();
    return true;
  }

  private tellFormCancelled(): void {
    CoreDomUtils.instance.triggerFormCancelledEvent(this.questionForm()?.form(), this.siteId);
  }

  /**
   * One thing after the other. What was on screen stays there when it fails, with all that was typed, and for the moment
   * in which a quick answer comes: pages shouldn't flicker.
   */
  private async whileLoading(work: () => Promise<void>, defaultText: string): Promise<void> {
    if (this.isBusy) {
      return;
    }
    this.isBusy = true;
    const done = Promise.withResolvers<void>();
    this.working = done.promise;
    const spinner = setTimeout(() => this.loaded.set(false), PATIENCE);
    try {
      await work();
    } catch (error) {
      this.tellFailure(error, defaultText);
    }
    clearTimeout(spinner);
    this.loaded.set(true);
    this.isBusy = false;
    done.resolve();
    void this.sendWaiting();
  }

  private async untilFree(): Promise<void> {
    while (this.isBusy) {
      await this.working;
    }
  }

  /** Who has left doesn't want to hear of it, nor who is asked to sign in again. */
  private tellFailure(error: unknown, defaultText: string): void {
    if (!this.isDestroyed && errorCodeOf(error) !== 'invalidtoken') {
      void CoreDomUtils.instance.showErrorModalDefault(error, defaultText, true);
    }
  }
}

function isChanged({ form, atFirst }: ShownQuestion): boolean {
  return !CoreUtils.instance.basicLeftCompare(form.getRawValue(), atFirst, 3);
}

const sizeOf = (pixels: number | false | undefined): string | undefined => (pixels ? `${pixels}px` : undefined);
