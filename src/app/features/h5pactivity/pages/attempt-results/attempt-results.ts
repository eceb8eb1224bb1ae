/*
 * Shows a single attempt with its results and the user who made it. The base class loads the
 * activity and then calls readAttempts, which fetches the attempt and looks up its owner. What it
 * returns lands in the shared screen data, from which the computed values read. The table of marks
 * turns the flags of an answer into icons, colours and text for the template.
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
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreFaIconDirective } from '@/directives/fa-icon';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreUserLinkDirective } from '@/directives/user-link';
import { CoreUser } from '@/features/user';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { idParam } from '@/singletons/params';
import { AddonModH5PActivity } from '../../services/h5pactivity';
import type {
  AddonModH5PActivityAnswer,
  AddonModH5PActivityAttempt,
  AddonModH5PActivityRecord,
} from '../../services/records';
import { AddonModH5PActivityAttemptsPageBase } from '../attempts-page';

/** What each mark of an answer looks like. Several can hold at once. */
const MARKS = [
  { flag: 'correct', icon: 'fa-check', color: 'success', hasText: true },
  { flag: 'incorrect', icon: 'fa-remove', color: 'danger', hasText: true },
  { flag: 'text', icon: '', color: undefined, hasText: true },
  { flag: 'checked', icon: 'fa-check-circle', color: undefined, hasText: false },
  { flag: 'pass', icon: 'fa-check', color: 'success', hasText: false },
  { flag: 'fail', icon: 'fa-remove', color: 'danger', hasText: false },
] as const;

/** One attempt: how it went, then what was answered to each question. */
@Component({
  selector: 'page-addon-mod-h5pactivity-attempt-results',
  imports: [
    CoreFaIconDirective,
    CoreFormatDatePipe,
    CoreFormatTextDirective,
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
  templateUrl: './attempt-results.html',
  styleUrl: './attempt-results.css',
})
export class AddonModH5PActivityAttemptResultsPage extends AddonModH5PActivityAttemptsPageBase<AddonModH5PActivityAttempt> {
  /**
   * Required, and read during loading, so it must be set before the base class opens the screen
   * data in ngOnInit.
   */
  readonly attemptId = input.required({ transform: idParam });

  protected readonly component = AddonModH5PActivity.instance.COMPONENT;
  /**
   * The base class calls its contents attempts, but on this page that is one attempt. It is
   * undefined until the data has loaded.
   */
  protected readonly attempt = computed(() => this.screenData.data()?.attempts);

  /**
   * Gives the marks whose flag is truthy, in the order of the table. An answer that is correct and
   * checked gets two: the green check with its text, then the circled check without. A missing or
   * empty answer gets no marks.
   */
  protected marksOf(answer: AddonModH5PActivityAnswer | undefined) {
    return MARKS.filter(({ flag }) => answer?.[flag]);
  }

  protected override async readAttempts(
    { id, coursemodule: cmId }: AddonModH5PActivityRecord,
    options: CoreReadOptions,
  ) {
    // The cmId comes after the spread options, so the module of this activity wins over one given
    // there.
    const attempts = await AddonModH5PActivity.instance.getAttemptResults(id, this.attemptId(), { ...options, cmId });
    // The owner can't be looked up at the same time, since only the loaded attempt tells the
    // userid. If either call rejects, the whole load fails.
    return { attempts, user: await CoreUser.instance.findUser(attempts.userid, this.courseId(), options) };
  }
}
