/*
 * Shows the controls for giving a rating and for reading the combined one, in pairs, and below
 * them a list of tags. Each pair gets the same `ratingInfo` and differs only in `itemId`, which is
 * how a state is joined to its rating. The rest of the inputs are fixed in the template and have
 * to agree with that object.
 */
import { Component } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreRatingAggregateComponent, CoreRatingInfo, CoreRatingRateComponent } from '@/features/rating';
import { CoreTagListComponent } from '@/features/tag';
import { GalleryState } from '../state';

@Component({
  selector: 'app-gallery-ratings-tags',
  imports: [
    CoreRatingAggregateComponent,
    CoreRatingRateComponent,
    CoreTagListComponent,
    GalleryState,
    IonItem,
    IonLabel,
    TranslatePipe,
  ],
  template: `
    @for (state of states; track state.itemId) {
      <app-gallery-state [name]="state.name">
        <core-rating-rate
          contextLevel="module"
          [ratingInfo]="ratingInfo"
          [instanceId]="1"
          [itemId]="state.itemId"
          [itemSetId]="1"
          [aggregateMethod]="1"
          [scaleId]="5"
          [userId]="4"
        />
        <core-rating-aggregate
          contextLevel="module"
          [ratingInfo]="ratingInfo"
          [instanceId]="1"
          [itemId]="state.itemId"
          [aggregateMethod]="1"
          [scaleId]="5"
        />
      </app-gallery-state>
    }
    <app-gallery-state name="core-tag-list">
      <ion-item lines="none">
        <ion-label class="ion-text-wrap">{{ 'core.tag.tags' | translate }}: <core-tag-list [tags]="tags" /></ion-label>
      </ion-item>
    </app-gallery-state>
  `,
})
export class RatingsTagsExample {
  /**
   * Each `itemId` has its counterpart in an `itemid` of `ratings` below; a new state needs an
   * entry in both lists.
   */
  protected readonly states = [
    { name: 'Rated by the user and others', itemId: 1 },
    { name: 'Not rated yet', itemId: 2 },
    { name: 'Too late to change', itemId: 3 },
  ];
  /**
   * The scale's `id` must equal the `scaleId` in the template; that its `max` is 5 too is a
   * coincidence. Item 1 has a rating of the user and a combined one, item 2 has `null` and a count
   * of 0, and item 3 can't be rated and leaves out the combined fields altogether.
   */
  protected readonly ratingInfo: CoreRatingInfo = {
    component: 'mod_forum',
    ratingarea: 'post',
    canviewall: true,
    scales: [{ id: 5, max: 5 }],
    ratings: [
      { itemid: 1, canrate: true, rating: 4, canviewaggregate: true, aggregatestr: '3.5', count: 2 },
      { itemid: 2, canrate: true, rating: null, canviewaggregate: true, aggregatestr: '', count: 0 },
      { itemid: 3, canrate: false, rating: 2 },
    ],
  };
  /**
   * The position becomes the id, from 0 for 'crabs' to 3 for the last. The long tag shows how the
   * list copes with several words.
   */
  protected readonly tags = ['crabs', 'rock pools', 'Nachhaltigkeit', 'everything that lives between the tides'].map(
    (rawname, id) => ({ id, rawname }),
  );
}
