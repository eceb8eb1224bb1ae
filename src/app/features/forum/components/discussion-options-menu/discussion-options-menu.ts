/*
 * Offers the changes of one discussion in a popover: to lock it, pin it or star it. Each action
 * hands a single changed field to `change`, which waits for `changeDiscussion` and then closes the
 * popover.
 */
import { Component, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { PopoverController } from '@/singletons/platform';
import { DiscussionStateChange, changeDiscussion } from '../../services/discussion-state';
import type { AddonModForumDiscussion, AddonModForumPlace } from '../../services/forum-records';

/** What can be done with a discussion of the list. */
@Component({
  selector: 'addon-forum-discussion-options-menu',
  imports: [IonIcon, IonItem, IonLabel, IonList, TranslatePipe],
  templateUrl: './discussion-options-menu.html',
})
export class AddonForumDiscussionOptionsMenuComponent {
  readonly discussion = input.required<AddonModForumDiscussion>();
  readonly forum = input.required<AddonModForumPlace>();
  readonly canPin = input(false);

  /**
   * Takes the state to reach, not the present one; the same holds for the two methods below.
   */
  protected setLockState(locked: boolean): Promise<void> {
    return this.change({ locked });
  }

  protected setPinState(pinned: boolean): Promise<void> {
    return this.change({ pinned });
  }

  protected toggleFavouriteState(starred: boolean): Promise<void> {
    return this.change({ starred });
  }

  /**
   * The popover closes only after success: when `changeDiscussion` rejects, the dismissal is
   * skipped and the rejection goes on to the caller.
   */
  private async change(change: DiscussionStateChange): Promise<void> {
    await changeDiscussion(this.forum(), this.discussion().discussion, change);
    // Not before: who opened the menu again at once would read the old state.
    await PopoverController.instance.dismiss();
  }
}
