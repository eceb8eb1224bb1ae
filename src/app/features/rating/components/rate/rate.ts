/*
 * Lets the user rate one item and shows the rating that holds at present. Three values work
 * together: what the site has, what still waits on the device, and what the select shows, where a
 * waiting rating goes before the site's. After a choice is saved, and after a synchronisation of
 * the same item set, the stored entry is read again to bring them into line.
 */
import { Component, computed, effect, input, linkedSignal, output, signal } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreNotSentComponent } from '@/components/not-sent/not-sent';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { listenToSite } from '@/singletons/events';
import { CoreRating } from '../../services/rating';
import { CoreRatingInfo, UNSET_RATING, findRatingItem, getRatingChoices } from '../../services/rating-info';
import { CoreRatingItemSet, CoreRatingOffline } from '../../services/rating-offline';
import { CoreRatingSyncProvider } from '../../services/rating-sync';

/** The user's own rating of a post or an entry. */
@Component({
  selector: 'core-rating-rate',
  imports: [CoreNotSentComponent, IonItem, IonSelect, IonSelectOption, TranslatePipe],
  templateUrl: 'rate.html',
  styles: `
    /* It stands in line with the text that it is about. */
    ion-item {
      --padding-start: 0;
    }
  `,
})
export class CoreRatingRateComponent {
  /** As the site sends it along with the items. */
  readonly ratingInfo = input<CoreRatingInfo>();
  readonly contextLevel = input.required<string>();
  readonly instanceId = input.required<number>();
  readonly itemId = input.required<number>();
  /** What is shown together with the item, such as its discussion. */
  readonly itemSetId = input.required<number>();
  readonly courseId = input<number>();
  readonly aggregateMethod = input.required<number>();
  readonly scaleId = input.required<number>();
  /** Who made the item. */
  readonly userId = input.required<number>();

  /** The user's rating has changed. */
  readonly onUpdate = output<void>();

  protected readonly unset = UNSET_RATING;
  protected readonly choices = computed(() => getRatingChoices(this.ratingInfo(), this.scaleId()));
  protected readonly item = computed(() => findRatingItem(this.ratingInfo(), this.itemId()));
  /** The rating that the site doesn't have yet. */
  protected readonly waiting = signal<{ rating: number; refusal?: string } | undefined>(undefined);
  /** Also what the site refused for good can be changed, or it would wait for ever. */
  protected readonly canChange = computed(() => !!this.item()?.canrate || !!this.waiting());
  /**
   * Somebody who can't rate still sees a rating given earlier. The test for a number lets a rating
   * of 0 count as one.
   */
  protected readonly shown = computed(() => {
    const item = this.item();
    return CoreRating.instance.isAvailable() && !!item && (this.canChange() || typeof item.rating === 'number');
  });
  /** What the site has. */
  private readonly given = linkedSignal(() => this.item()?.rating ?? UNSET_RATING);
  /**
   * With 2 on the site and 4 waiting it is 4. The user's choice is set directly and lasts until
   * one of the two sources changes.
   */
  protected readonly rating = linkedSignal(() => this.waiting()?.rating ?? this.given());
  protected readonly isSaving = signal(false);

  /**
   * Kept from the start, so that a later change of the current site doesn't redirect reading or
   * saving.
   */
  private readonly siteId = CoreSites.instance.getCurrentSiteId();

  constructor() {
    // Runs again when an input that makes up the item set, or the item id, changes. What is read
    // after the await in findWaiting isn't tracked.
    effect(() => this.siteId && void this.findWaiting(this.itemSet(), this.itemId()));
    listenToSite<CoreRatingItemSet>(CoreRatingSyncProvider.SYNCED_EVENT, (set) => {
      const isThis = set.itemSetId === this.itemSetId() && set.component === this.ratingInfo()?.component;
      // While a choice is being saved this is left out, as userRatingChanged looks for the entry
      // itself at its end.
      if (isThis && !this.isSaving()) {
        void this.synchronised();
      }
    });
  }

  protected async userRatingChanged(rating: number): Promise<void> {
    const former = this.rating();
    this.rating.set(rating);
    this.isSaving.set(true);
    try {
      // The former name is that of the site's rating, not of one that was still waiting.
      const change = {
        itemId: this.itemId(),
        rating,
        ratedUserId: this.userId(),
        scaleId: this.scaleId(),
        aggregateMethod: this.aggregateMethod(),
        name: this.nameOf(rating),
        former: this.nameOf(this.given()),
      };
      // Only a true result makes the choice the site's rating. Otherwise it should turn up as the
      // waiting entry below.
      if (await CoreRating.instance.addRating(this.itemSet(), change, this.siteId, this.courseId())) {
        this.given.set(rating);
      }
      this.onUpdate.emit();
    } catch (error) {
      // Neither source has changed on failure, so the select wouldn't go back by itself.
      this.rating.set(former);
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.unexpectederror', true);
    }
    // Must come before findWaiting, which discards what it finds while saving is under way.
    this.isSaving.set(false);
    await this.findWaiting(this.itemSet(), this.itemId());
  }

  private nameOf(rating: number): string {
    return this.choices().find(({ value }) => value === rating)?.name ?? '';
  }

  private async synchronised(): Promise<void> {
    // Read first, because findWaiting overwrites it.
    const former = this.waiting();
    await this.findWaiting(this.itemSet(), this.itemId());
    // An entry that has gone counts as received by the site: with 2 given and 4 waiting, 4 becomes
    // the given one, and the select doesn't fall back to 2.
    if (former && !this.waiting()) {
      this.given.set(former.rating);
    }
  }

  private async findWaiting(set: CoreRatingItemSet, itemId: number): Promise<void> {
    const entry = await CoreRatingOffline.instance.getRating(set, itemId, this.siteId);
    // The item may have changed during the await, and an answer for the former one must not show
    // up here. Without an entry, the waiting rating is cleared.
    if (itemId === this.itemId() && !this.isSaving()) {
      this.waiting.set(entry && { rating: entry.data.rating, refusal: entry.refusal });
    }
  }

  private itemSet(): CoreRatingItemSet {
    return {
      component: this.ratingInfo()?.component ?? '',
      ratingArea: this.ratingInfo()?.ratingarea ?? '',
      contextLevel: this.contextLevel(),
      instanceId: this.instanceId(),
      itemSetId: this.itemSetId(),
    };
  }
}
