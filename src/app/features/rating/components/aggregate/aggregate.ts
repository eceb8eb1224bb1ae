/*
 * Shows the combined rating of one item and, for those who may see them, opens a modal with the
 * single ratings. The item is looked up in the rating info by its id, and label, count and the way
 * to the list are all derived from it. When a change of the aggregate is announced on the site,
 * the new values replace those of the item until the inputs deliver others.
 */
import { Component, computed, input, linkedSignal } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { listenToSite } from '@/singletons/events';
import { openModal } from '@/singletons/modal';
import { Translate } from '@/singletons/platform';
import type { CoreRatedItem } from '../../services/item-ratings';
import { CoreRating } from '../../services/rating';
import { CoreRatingInfo, findRatingItem, getAggregateLabel, showsCount } from '../../services/rating-info';
import { CoreRatingAggregateChangedData, CoreRatingSyncProvider } from '../../services/rating-sync';

/** What all ratings of a post or an entry come to, and the way to each of them. */
@Component({
  selector: 'core-rating-aggregate',
  imports: [IonItem, IonLabel, TranslatePipe],
  templateUrl: 'aggregate.html',
  styles: `
    /* It stands in line with the text that it is about. */
    ion-item {
      --padding-start: 0;
    }
  `,
})
export class CoreRatingAggregateComponent {
  /** As the site sends it along with the items. */
  readonly ratingInfo = input<CoreRatingInfo>();
  readonly contextLevel = input.required<string>();
  readonly instanceId = input.required<number>();
  readonly itemId = input.required<number>();
  readonly aggregateMethod = input.required<number>();
  readonly scaleId = input.required<number>();
  readonly courseId = input<number>();

  /**
   * Writable, so that an announced change can be put in without touching the input. A new rating
   * info or item id computes it afresh and drops that change.
   */
  protected readonly item = linkedSignal(() => findRatingItem(this.ratingInfo(), this.itemId()));
  protected readonly labelKey = computed(() =>
    CoreRating.instance.isAvailable() && this.item()?.canviewaggregate
      ? getAggregateLabel(this.aggregateMethod())
      : undefined,
  );
  protected readonly count = computed(() => this.item()?.count ?? 0);
  /**
   * A count of 0 stays hidden, even where the aggregate method would show one.
   */
  protected readonly showCount = computed(() => this.count() > 0 && showsCount(this.aggregateMethod()));
  protected readonly canOpen = computed(() => !!this.ratingInfo()?.canviewall && this.count() > 0);

  constructor() {
    listenToSite<CoreRatingAggregateChangedData>(
      CoreRatingSyncProvider.AGGREGATE_CHANGED_EVENT,
      ({ contextLevel, instanceId, itemId, aggregate, count }) => {
        // All three must match: the same item id can occur in another context.
        const isThis =
          contextLevel === this.contextLevel() && instanceId === this.instanceId() && itemId === this.itemId();
        if (isThis && aggregate !== undefined) {
          // An item that wasn't found stays undefined. Otherwise a new object is set, which makes
          // the computed values follow.
          this.item.update((item) => item && { ...item, aggregatestr: aggregate, count });
        }
      },
    );
  }

  protected async openRatings(): Promise<void> {
    const info = this.ratingInfo();
    // With a count of 0 nothing opens, even if the user may view all ratings.
    if (!info || !this.canOpen()) {
      return;
    }
    const item: CoreRatedItem = {
      component: info.component,
      ratingArea: info.ratingarea,
      contextLevel: this.contextLevel(),
      instanceId: this.instanceId(),
      itemId: this.itemId(),
      scaleId: this.scaleId(),
    };
    // The page is loaded only when somebody opens it.
    const { CoreRatingRatingsPage } = await import('../../pages/ratings/ratings');
    const title = Translate.instance.instant('core.rating.ratings');
    await openModal(CoreRatingRatingsPage, { item, courseId: this.courseId() }, title);
  }
}
