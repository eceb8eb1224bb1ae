/*
 * Shows the responses of a group in two lists, named and anonymous, beside the response that is
 * open. The base class loads page after page into one common list through `readPage`, which joins
 * both kinds. `lists` divides them again for display, using the name and not the origin. Choosing
 * an entry opens the attempt page in the split view, with the group whose data is on show.
 */
import { Component, computed, signal, viewChild } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreGroupSelectorComponent } from '@/components/group-selector/group-selector';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { AddonModFeedbackHelper, AddonModFeedbackPageOptions } from '../../services/feedback-helper';
import type { AddonModFeedbackAttempt } from '../../services/feedback-records';
import { AddonModFeedbackGroupListBase, AddonModFeedbackPeople } from '../group-list';

/** The responses to a feedback: those with names, then those without. */
@Component({
  selector: 'page-addon-mod-feedback-respondents',
  imports: [
    CoreFormatDatePipe,
    CoreGroupSelectorComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CoreSplitViewComponent,
    CoreUserAvatarComponent,
    IonAvatar,
    IonButton,
    IonContent,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonList,
    IonRefresher,
    IonRefresherContent,
    IonSpinner,
    TranslatePipe,
  ],
  templateUrl: './respondents.html',
})
export class AddonModFeedbackRespondentsPage extends AddonModFeedbackGroupListBase<AddonModFeedbackAttempt> {
  protected readonly attemptPage = 'AddonModFeedbackAttemptPage';
  /** Both lists have the same pages. */
  protected readonly lists = computed(() => {
    // These are the responses loaded so far, whereas the totals count those on all pages, so a
    // heading may give a higher number than the entries below it.
    const attempts = this.list.items();
    // Before the first page has arrived both totals are 0, and the filter at the end leaves no
    // list. With 5 named and 0 anonymous responses, just the first list remains.
    const { total = 0, anonymousTotal = 0 } = this.list.data() ?? {};
    return [
      { title: 'addon.mod_feedback.non_anonymous_entries', total, attempts: attempts.filter(isNamed) },
      {
        title: 'addon.mod_feedback.anonymous_entries',
        total: anonymousTotal,
        attempts: attempts.filter((attempt) => !isNamed(attempt)),
      },
    ].filter((list) => list.total > 0);
  });
  protected readonly loadingMore = signal(false);

  private readonly panes = viewChild.required(CoreSplitViewComponent);

  protected isOpen(attempt: AddonModFeedbackAttempt): boolean {
    // Compares page and attempt id, so the entry stays marked whichever group it was opened from.
    return this.panes().isOpen(this.attemptPage, { attemptId: attempt.id });
  }

  protected gotoAttempt({ id }: AddonModFeedbackAttempt): void {
    // `selectedGroup` is used instead of the `group` input, because the user may have changed the
    // group or may not be allowed to see the one asked for.
    const [cmId, courseId, groupId] = [this.cmId(), this.courseId(), this.selectedGroup()];
    void this.panes().push(this.attemptPage, { cmId, courseId, groupId, attemptId: id });
  }

  protected async loadMore(): Promise<void> {
    this.loadingMore.set(true);
    // The list gets the means to end the spinner, so it decides when that happens.
    await this.list.loadMore(() => this.loadingMore.set(false));
  }

  protected idOf({ id }: AddonModFeedbackAttempt): number {
    return id;
  }

  protected async readPage(
    feedbackId: number,
    options: AddonModFeedbackPageOptions,
  ): Promise<AddonModFeedbackPeople<AddonModFeedbackAttempt>> {
    const { attempts, anonattempts, totalattempts, totalanonattempts } =
      await AddonModFeedbackHelper.instance.getResponsesPage(feedbackId, options);
    // Joined into one array because the base class goes on loading while a page has items. A page
    // with 0 named and 3 anonymous responses still counts as 3, so the longer list can be loaded
    // to its end.
    return { items: [...attempts, ...anonattempts], total: totalattempts, anonymousTotal: totalanonattempts };
  }
}

/**
 * An empty name counts as anonymous, just like a missing one.
 */
function isNamed({ fullname }: AddonModFeedbackAttempt): boolean {
  return !!fullname;
}
