/*
 * Takes a user through a feedback page by page, sends the answers of a page when it is left, and
 * shows the completion when the last one is done. `load` first sends what waits on the device,
 * then shows either a response already submitted or the page to resume at; a preview skips this
 * and lists the questions together. `gotoPage` sends the current page, and its outcome leads to
 * `showPage`, to `complete` or back to the same page. The items signal holds the answers, while
 * `shown` and the draft keep track of what changed since the page was displayed.
 */
import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  DestroyRef,
  ElementRef,
  Injector,
  OnInit,
  afterNextRender,
  computed,
  inject,
  input,
  signal,
  viewChild,
} from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreRecaptchaComponent } from '@/components/recaptcha/recaptcha';
import { CoreContentLinksHelper } from '@/core/content-links/services/helper';
import { CoreCourseHelper } from '@/core/courses/services/course-helper';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CorePlainNamePipe } from '@/pipes/plain-name';
import { askBeforeLeaving } from '@/services/leave-checks';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import type { CoreSyncResult } from '@/services/sync/feature-sync';
import { CoreTextDraft } from '@/services/unsaved/drafts';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreApp, CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreEvents, listenToSite } from '@/singletons/events';
import { idParam, switchParam } from '@/singletons/params';
import { Network, Translate } from '@/singletons/platform';
import { AddonModFeedbackItemComponent } from '../../components/item/item';
import { AddonModFeedback, AddonModFeedbackOutcome, AddonModFeedbackProvider } from '../../services/feedback';
import { AddonModFeedbackHelper } from '../../services/feedback-helper';
import { AddonModFeedbackFormItem, answerOf } from '../../services/feedback-items';
import { AddonModFeedbackOffline } from '../../services/feedback-offline';
import type { AddonModFeedbackAccessInfo, AddonModFeedbackRecord } from '../../services/feedback-records';
import { AddonModFeedbackSync } from '../../services/feedback-sync';

/** What `AddonModFeedbackProvider.FORM_SUBMITTED` carries. */
export interface AddonModFeedbackFormSubmittedData {
  feedbackId: number;
  /** Where the user wants to go on. */
  tab: 'overview' | 'analysis';
  /** The site hears of it later. */
  offline: boolean;
}

/** What the page finds when it is loaded again. */
interface PageRecords {
  /**
   * Written by `gotoPage` as soon as the answers are stored, and set back to false when sending
   * fails.
   */
  isSubmitted: boolean;
}

