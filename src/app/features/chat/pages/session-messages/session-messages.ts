/*
 * Loads the messages of one past session and shows them as a list that can be refreshed. The
 * screen data object calls fetchMessages with its read options; that reads the messages, looks up
 * the people in them and turns both into finished rows. The rows go to the messages component, or
 * a failure with another try takes their place. The inputs say which session it is and must be set
 * before the first load, which ngOnInit starts.
 */
import { Component, OnInit, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { CoreSites } from '@/singletons/companions';
import { idParam } from '@/singletons/params';
import { AddonModChatMessagesComponent } from '../../components/messages/messages';
import { AddonModChat } from '../../services/chat';
import { AddonModChatHelper } from '../../services/chat-helper';
import { AddonModChatPeopleBook, peopleIn } from '../../services/chat-people';
import type { AddonModChatRow } from '../../services/chat-records';

/** What was said in one session of the past. */
@Component({
  selector: 'page-addon-mod-chat-session-messages',
  imports: [
    AddonModChatMessagesComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    IonContent,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  template: `
    <ion-header [pageTitle]="'addon.mod_chat.messages' | translate" />
    <ion-content>
      <ion-refresher slot="fixed" [disabled]="!messages.isLoaded()" (ionRefresh)="messages.refresh($event.target)">
        <ion-refresher-content [pullingText]="'core.pulltorefresh' | translate" />
      </ion-refresher>
      <core-loading [hideUntil]="messages.isLoaded()">
        @if (messages.data(); as rows) {
          <addon-mod-chat-messages
            [rows]="rows"
            [currentUserId]="currentUserId"
            [cmId]="cmId()"
            [courseId]="courseId()"
          />
        } @else {
          <core-load-failure
            defaultMessage="addon.mod_chat.errorwhileretrievingmessages"
            [error]="messages.failure()"
            (tryAgain)="messages.tryAgain()"
          />
        }
      </core-loading>
    </ion-content>
  `,
})
export class AddonModChatSessionMessagesPage implements OnInit {
  readonly chatId = input.required({ transform: idParam });
  /**
   * 0 stands for everybody's sessions. The list of sessions passes on the group that it was
   * showing.
   */
  readonly groupId = input.required({ transform: idParam });
  /** In seconds, like the end. */
  readonly sessionStart = input.required({ transform: idParam });
  readonly sessionEnd = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });
  readonly cmId = input.required({ transform: idParam });

  /**
   * Takes a function, since required inputs throw when they are read before they are set, and the
   * fields below are not filled in yet. Loading must not begin before ngOnInit.
   */
  protected readonly messages = new CoreScreenData(
    (options) => this.fetchMessages(options),
    'addon.mod_chat.errorwhileretrievingmessages',
  );
  protected readonly currentUserId = CoreSites.instance.getCurrentSiteUserId();
  private readonly people = new AddonModChatPeopleBook(() => this.courseId());

  ngOnInit(): void {
    void this.messages.open();
  }

  private async fetchMessages(options: CoreReadOptions): Promise<readonly AddonModChatRow[]> {
    const session = { sessionstart: this.sessionStart(), sessionend: this.sessionEnd() };
    const place = { cmId: this.cmId(), ...options };
    const messages = await AddonModChat.instance.getSessionMessages(this.chatId(), session, this.groupId(), place);
    // The names must be there before the rows are made: formatMessages copies them into the rows
    // at once, and a later find would not change them.
    await this.people.find(peopleIn(messages), options);
    // Without shown rows no row counts as new, and a session without messages gives an empty list.
    // That list is truthy, so the template draws it and not the failure. getFormer is handed over
    // without its object and must work that way.
    return AddonModChatHelper.instance.formatMessages(messages, this.currentUserId, this.people.getFormer);
  }
}
