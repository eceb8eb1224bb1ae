import { Component, DestroyRef, OnInit, inject, input, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreWSError } from '@/classes/errors';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSendMessageFormComponent } from '@/components/send-message-form/send-message-form';
import { CoreReadingPlaceDirective } from '@/directives/reading-place';
import { wordsOf } from '@/services/sync/content-marks';
import { CoreTypedText } from '@/services/unsaved/typed-text';
import { ignoreErrors, promiseWorks } from '@/services/utils/utils/promises';
import { isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreApp, CoreDomUtils, CoreSites, CoreTextUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { openLateralModal } from '@/singletons/lateral-modal';
import { CoreLogger } from '@/singletons/logger';
import { idParam } from '@/singletons/params';
import { Network, Translate } from '@/singletons/platform';
import { whileVisible } from '@/singletons/while-visible';
import { AddonModChatMessagesComponent } from '../../components/messages/messages';
import { AddonModChat, AddonModChatProvider } from '../../services/chat';
import { AddonModChatHelper } from '../../services/chat-helper';
import { AddonModChatPeopleBook, peopleIn } from '../../services/chat-people';
import type { AddonModChatRow, AddonModChatUser } from '../../services/chat-records';

/** With what the panel of users closes. */
export interface AddonModChatUsersResult {
  talkTo?: string;
  beepTo?: number;
  users?: AddonModChatUser[];
}

/** After so many rounds without an answer the user is told that nothing comes any more. */
const PATIENCE = 3;

/** A message on its way. */
interface Sent {
  text: string;
  /** The newest message before: the user may have said the same once already. */
  after: number;
}

/** The room of a chat: what is said in it while it is open. */
@Component({
  selector: 'page-addon-mod-chat-chat',
  imports: [
    AddonModChatMessagesComponent,
    CoreEmptyBoxComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CoreReadingPlaceDirective,
    CoreSendMessageFormComponent,
    IonButton,
    IonContent,
    IonFooter,
    IonIcon,
    TranslatePipe,
  ],
  templateUrl: './chat.html',
  styleUrl: './chat.css',
})
export class AddonModChatChatPage implements OnInit {
  readonly chatId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });
  readonly cmId = input.required({ transform: idParam });

  protected readonly title = signal('');
  protected readonly messages = signal<readonly AddonModChatRow[]>([]);
  protected readonly typed = new CoreTypedText(() => `AddonModChatTyped:${this.chatId()}`);
  protected readonly newMessage = this.typed.text;
  /** The text that is on its way; empty for a beep, and once the list has it. */
  protected readonly sending = signal<string | undefined>(undefined);
  protected readonly loaded = signal(false);
  protected readonly failure = signal<unknown>(undefined);
  protected readonly isOnline = signal(CoreApp.instance.isOnline());
  /** Ends it; missing while the room asks for nothing. */
  protected readonly polling = signal<(() => void) | undefined>(undefined);
  protected readonly currentUserId = CoreSites.instance.getCurrentSiteUserId();

  private sessionId = '';
  private readonly people = new AddonModChatPeopleBook(() => this.courseId());
  /** Rounds that failed one after the other. */
  private failures = 0;
  /** The last round: they don't overlap. */
  private round: Promise<void> = Promise.resolve();
  /** What came back into the bar, since nobody knew whether it had arrived. */
  private returned = '';
  private lastSent: Sent = { text: '', after: 0 };
  /** The same for after a crash, as JSON; empty once it is known what became of it. */
  private readonly sent = new CoreTypedText(() => `AddonModChatSent:${this.chatId()}`);
  private isActive = false;

  private readonly place = viewChild(CoreReadingPlaceDirective);
  private readonly destroyRef = inject(DestroyRef);
  private readonly logger = CoreLogger.getInstance('AddonModChatChatPage');

  constructor() {
    const changes = Network.instance.onChange().subscribe(() => this.isOnline.set(CoreApp.instance.isOnline()));
    this.destroyRef.onDestroy(() => {
      changes.unsubscribe();
      this.stopPolling();
    });
  }

  ngOnInit(): void {
    void this.open();
    void this.readTitle();
  }

  ionViewDidEnter(): void {
    this.isActive = true;
    this.startPolling();
  }

  ionViewWillLeave(): void {
    this.isActive = false;
    CoreEvents.trigger(CoreEvents.ACTIVITY_DATA_SENT, { module: 'chat' });
    this.stopPolling();
  }

  private async open(): Promise<void> {
    await Promise.all([this.typed.restore(), this.sent.restore()]);
    // The app may have been closed before the answer came.
    if (this.sent.text()) {
      this.lastSent = JSON.parse(this.sent.text()) as Sent;
      this.returned = this.lastSent.text;
    }
    await this.enter();
  }

  /** The first load, and another try after it failed. */
  protected async enter(): Promise<void> {
    this.failure.set(undefined);
    this.loaded.set(false);
    try {
      await this.loginUser();
      await this.fetchMessages();
    } catch (error) {
      this.failure.set(error);
    }
    this.loaded.set(true);
  }

  protected async reconnect(): Promise<void> {
    const loading = await CoreDomUtils.instance.showModalLoading();
    try {
      await this.loginUser();
      await this.fetchMessages();
      this.startPolling();
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.mod_chat.errorwhileretrievingmessages', true);
    } finally {
      void loading.dismiss();
    }
  }

  /** A message, or a beep, which has no text. */
  protected async sendMessage(text: string, beep = ''): Promise<void> {
    this.sending.set(text);
    this.place()?.scrollToEnd();
    const after = Math.max(0, ...this.messages().map(({ id }) => id));
    this.lastSent = { text, after };
    // What came back before is what is sent now, or was given up.
    this.returned = '';
    this.keepSent(JSON.stringify(this.lastSent));
    // The session may end now, or the app.
    const release = text ? this.typed.hold(text) : () => undefined;
    try {
      await this.inRoom(() => AddonModChat.instance.sendMessage(this.sessionId, text, beep));
      release();
      this.keepSent('');
      await ignoreErrors(this.fetchMessages());
    } catch (error) {
      // Only the answer may have got lost.
      const mayHaveArrived = !isWebServiceError(error) && (await promiseWorks(this.fetchMessages()));
      if (!mayHaveArrived || !this.findOwn(beep ? `beep ${beep}` : text)) {
        if (text) {
          this.typed.giveBack(text);
          this.returned = isWebServiceError(error) ? '' : text;
        }
        void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.mod_chat.errorwhilesendingmessage', true);
      }
    } finally {
      release();
      this.sending.set(undefined);
      if (!this.returned) {
        this.keepSent('');
      }
    }
  }

  protected async showChatUsers(): Promise<void> {
    const { AddonModChatUsersPage } = await import('../users/users');
    const result = await openLateralModal<AddonModChatUsersResult>(
      AddonModChatUsersPage,
      { sessionId: this.sessionId, cmId: this.cmId() },
      Translate.instance.instant('addon.mod_chat.currentusers'),
    );
    this.people.add(result?.users ?? []);
    if (result?.talkTo) {
      const start: string = Translate.instance.instant('addon.mod_chat.talkto', { $a: result.talkTo });
      this.newMessage.update((text) => `${start} ${text}`);
    }
    if (result?.beepTo) {
      await this.sendMessage('', String(result.beepTo));
    }
  }

  private async loginUser(): Promise<void> {
    this.sessionId = await AddonModChat.instance.loginUser(this.chatId());
  }

  private startPolling(): void {
    if (this.isActive && !this.polling() && !this.destroyRef.destroyed) {
      this.failures = 0;
      this.polling.set(whileVisible(AddonModChatProvider.POLL_INTERVAL, () => this.fetchMessagesInterval()));
    }
  }

  private stopPolling(): void {
    if (this.polling()) {
      this.logger.debug('Cancelling polling for messages');
      this.polling()?.();
      this.polling.set(undefined);
    }
  }

  private async fetchMessagesInterval(): Promise<void> {
    if (!this.sessionId || this.failure()) {
      return;
    }
    try {
      await this.fetchMessages();
      this.failures = 0;
    } catch (error) {
      if (CoreApp.instance.isOnline() && (isWebServiceError(error) || ++this.failures >= PATIENCE)) {
        this.stopPolling();
      }
    }
  }

  /** Brings the list up to date with the room. */
  private fetchMessages(): Promise<void> {
    this.round = this.round.catch(() => undefined).then(() => this.readMessages());
    return this.round;
  }

  private async readMessages(): Promise<void> {
    // The site counts whole seconds: something may have been said later in the same one.
    const since = Math.max(0, (this.messages().at(-1)?.timestamp ?? 0) - 1);
    const read = await this.inRoom(() => AddonModChat.instance.getLatestMessages(this.sessionId, since));
    const shown = new Set(this.messages().map(({ id }) => id));
    const messages = read.filter(({ id }) => !shown.has(id));
    if (!messages.length) {
      return;
    }
    const people = peopleIn(messages);
    if (people.some((id) => id && !this.people.has(id))) {
      const answer = await ignoreErrors(AddonModChat.instance.getChatUsers(this.sessionId));
      this.people.add(answer?.users ?? []);
      await this.people.find(people);
    }
    this.messages.update((rows) =>
      AddonModChatHelper.instance.formatMessages(messages, this.currentUserId, this.people.get, rows),
    );
    if (this.sending() && this.findOwn(this.sending()!)) {
      this.sending.set('');
    }
    if (this.returned && this.findOwn(this.returned)) {
      // It had arrived after all. What was typed since stays.
      const arrived = `${this.returned}\n`;
      this.newMessage.update((text) => (`${text}\n`.startsWith(arrived) ? text.slice(arrived.length) : text));
      this.returned = '';
      this.keepSent('');
    }
  }

  /** The site forgets who was away for long. Who comes back enters again; who has left may use another account by now. */
  private async inRoom<Result>(work: () => Promise<Result>): Promise<Result> {
    try {
      return await work();
    } catch (error) {
      if (!(error instanceof CoreWSError) || error.errorcode !== 'notlogged' || this.destroyRef.destroyed) {
        throw error;
      }
      await this.loginUser();
      return work();
    }
  }

  private keepSent(sent: string): void {
    this.sent.text.set(sent);
    void this.sent.keep();
  }

  /** Whether the room has what was sent last. */
  private findOwn(text: string): boolean {
    const words = wordsOf(CoreTextUtils.instance.escapeHTML(text));
    return this.messages().some(
      ({ id, userid, message }) =>
        userid === this.currentUserId && id > this.lastSent.after && wordsOf(message) === words,
    );
  }

  private async readTitle(): Promise<void> {
    const chat = await ignoreErrors(AddonModChat.instance.getChat(this.courseId(), this.cmId()));
    this.title.set(chat?.name ?? '');
  }
}
