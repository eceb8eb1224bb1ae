/*
 * Lists the attempts of one user at an activity and opens the results of the one that is chosen.
 * The owner is the user from the address or else the current one. Loading goes through the base
 * class, which calls readAttempts; that first tries to send waiting attempts, then reads the list
 * and the owner's profile. When a sync of the reports announces itself, the page loads again.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, input } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCardHeader } from '@ionic/angular/ion-card-header';
import { IonCardTitle } from '@ionic/angular/ion-card-title';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreFaIconDirective } from '@/directives/fa-icon';
import { CoreUserLinkDirective } from '@/directives/user-link';
import { CoreUser } from '@/features/user';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreNavigator, CoreSites } from '@/singletons/companions';
import { listenToSite } from '@/singletons/events';
import { numberParam } from '@/singletons/params';
import { AddonModH5PActivityReports, AddonModH5PActivityReportsProvider } from '../../services/attempt-reports';
import { AddonModH5PActivity } from '../../services/h5pactivity';
import type { AddonModH5PActivityRecord, AddonModH5PActivityUserAttempts } from '../../services/records';
import { AddonModH5PActivityAttemptsPageBase } from '../attempts-page';

/** The attempts of one user: those that count, then all. */
@Component({
  selector: 'page-addon-mod-h5pactivity-user-attempts',
  imports: [
    CoreEmptyBoxComponent,
    CoreFaIconDirective,
    CoreFormatDatePipe,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CoreUserAvatarComponent,
    CoreUserLinkDirective,
    IonAvatar,
    IonCard,
    IonCardHeader,
    IonCardTitle,
    IonContent,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonRefresher,
    IonRefresherContent,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  templateUrl: './user-attempts.html',
  styleUrl: './user-attempts.css',
})
export class AddonModH5PActivityUserAttemptsPage extends AddonModH5PActivityAttemptsPageBase<AddonModH5PActivityUserAttempts> {
  /** The current user when absent. */
  readonly userId = input(undefined, { transform: numberParam });

  protected readonly attemptsData = computed(() => this.screenData.data()?.attempts);
  /**
   * Refers to fields that are declared further down. This works because a computed value is
   * evaluated when first read, after the fields have been set.
   */
  protected readonly isCurrentUser = computed(() => this.ownerId() === this.currentUserId);

  /**
   * Read once, when the page is created, and not a signal: the page keeps to the user who was
   * signed in then.
   */
  private readonly currentUserId = CoreSites.instance.getCurrentSiteUserId();
  /**
   * Falls back for 0 as well as for undefined, so a user id of 0 also means the current user.
   */
  private readonly ownerId = computed(() => this.userId() || this.currentUserId);

  constructor() {
    super();
    // Must follow super(), which creates the screen data. Attempts sent in the background then
    // appear without the user pulling the page down.
    listenToSite(AddonModH5PActivityReportsProvider.AUTO_SYNCED, () => void this.screenData.reload());
  }

  protected openAttempt(attemptId: number): void {
    // The results page requires the course and the activity besides the attempt, so both are
    // handed on from the inputs of this page.
    const [courseId, h5pActivityId] = [this.courseId(), this.h5pActivityId()];
    void CoreNavigator.instance.push('AddonModH5PActivityAttemptResultsPage', { courseId, h5pActivityId, attemptId });
  }

  protected override async readAttempts(
    { id, coursemodule, context }: AddonModH5PActivityRecord,
    options: CoreReadOptions,
  ) {
    const userId = this.ownerId();
    // Sending comes before reading, or the list would lack the attempts just delivered. It happens
    // only when no reading strategy is asked for, and a failure is ignored, so that the list can
    // still be shown.
    if (options.readingStrategy === undefined) {
      // Those made without a network belong into the list.
      await ignoreErrors(AddonModH5PActivityReports.instance.syncIfNeeded(context));
    }
    // Neither call needs the answer of the other, so they run together. If one rejects, the page
    // shows a failure instead of half of its contents.
    const [attempts, user] = await Promise.all([
      AddonModH5PActivity.instance.getUserAttempts(id, { ...options, cmId: coursemodule, userId }),
      CoreUser.instance.findUser(userId, this.courseId(), options),
    ]);
    return { attempts, user };
  }
}
