/*
 * Lists the single ratings of one item in a modal. A screen data object fetches them through the
 * rating service and holds the result, from which the page derives its list and whether loading is
 * done. Loading starts once the inputs are set, and closing only dismisses the modal.
 */
import { Component, OnInit, computed, input } from '@angular/core';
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
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreTimeAgoPipe } from '@/pipes/time-ago';
import { CoreScreenData } from '@/services/sites/screen-data';
import { ModalController } from '@/singletons/platform';
import type { CoreRatedItem } from '../../services/item-ratings';
import { CoreRating } from '../../services/rating';

/** Who gave what to a post or an entry. */
@Component({
  selector: 'page-core-rating-ratings',
  imports: [
    CoreEmptyBoxComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreModalHeaderComponent,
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
  ],
  templateUrl: 'ratings.html',
})
export class CoreRatingRatingsPage implements OnInit {
  readonly item = input.required<CoreRatedItem>();
  readonly courseId = input<number>();

  /**
   * The function reads the required input when it is called, not when the field is created, since
   * the input has no value at that point. The options are handed on as they come, so the screen
   * data decides how each load reads.
   */
  protected readonly list = new CoreScreenData(
    (options) => CoreRating.instance.getItemRatings(this.item(), options),
    'core.rating.errorload',
  );
  /**
   * Also empty while there is no data yet, so an empty list alone doesn't mean that nobody has
   * rated.
   */
  protected readonly ratings = computed(() => this.list.data() ?? []);
  protected readonly loaded = this.list.isLoaded;

  ngOnInit(): void {
    // Not before this hook: the loader needs the item. The promise isn't awaited, so the page can
    // appear while the ratings are on their way.
    void this.list.open();
  }

  protected closeModal(): void {
    void ModalController.instance.dismiss();
  }
}
