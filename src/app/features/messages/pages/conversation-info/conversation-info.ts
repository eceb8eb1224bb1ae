/*
 * Shows a group and a paged list of its members in a modal. The group's record and the member list
 * are read side by side, at the start, on a pull to refresh and on a new try, and neither read
 * waits for the other. CoreScreenList keeps the members and calls back into readMembers for a
 * page, while a failed read of the record is passed over. The argument of closeModal becomes the
 * result of the modal.
 */
import { Component, OnInit, input, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreExternalContentDirective } from '@/directives/external-content';
import { CoreFallbackImageDirective } from '@/directives/fallback-image';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CorePlainNamePipe } from '@/pipes/plain-name';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenList } from '@/services/sites/screen-list';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { ModalController } from '@/singletons/platform';
import { AddonMessages, AddonMessagesProvider } from '../../services/messages';
import type { AddonMessagesConversation } from '../../services/messages-records';

/** A group and who belongs to it. Closes with the number of the person who was chosen. */
@Component({
  selector: 'page-addon-messages-conversation-info',
  imports: [
    CoreExternalContentDirective,
    CoreFallbackImageDirective,
    CoreFormatTextDirective,
    CoreInfiniteLoadingComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreModalHeaderComponent,
    CorePlainNamePipe,
    CoreUserAvatarComponent,
    IonAvatar,
    IonContent,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './conversation-info.html',
  styleUrl: './conversation-info.css',
})
export class AddonMessagesConversationInfoPage implements OnInit {
  readonly conversationId = input.required<number>();

  protected readonly conversation = signal<AddonMessagesConversation | undefined>(undefined);
  /**
   * The list gets its pages through the first function, a text for failed reads as the second
   * argument, and the id by which members are told apart. The function reads conversationId only
   * when a page is asked for, because a required input has no value yet while the fields are set
   * up.
   */
  protected readonly members = new CoreScreenList(
    (page, options) => this.readMembers(page, options),
    'addon.messages.errorwhileretrievingcontacts',
    ({ id }) => id,
  );

  ngOnInit(): void {
    void this.readConversation();
    void this.members.open();
  }

  protected tryAgain(): void {
    void this.readConversation();
    void this.members.tryAgain();
  }

  protected async refreshData({ target }: RefresherCustomEvent): Promise<void> {
    // Both reads run at the same time, and the refresher is told to close only after the slower
    // one.
    await Promise.all([this.readConversation(), this.members.reload()]);
    void target.complete();
  }

  protected loadMoreMembers(done: () => void): void {
    void this.members.loadMore(done);
  }

  protected closeModal(userId?: number): void {
    // Closing without a choice passes undefined, which lets the opener tell it from a chosen
    // person.
    void ModalController.instance.dismiss(userId);
  }

  private async readConversation(): Promise<void> {
    const read = AddonMessages.instance.getConversation(this.conversationId());
    // A failed read gives undefined, and then the record that was there is set again. A refresh
    // without a connection therefore doesn't take away what the page already showed.
    this.conversation.set((await ignoreErrors(read)) ?? this.conversation());
  }

  private readMembers(page: number, options: CoreReadOptions) {
    // Pages count from 0 while the call takes an offset: page 0 starts at member 0, page 1 at
    // LIMIT_CONTACTS, page 2 at twice that.
    const from = page * AddonMessagesProvider.LIMIT_CONTACTS;
    return AddonMessages.instance.getConversationMembers(this.conversationId(), from, options);
  }
}
