/*
 * Shows who is in the room of a chat and closes with what the user wants to do about one of them.
 * The people are loaded on opening, and load can run again after a failure. No message or beep is
 * sent from here: the result goes back to the room, which puts the name into its text or sends the
 * beep. The people travel with the result, so the room learns their names too.
 */
import { Component, DestroyRef, OnInit, inject, input, signal } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { ModalController, Network } from '@/singletons/platform';
import { AddonModChat } from '../../services/chat';
import type { AddonModChatUser } from '../../services/chat-records';
import type { AddonModChatUsersResult } from '../chat/chat';

/** Who is in the room now. One can talk to them, or beep them. */
@Component({
  selector: 'page-addon-mod-chat-users',
  imports: [
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreModalHeaderComponent,
    CoreUserAvatarComponent,
    IonAvatar,
    IonButton,
    IonContent,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    TranslatePipe,
  ],
  templateUrl: './users.html',
})
export class AddonModChatUsersPage implements OnInit {
  readonly sessionId = input.required<string>();
  readonly cmId = input.required<number>();

  protected readonly users = signal<AddonModChatUser[]>([]);
  protected readonly usersLoaded = signal(false);
  protected readonly failure = signal<unknown>(undefined);
  protected readonly currentUserId = CoreSites.instance.getCurrentSiteUserId();
  protected readonly isOnline = signal(CoreApp.instance.isOnline());

  /**
   * The network outlives this panel, so the subscription has to end with it. inject works here
   * because a constructor is an injection context.
   */
  constructor() {
    const changes = Network.instance.onChange().subscribe(() => this.isOnline.set(CoreApp.instance.isOnline()));
    inject(DestroyRef).onDestroy(() => changes.unsubscribe());
  }

  ngOnInit(): void {
    void this.load();
  }

  /**
   * A failed read doesn't reject: the error goes into failure, and usersLoaded becomes true either
   * way. That is why ngOnInit can let go of the promise.
   */
  protected async load(): Promise<void> {
    this.usersLoaded.set(false);
    this.failure.set(undefined);
    try {
      this.users.set((await AddonModChat.instance.getChatUsers(this.sessionId())).users);
    } catch (error) {
      this.failure.set(error);
    }
    this.usersLoaded.set(true);
  }

  protected talkTo({ fullname }: AddonModChatUser): void {
    this.close({ talkTo: fullname });
  }

  /**
   * Gives the id and not the name: the room sends it as text, 42 as '42'.
   */
  protected beepTo({ id }: AddonModChatUser): void {
    this.close({ beepTo: id });
  }

  protected closeModal(): void {
    this.close({});
  }

  /**
   * The users come last and so win over any in the result. After a failed first load they are an
   * empty list, which adds nobody to the room's book.
   */
  private close(result: AddonModChatUsersResult): void {
    void ModalController.instance.dismiss({ ...result, users: this.users() });
  }
}
