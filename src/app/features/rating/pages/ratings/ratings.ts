import { Component, OnInit, input, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { ViewerHeader } from '@/core/viewer/components/header';
import { CoreTimeAgoPipe } from '@/pipes/time-ago';
import { CoreDomUtils, CoreUtils } from '@/singletons/companions';
import { ModalController } from '@/singletons/platform';
import { CoreRatedItem, CoreRating } from '../../services/rating';
import type { CoreRatingGiven } from '../../services/rating-info';

/** Who gave what to a post or an entry. */
@Component({
  selector: 'page-core-rating-ratings',
  imports: [
    CoreEmptyBoxComponent,
    CoreLoadingComponent,
    CoreTimeAgoPipe,
    CoreUserAvatarComponent,
    IonAvatar,
    IonContent,
    IonItem,
    IonLabel,
    IonList,
    IonNote,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
    ViewerHeader,
  ],
  templateUrl: 'ratings.html',
})
export class CoreRatingRatingsPage implements OnInit {
  readonly item = input.required<CoreRatedItem>();
  readonly courseId = input<number>();

  protected readonly ratings = signal<CoreRatingGiven[]>([]);
  protected readonly loaded = signal(false);

  ngOnInit(): void {
    void this.fetchRatings();
  }

  protected async refreshRatings(refresher: RefresherCustomEvent): Promise<void> {
    await CoreUtils.instance.ignoreErrors(CoreRating.instance.invalidateItemRatings(this.item()));
    await this.fetchRatings();
    void refresher.target.complete();
  }

  protected closeModal(): void {
    void ModalController.instance.dismiss();
  }

  private async fetchRatings(): Promise<void> {
    try {
      this.ratings.set(await CoreRating.instance.getItemRatings(this.item()));
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.unexpectederror', true);
    }
    this.loaded.set(true);
  }
}