/** Where a feedback is answered page by page, or only looked through. */
@Component({
  selector: 'page-addon-mod-feedback-form',
  imports: [
    AddonModFeedbackItemComponent,
    CoreFormatTextDirective,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreNoticeComponent,
    CorePageHeaderComponent,
    CorePlainNamePipe,
    CoreRecaptchaComponent,
    FormsModule,
    IonButton,
    IonCard,
    IonCheckbox,
    IonContent,
    IonIcon,
    IonInput,
    IonItem,
    IonRadio,
    IonRadioGroup,
    IonSelect,
    IonSelectOption,
    IonTextarea,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  templateUrl: './form.html',
  styleUrl: './form.css',
})
export class AddonModFeedbackFormPage implements OnInit {
  readonly cmId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });
  readonly preview = input(false, { transform: (value: unknown) => !!switchParam(value) });

  protected readonly component = AddonModFeedbackProvider.COMPONENT;
  protected readonly feedback = signal<AddonModFeedbackRecord | undefined>(undefined);
  protected readonly access = signal<AddonModFeedbackAccessInfo | undefined>(undefined);
  protected readonly title = computed(() => this.feedback()?.name);
  protected readonly items = signal<readonly AddonModFeedbackFormItem[]>([]);
  protected readonly hasPrevPage = signal(false);
  protected readonly hasNextPage = signal(false);
  /**
   * Also tells the sync listener in the constructor whether `load` is still at work.
   */
  protected readonly feedbackLoaded = signal(false);
  protected readonly failure = signal<unknown>(undefined);
  protected readonly offline = signal(!CoreApp.instance.isOnline());

  protected readonly completed = signal(false);
  protected readonly completedOffline = signal(false);
  protected readonly completionPageContents = signal('');
  /**
   * Where `continue` goes. While it is empty, `continue` opens the course instead.
   */
  private siteAfterSubmit = '';
  /**
   * Stays undefined until a response is complete, which keeps `tellSubmitted` silent for users who
   * leave earlier.
   */
  private submitted?: AddonModFeedbackFormSubmittedData['tab'];

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  private readonly content = viewChild.required(IonContent);
  /**
   * Taken once, so the draft and the way back to the course keep to the site on which the page was
   * opened.
   */
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  /**
   * Read when the page is created; what `gotoPage` records later doesn't change it, but counts
   * when the page is created anew.
   */
  private readonly wasSubmitted = !!CoreNavigator.instance.getRecords<PageRecords>().isSubmitted;
  private page = 0;
  /** The answers with which the page was shown. */
  private shown = '';
  /** What is written on a page isn't lost when the app ends before it is left. */
  private readonly draft = new CoreTextDraft(this.siteId, {
    // The draft stores the same JSON that `getAnswers` compares with `shown`, and `fillIn` is its
    // reverse: a change of format must be made in both.
    text: () => this.getAnswers(),
    write: (text) => this.fillIn(JSON.parse(text) as Record<string, string>),
  });

  constructor() {
    // Answers are compared as text, so an answer that was changed and then changed back doesn't
    // count. A preview has nothing to lose.
    askBeforeLeaving({
      hasChanges: () => !this.preview() && this.getAnswers() !== this.shown,
      discard: () => this.draft.end(),
    });
    // `warnings: [warning]` takes the first warning, which is undefined when the list is empty.
    listenToSite<CoreSyncResult & { feedbackId: number }>(
      AddonModFeedbackSync.instance.autoSynced,
      ({ feedbackId, warnings: [warning] }) => {
        // While it loads, the form sends what waits by itself.
        if (feedbackId !== this.feedback()?.id || this.preview() || !this.feedbackLoaded()) {
          return;
        }
        // The note that the response still waits goes away once a sync ends without a warning.
        // With a warning it stays, and a response that had already reached the site isn't turned
        // into a waiting one.
        if (this.completed()) {
          this.completedOffline.update((isWaiting) => isWaiting && !!warning);
        } else if (warning) {
          // The site didn't take earlier pages: the form goes on there.
          void CoreDomUtils.instance.showErrorModal(warning);
          void this.load();
        }
      },
    );
    const changes = Network.instance.onChange().subscribe(() => this.offline.set(!CoreApp.instance.isOnline()));
    // The draft is saved while the items still hold the answers. The event goes out at the end of
    // the page's life, so it tells the last known tab and offline state.
    inject(DestroyRef).onDestroy(() => {
      changes.unsubscribe();
      this.draft.saveNow();
      this.tellSubmitted();
    });
  }

  ngOnInit(): void {
    void this.load();
  }

  /**
   * Runs at the start and again when the site turns out to be at another page. Errors end up in
   * `failure` rather than being thrown, so callers needn't catch them.
   */
  protected async load(): Promise<void> {
    this.feedbackLoaded.set(false);
    this.failure.set(undefined);
    const options = this.getOptions();
    try {
      const feedback = await AddonModFeedback.instance.getFeedbackByModule(this.courseId(), this.cmId());
      this.feedback.set(feedback);
      const [access, { items }] = await Promise.all([
        AddonModFeedback.instance.getAccessRights(feedback.id, options),
        // For all pages: the network may go while the first one is answered.
        AddonModFeedback.instance.getItems(feedback.id, options),
      ]);
      this.access.set(access);
      // Questions of the whole feedback appear in one list, and neither sync nor draft is started.
      if (this.preview()) {
        this.items.set(items.map((item) => AddonModFeedbackHelper.instance.getItemForm(item, false)));
      } else {
        // What waits on the device belongs to this response.
        const sent = await ignoreErrors(AddonModFeedbackSync.instance.syncIfNeeded(feedback.id));
        if (sent?.warnings.length) {
          void CoreDomUtils.instance.showErrorModal(sent.warnings[0]);
        }
        // A submitted response takes precedence over the form. Where there is no page to resume,
        // the form starts at page 0.
        if (!(await this.showSubmitted(feedback))) {
          await this.showPage((await AddonModFeedback.instance.getPageToResume(feedback.id, options)) ?? 0);
        }
      }
    } catch (error) {
      this.failure.set(error);
    }
    // Reached after a failure too, since the error was caught above; otherwise the page would go
    // on loading and the failure would stay hidden.
    this.feedbackLoaded.set(true);
  }

  /** Leaves the page on show; forward from the last one, the response is complete. */
  protected async gotoPage(goPrevious: boolean): Promise<void> {
    // The buttons that lead here need a loaded form, so the feedback is taken as present.
    const feedback = this.feedback()!;
    const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
    try {
      const outcome = await AddonModFeedback.instance.sendFormPage(feedback.id, this.page, this.items(), goPrevious, {
        cmId: this.cmId(),
        courseId: this.courseId(),
        stored: (isSubmitted) => {
          // Else it would stand in the form again, should the app end before the site has answered.
          this.draft.end();
          CoreNavigator.instance.addRecords({ isSubmitted } satisfies PageRecords);
        },
      });
      // Refused answers keep the user on the same page. The items are copied because a signal
      // notifies its readers only of a new value, and marks set on the old objects would go
      // unseen. The `finally` block still closes the loading window.
      if (outcome.isRefused) {
        // They are marked now.
        this.items.update((items) => items.map((item) => ({ ...item })));
        this.scrollToMark();
        return;
      }
      // What was sent is no longer a change, so leaving while the next page loads asks nothing.
      this.shown = this.getAnswers();
      // Compared with undefined and not tested for truth, since 0 is a valid page: going back from
      // page 1 may lead there.
      await (outcome.page === undefined ? this.complete(outcome) : this.showPage(outcome.page));
      if (outcome.needsNetwork) {
        void CoreDomUtils.instance.showAlert(
          undefined,
          Translate.instance.instant('addon.mod_feedback.submitneedsnetwork'),
        );
      }
    } catch (error) {
      // Takes back what `stored` may have recorded: otherwise a page created anew would report a
      // response that didn't get through.
      CoreNavigator.instance.addRecords({ isSubmitted: false } satisfies PageRecords);
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.mod_feedback.errorsending', true);
      // Whoever proved to be a person must do so again.
      this.items.update((items) => items.map((item) => (item.template === 'captcha' ? { ...item, value: '' } : item)));
      // `stored` may have ended the draft before the failure, so it is begun again and told of the
      // answers still in the form.
      this.draft.begin(this.shown);
      this.draft.changed();
      // If the user is on page 2 and the site would resume at page 1, the form is loaded again
      // from there. When this can't be found out, as without a network, the form stays as it is.
      if (await ignoreErrors(this.isPageOutdated(feedback.id))) {
        await this.load();
      }
    } finally {
      await loading.dismiss();
    }
  }

  protected showAnalysis(): void {
    // Replaces the "overview" set by `complete`, so the event sent on leaving names the analysis
    // tab.
    this.submitted = 'analysis';
    const place = { cmId: this.cmId(), courseId: this.courseId() };
    void AddonModFeedbackHelper.instance.openFeature('analysis', place);
  }

  protected async continue(): Promise<void> {
    if (!this.siteAfterSubmit) {
      await CoreCourseHelper.instance.getAndOpenCourse(this.courseId(), {}, this.siteId);
      return;
    }
    const loading = await CoreDomUtils.instance.showModalLoading();
    try {
      // The app gets the first chance to open the address itself; the browser is used for a link
      // it doesn't handle.
      if (!(await CoreContentLinksHelper.instance.handleLink(this.siteAfterSubmit))) {
        await CoreSites.instance.getCurrentSite()?.openInBrowserWithAutoLoginIfSameSite(this.siteAfterSubmit);
      }
    } catch {
      // The response has arrived. The user can still go back by hand.
    } finally {
      await loading.dismiss();
    }
  }

  protected answered(): void {
    this.draft.changed();
  }

  /**
   * Switches the page from the form to the completion view. The visible state is set before the
   * requests, so the view doesn't wait for the network.
   */
  private async complete(
    outcome: Pick<AddonModFeedbackOutcome, 'completedOffline' | 'completionPageContents' | 'siteAfterSubmit'>,
  ): Promise<void> {
    this.submitted = 'overview';
    this.siteAfterSubmit = outcome.siteAfterSubmit;
    this.completionPageContents.set(outcome.completionPageContents);
    this.completedOffline.set(outcome.completedOffline);
    this.completed.set(true);
    this.hasPrevPage.set(false);
    // There is always something to go on to: the site's next page, or the course.
    this.hasNextPage.set(true);
    // Without items `getAnswers` gives "{}", and `shown` is set to the same, so leaving a
    // completed form raises no question.
    this.items.set([]);
    this.shown = this.getAnswers();
    // Some show what the others said only to who has answered. And another response begins empty, also offline.
    const { id } = this.feedback()!;
    // Just the access rights are taken from the results. If they can't be read, the ones known
    // before stay in place.
    const [access] = await Promise.all([
      ignoreErrors(AddonModFeedback.instance.getAccessRights(id, this.getOptions())),
      AddonModFeedback.instance.getAnswers(id, this.getOptions()),
    ]);
    this.access.update((before) => access ?? before);
  }

  /**
   * Says what became of a response that was submitted here before the page was loaded again, as when the session had
   * ended meanwhile: an empty form would be filled in a second time.
   */
  private async showSubmitted({ id, multiple_submit }: AddonModFeedbackRecord): Promise<boolean> {
    // Two cases count as submitted: the response was submitted here before and nothing of it is
    // stored any more, or one waits on the device and the feedback takes a single response. With
    // one waiting and several allowed, the result is false and the form opens for another
    // response, unless the first case applies.
    const isWaiting = await AddonModFeedbackOffline.instance.isSubmitted(id);
    const wasSubmitted = this.wasSubmitted && !(await AddonModFeedbackOffline.instance.getResponse(id));
    if (!wasSubmitted && (!isWaiting || multiple_submit)) {
      return false;
    }
    // The site's completion text and next page weren't kept, so `continue` will lead to the
    // course.
    await this.complete({ completedOffline: isWaiting, completionPageContents: '', siteAfterSubmit: '' });
    return true;
  }

  /** Whether the site goes on elsewhere: it has refused pages before this one, or the user has gone on at another device. */
  private async isPageOutdated(feedbackId: number): Promise<boolean> {
    // A stored copy could merely repeat what the device already believes, so the site itself has
    // to answer. A missing page counts as 0, just as in `load`.
    const options = { cmId: this.cmId(), readingStrategy: ReadingStrategy.OnlyNetwork };
    return ((await AddonModFeedback.instance.getPageToResume(feedbackId, options)) ?? 0) !== this.page;
  }

  private async showPage(page: number): Promise<void> {
    const { id } = this.feedback()!;
    const options = this.getOptions();
    // Both are fetched before anything on screen changes: if one fails, the former page and its
    // number stay together.
    const [form, answers] = await Promise.all([
      AddonModFeedback.instance.getFormPage(id, page, options),
      AddonModFeedback.instance.getAnswers(id, options),
    ]);
    // The draft is detached while page and items are exchanged, so the new page's answers aren't
    // kept under the old page's key.
    this.draft.open(undefined);
    this.page = page;
    this.items.set(
      form.items.map((item) =>
        AddonModFeedbackHelper.instance.getItemForm({ ...item, answer: answers.get(item.id) }, false),
      ),
    );
    this.hasPrevPage.set(form.hasprevpage);
    this.hasNextPage.set(form.hasnextpage);
    this.shown = this.getAnswers();
    // `shown` is fixed before the draft gets its key. Text that the draft then writes back differs
    // from it and so counts as unsaved. For page 0 of feedback 12 the key is "mod_feedback 12 0".
    this.draft.begin(this.shown);
    this.draft.open(`mod_feedback ${id} ${page}`);
    void this.content().scrollToTop();
  }

  private scrollToMark(): void {
    // The mark is in the document only after the next rendering. The injector is passed because
    // this runs outside an injection context. With several marks the first is scrolled to; with
    // none nothing happens.
    afterNextRender(() => this.element.querySelector('.core-danger-item')?.scrollIntoView({ block: 'center' }), {
      injector: this.injector,
    });
  }

  /** The user may have gone on elsewhere: the newest answers count. */
  private getOptions() {
    return { cmId: this.cmId(), readingStrategy: ReadingStrategy.PreferNetwork };
  }

  private getAnswers(): string {
    // Gives for example {"12":"yes","15":"3"}. Numeric keys are put in ascending order by the
    // language, so the order of the items doesn't affect the comparison.
    return JSON.stringify(Object.fromEntries(this.items().map((item) => [item.id, answerOf(item)])));
  }

  private fillIn(answers: Readonly<Record<string, string | undefined>>): void {
    // Labels hold no answer and are left alone. A question that the draft doesn't mention is
    // rebuilt with an undefined answer, not with its former one.
    this.items.update((items) =>
      items.map((item) =>
        item.template === 'label'
          ? item
          : AddonModFeedbackHelper.instance.getItemForm({ ...item, answer: answers[item.id] }, false),
      ),
    );
  }

  private tellSubmitted(): void {
    const feedbackId = this.feedback()?.id;
    // Without a completed response there is nothing to tell. `offline` is read now, so a sync that
    // succeeded while the completion was on show is taken into account.
    if (this.submitted && feedbackId) {
      const data: AddonModFeedbackFormSubmittedData = {
        feedbackId,
        tab: this.submitted,
        offline: this.completedOffline(),
      };
      CoreEvents.trigger(AddonModFeedbackProvider.FORM_SUBMITTED, data);
    }
  }
}
