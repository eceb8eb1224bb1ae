/*
 * Lists the people who still owe a response, for one group at a time. The base class does the
 * loading: it finds the feedback, checks the chosen group and calls `readPage` for a page of that
 * group. This class supplies the request and the id by which the list tells people apart. It keeps
 * no state of its own.
 */
import { Component } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreGroupSelectorComponent } from '@/components/group-selector/group-selector';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { AddonModFeedbackHelper, AddonModFeedbackPageOptions } from '../../services/feedback-helper';
import type { AddonModFeedbackNonRespondent } from '../../services/feedback-records';
import { AddonModFeedbackGroupListBase, AddonModFeedbackPeople } from '../group-list';

/** The people who haven't answered a feedback yet. */
@Component({
  selector: 'page-addon-mod-feedback-nonrespondents',
  imports: [
    CoreGroupSelectorComponent,
    CoreInfiniteLoadingComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CoreUserAvatarComponent,
    IonAvatar,
    IonBadge,
    IonContent,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonList,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './nonrespondents.html',
  styleUrl: './nonrespondents.css',
})
export class AddonModFeedbackNonRespondentsPage extends AddonModFeedbackGroupListBase<AddonModFeedbackNonRespondent> {
  /**
   * The user id serves as the key, as a person stands here for one missing response.
   */
  protected idOf({ userid }: AddonModFeedbackNonRespondent): number {
    return userid;
  }

  /**
   * `options` carries the group after the base class has checked it, so it may differ from the one
   * asked for. An empty `users` tells the base class that there is nothing more to load.
   */
  protected async readPage(
    feedbackId: number,
    options: AddonModFeedbackPageOptions,
  ): Promise<AddonModFeedbackPeople<AddonModFeedbackNonRespondent>> {
    const { users, total } = await AddonModFeedbackHelper.instance.getNonRespondents(feedbackId, options);
    // `anonymousTotal` is left out: it belongs to lists in which some have no names.
    return { items: users, total };
  }
}
