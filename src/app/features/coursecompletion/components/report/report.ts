/*
 * Shows how far one person has got towards completing a course, and lets the signed-in user
 * declare their own course complete. `report` runs `readCompletion` and holds its result, and the
 * computed values below derive the texts and the visibility of the button from it. `ngOnInit`
 * starts the first read; pulling to refresh and declaring completion both go through `reload`.
 */
import { Component, OnInit, computed, input } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import {
  AddonCourseCompletion,
  AddonCourseCompletionProvider,
  AddonCourseCompletionStatus,
} from '../../services/course-completion';

/** What is needed to complete a course, and how much of it is done. */
@Component({
  selector: 'addon-course-completion-report',
  imports: [
    CoreFormatDatePipe,
    CoreFormatTextDirective,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreNoticeComponent,
    IonButton,
    IonCard,
    IonContent,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './report.html',
  styleUrl: './report.css',
})
export class AddonCourseCompletionReportComponent implements OnInit {
  readonly courseId = input.required<number>();
  /** The signed-in user when absent. */
  readonly userId = input<number>();

  /**
   * The arrow function puts off reading `courseId` until data is asked for. Reading a required
   * input while the fields are being set would throw.
   */
  protected readonly report = new CoreScreenData(
    (options) => this.readCompletion(options),
    'addon.coursecompletion.couldnotloadreport',
  );
  protected readonly completionLoaded = this.report.isLoaded;
  protected readonly completion = computed(() => this.report.data()?.completion);
  /** True until the site says no. */
  protected readonly tracked = computed(() => this.report.data()?.tracked ?? true);

  /**
   * A completed course wins over the criteria. Otherwise one met criterion out of three is enough
   * for "in progress"; none, an empty list or no data yet gives "not yet started".
   */
  protected readonly statusText = computed(() => {
    const { completed, completions = [] } = this.completion() ?? {};
    if (completed) {
      return 'addon.coursecompletion.completed';
    }
    return completions.some(({ complete }) => complete)
      ? 'addon.coursecompletion.inprogress'
      : 'addon.coursecompletion.notyetstarted';
  });
  /**
   * 1 gives the text for all criteria and 2 the one for any. Other values, and the 0 used before
   * there is data, give undefined.
   */
  protected readonly requiredText = computed(() => {
    const texts: Record<number, string> = {
      [AddonCourseCompletionProvider.AGGREGATION_ALL]: 'addon.coursecompletion.criteriarequiredall',
      [AddonCourseCompletionProvider.AGGREGATION_ANY]: 'addon.coursecompletion.criteriarequiredany',
    };
    return texts[this.completion()?.aggregation ?? 0];
  });
  /**
   * Needs two things: the report is about the signed-in user, and it has a self-completion
   * criterion that isn't met yet. With user 5 signed in, the report of user 7 never offers it.
   */
  protected readonly showSelfComplete = computed(
    () =>
      this.shownUserId() === CoreSites.instance.getCurrentSiteUserId() &&
      !!this.completion()?.completions.some(
        ({ type, complete }) => type === AddonCourseCompletionProvider.CRITERION_SELF && !complete,
      ),
  );

  /**
   * Used by `showSelfComplete` above its own declaration, which works because computed values run
   * when they are first read. An id of 0 counts as absent.
   */
  private readonly shownUserId = computed(() => this.userId() || CoreSites.instance.getCurrentSiteUserId());

  /**
   * Inputs have their values by now, which they don't have in the constructor.
   */
  ngOnInit(): void {
    void this.report.open();
  }

  /**
   * The refresher is told to finish after the new data has been read, so it stays visible for as
   * long as that takes.
   */
  protected async refreshCompletion(refresher: RefresherCustomEvent): Promise<void> {
    await this.reload();
    void refresher.target.complete();
  }

  protected async completeCourse(): Promise<void> {
    // Tells later whether things got past the confirmation. If that rejects, this stays unset, and
    // nothing is sent or read again.
    let loading: { dismiss(): unknown } | undefined;
    try {
      await CoreDomUtils.instance.showConfirm(Translate.instance.instant('addon.coursecompletion.confirmcomplete'));
      loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
      await AddonCourseCompletion.instance.markCourseAsSelfCompleted(this.courseId());
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.coursecompletion.couldnotcomplete', true);
    }
    if (loading) {
      // Also after a failure: only the answer may have been lost.
      await this.reload();
      // Dismissed after the reload, so the old report can't be used again in between.
      void loading.dismiss();
    }
  }

  private async reload(): Promise<void> {
    await this.report.refresh();
  }

  private async readCompletion(
    options: CoreReadOptions,
  ): Promise<{ tracked: boolean; completion?: AddonCourseCompletionStatus }> {
    try {
      const { instance } = AddonCourseCompletion;
      return { tracked: true, completion: await instance.getCompletion(this.courseId(), this.shownUserId(), options) };
    } catch (error) {
      // Not being tracked is an answer and not a failure: it becomes data, and the screen can say
      // so instead of offering another try.
      if (AddonCourseCompletion.instance.isNotTrackedError(error)) {
        return { tracked: false };
      }
      // Passed on so that `report` learns of the failure; swallowing it would leave the screen
      // without data or reason.
      throw error;
    }
  }
}
