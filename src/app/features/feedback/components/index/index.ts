/*
 * Shows what one feedback has to offer: its times, whether it can be answered, and for those who
 * may see it the analysis of one group. `firstChoice` gives the group to begin with, and `read`
 * turns a choice into one `FeedbackContent`. The computed signals pick their parts from that
 * content, so they are empty or false as long as nothing has been read. When a form reports that
 * it was submitted, `formSubmitted` reads again and moves to the tab that the event names.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, input, linkedSignal, viewChild } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreChartComponent } from '@/components/chart/chart';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreGroupSelectorComponent } from '@/components/group-selector/group-selector';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CoreRefusedWorkComponent } from '@/components/refused-work/refused-work';
import { CoreTabComponent } from '@/components/tabs/tab';
import { CoreTabsComponent } from '@/components/tabs/tabs';
import { CoreCourseActivityFrameComponent } from '@/core/courses/frame/activity-frame';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import { CoreCourseModuleIntroComponent } from '@/core/courses/frame/module-intro';
import type { CoreActivityContent } from '@/core/courses/frame/resource-frame';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreActivityGroupsInfo, CoreGroups } from '@/services/groups';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreNavigator, CoreTimeUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { numberParam } from '@/singletons/params';
import type { AddonModFeedbackFormSubmittedData } from '../../pages/form/form';
import { AddonModFeedback, AddonModFeedbackProvider } from '../../services/feedback';
import { AddonModFeedbackAnalysedItem, analyseItem } from '../../services/feedback-analysis';
import { AddonModFeedbackFeature, AddonModFeedbackHelper } from '../../services/feedback-helper';
import { AddonModFeedbackOffline } from '../../services/feedback-offline';
import type { AddonModFeedbackAccessInfo, AddonModFeedbackRecord } from '../../services/feedback-records';
import { AddonModFeedbackSync } from '../../services/feedback-sync';

interface Analysis {
  completedCount: number;
  itemsCount: number;
  /** Plain text. */
  warning: string;
  /**
   * In the order of the site's reply and numbered from 1.
   */
  items: readonly AddonModFeedbackAnalysedItem[];
  groupInfo: CoreActivityGroupsInfo;
  /** Whose answers these are. */
  group: number;
}

interface FeedbackContent extends CoreActivityContent<AddonModFeedbackRecord> {
  /**
   * Its `cansubmit` is narrower than the site's own: `read` also takes into account what waits on
   * this device.
   */
  access: AddonModFeedbackAccessInfo;
  /** A submitted response waits to be sent. */
  isSubmitted: boolean;
  /** Where an unfinished response goes on. */
  goPage?: number;
  /** For who may see it. */
  analysis?: Analysis;
}

/**
 * Taken from the event, so that the input, the event and `placeOf` accept the same names.
 */
type Tab = AddonModFeedbackFormSubmittedData['tab'];

