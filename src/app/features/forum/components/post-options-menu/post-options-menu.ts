/*
 * Shows the menu of one post and closes with the user's choice. The actions only hand a word to
 * the popover through `close`; whoever opened the menu carries it out, and `dismiss` closes it
 * without a word. What can be chosen depends on the post, on `canStore` and on the network, which
 * is watched while the menu exists.
 */
import { Component, DestroyRef, computed, inject, input, signal } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLinkDirective } from '@/directives/link';
import { CoreApp, CoreTextUtils } from '@/singletons/companions';
import { Network, PopoverController } from '@/singletons/platform';
import type { AddonModForumPost } from '../../services/forum-records';

/** What the user chose: the post does it. */
export type AddonForumPostAction = 'edit' | 'delete' | 'discard';

/** What can be done with a post. */
@Component({
  selector: 'addon-forum-post-options-menu',
  imports: [CoreLinkDirective, IonIcon, IonItem, IonLabel, IonList, TranslatePipe],
  templateUrl: './post-options-menu.html',
})
export class AddonForumPostOptionsMenuComponent {
  readonly post = input.required<AddonModForumPost>();
  /** Whether a change of the post would be found again on the device. */
  readonly canStore = input(true);

  protected readonly isOnline = signal(CoreApp.instance.isOnline());
  protected readonly offlinePost = computed(() => this.post().id <= 0);
  protected readonly canEdit = computed(() => {
    const { isEdited, capabilities } = this.post();
    // What waits on the device can be edited without the network. A post without such a change
    // needs the right, the network and a place to store the edit.
    return this.offlinePost() || isEdited || (capabilities.edit && this.isOnline() && this.canStore());
  });
  protected readonly canDelete = computed(() => this.post().capabilities.delete && this.isOnline());
  protected readonly wordCount = computed(() => CoreTextUtils.instance.countWords(this.post().message));

  constructor() {
    const changes = Network.instance.onChange().subscribe(() => this.isOnline.set(CoreApp.instance.isOnline()));
    // Without this the subscription would go on after the menu has closed.
    inject(DestroyRef).onDestroy(() => changes.unsubscribe());
  }

  protected editPost(): void {
    this.close('edit');
  }

  protected deletePost(): void {
    this.close('delete');
  }

  protected discard(): void {
    this.close('discard');
  }

  protected dismiss(): void {
    this.close();
  }

  private close(action?: AddonForumPostAction): void {
    void PopoverController.instance.dismiss(action);
  }
}