/** The screen of a feedback: the way to its questions, and what was answered. */
@Component({
  selector: 'addon-mod-feedback-index',
  imports: [
    CoreChartComponent,
    CoreCourseModuleFrameComponent,
    CoreCourseModuleIntroComponent,
    CoreEmptyBoxComponent,
    CoreFormatTextDirective,
    CoreGroupSelectorComponent,
    CoreNoticeComponent,
    CoreRefusedWorkComponent,
    CoreTabComponent,
    CoreTabsComponent,
    IonBadge,
    IonButton,
    IonCard,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  templateUrl: './index.html',
  styleUrl: './index.css',
})
export class AddonModFeedbackIndexComponent extends CoreCourseActivityFrameComponent<
  FeedbackContent,
  { group: number }
> {
  /** The group to begin with; 0 for everybody. */
  readonly group = input(undefined, { transform: numberParam });
  /** The tab to begin with. */
  readonly tab = input<Tab>('overview');

  override readonly component = AddonModFeedbackProvider.COMPONENT;
  protected override readonly viewed = ['mod_feedback_view_feedback', 'feedbackid', { moduleviewed: true }] as const;
  protected override readonly sync = AddonModFeedbackSync.instance;

  protected readonly feedback = this.activity;
  protected readonly access = computed(() => this.content()?.access);
  protected readonly analysis = computed(() => this.content()?.analysis);
  /**
   * Undefined as well when one can't answer, or when looking the page up failed.
   */
  protected readonly goPage = computed(() => this.content()?.goPage);
  protected readonly showTabs = computed(() => !!this.access()?.canviewanalysis);
  /**
   * Follows the input, but `formSubmitted` can set another place, which holds until the input
   * changes.
   */
  protected readonly firstSelectedTab = linkedSignal(() => placeOf(this.tab()));
  protected readonly canAnswer = computed(() => mayAnswer(this.access()));
  protected readonly openTimeReadable = computed(() => readable(this.feedback()?.timeopen));
  protected readonly closeTimeReadable = computed(() => readable(this.feedback()?.timeclose));

  /**
   * Undefined while no tabs are rendered, hence the `?.` where it is used.
   */
  private readonly tabs = viewChild(CoreTabsComponent);

  constructor() {
    super();
    const observer = CoreEvents.on<AddonModFeedbackFormSubmittedData>(
      AddonModFeedbackProvider.FORM_SUBMITTED,
      (data) => void this.formSubmitted(data),
    );
    // Without this the observer would outlive the component and go on reloading it.
    this.destroyRef.onDestroy(() => observer.off());
  }

  protected openFeature(feature: AddonModFeedbackFeature): void {
    // Passes the group whose analysis is on the screen, not the one in the input. Without an
    // analysis it is undefined.
    void AddonModFeedbackHelper.instance.openFeature(feature, this.getPlace(), this.analysis()?.group);
  }

  protected gotoAnswerQuestions(preview = false): void {
    void CoreNavigator.instance.push('AddonModFeedbackFormPage', { ...this.getPlace(), preview });
  }

  protected override firstChoice(): { group: number } {
    return { group: this.group() ?? 0 };
  }

  protected override async read(readOptions: CoreReadOptions, choice: { group: number }): Promise<FeedbackContent> {
    // In `newest` below the spread comes last, so a reading strategy given by the caller replaces
    // `PreferNetwork`.
    const options = { ...readOptions, cmId: this.module().id };
    // Whether one can answer changes by itself, and at other devices.
    const newest = { readingStrategy: ReadingStrategy.PreferNetwork, ...options };
    const activity = await AddonModFeedback.instance.getFeedbackByModule(this.courseId(), options.cmId, readOptions);
    // These need the id of the activity, but not each other. If one of them fails, the whole
    // reading fails.
    const [onSite, isSubmitted, hasOffline] = await Promise.all([
      AddonModFeedback.instance.getAccessRights(activity.id, newest),
      AddonModFeedbackOffline.instance.isSubmitted(activity.id),
      AddonModFeedbackOffline.instance.hasAnswers(activity.id),
    ]);
    // A response that waits here counts as handed in. With `cansubmit` true on the site,
    // `isSubmitted` true and `multiple_submit` off, the result is false; with `multiple_submit` on
    // it stays true.
    const access = { ...onSite, cansubmit: onSite.cansubmit && (!isSubmitted || !!activity.multiple_submit) };
    // Both depend on the rights above. A failing analysis makes the reading fail, while a failing
    // page to resume is ignored.
    const [analysis, goPage] = await Promise.all([
      access.canviewanalysis ? this.readAnalysis(activity.id, choice.group, options) : undefined,
      // It only changes the words of a button.
      mayAnswer(access) ? ignoreErrors(AddonModFeedback.instance.getPageToResume(activity.id, newest)) : undefined,
    ]);
    return { activity, access, analysis, isSubmitted, goPage, hasOffline };
  }

  private async readAnalysis(
    feedbackId: number,
    chosen: number,
    options: CoreReadOptions & { cmId: number },
  ): Promise<Analysis> {
    // The groups come first because the chosen group is checked against them. The checked one is
    // used for the request and for the result, so the numbers and the group shown belong together.
    const groupInfo = await CoreGroups.instance.getActivityGroupInfo(options.cmId, options);
    const group = CoreGroups.instance.validateGroupId(chosen, groupInfo);
    const { completedcount, itemscount, itemsdata, warnings } = await AddonModFeedback.instance.getGroupAnalysis(
      feedbackId,
      { ...options, groupId: group },
    );
    // Of the warnings, only the one about too few responses in the group is passed on; without it
    // the text is empty.
    return {
      completedCount: completedcount,
      itemsCount: itemscount,
      warning: warnings?.find(({ warningcode }) => warningcode === 'insufficientresponsesforthisgroup')?.message ?? '',
      items: itemsdata.map(({ item, data }, index) => analyseItem(item, data, index + 1)),
      groupInfo,
      group,
    };
  }

  private async formSubmitted({ feedbackId, tab }: AddonModFeedbackFormSubmittedData): Promise<void> {
    // Events of other feedbacks are ignored, and so are those that come before this one has been
    // read.
    if (feedbackId === this.feedback()?.id) {
      // The tabs may come only now: some see what the others said when they have answered.
      this.firstSelectedTab.set(placeOf(tab));
      await this.reload();
      // Tabs that were there before the reload have already made their first selection, so they
      // have to be switched explicitly.
      this.tabs()?.selectTab(placeOf(tab));
    }
  }

  private getPlace(): { cmId: number; courseId: number } {
    return { cmId: this.module().id, courseId: this.courseId() };
  }
}

/**
 * The index of a tab: 1 for the analysis, 0 for whatever else is given.
 */
function placeOf(tab: Tab): number {
  return tab === 'analysis' ? 1 : 0;
}

/**
 * Each condition must hold, and missing rights count as no. It decides about `canAnswer` and about
 * whether `read` looks for a page to resume.
 */
function mayAnswer(access?: AddonModFeedbackAccessInfo): boolean {
  return !!access && !access.isempty && access.cancomplete && access.cansubmit && access.isopen;
}

/**
 * Takes seconds and passes on milliseconds: 1700000000 becomes 1700000000000. A time that is 0 or
 * missing gives an empty text rather than a date in 1970.
 */
function readable(seconds = 0): string {
  return seconds ? CoreTimeUtils.instance.userDate(seconds * 1000) : '';
}
