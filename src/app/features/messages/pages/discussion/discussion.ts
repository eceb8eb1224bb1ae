/*
 * Runs the screen of one conversation: it reads the messages, draws them from the newest
 * backwards, polls for news, and sends, deletes and copies. The messages themselves live in talk,
 * and the signals here say how much of it is drawn, loaded, failed or new. What is known locally
 * is shown first and the site is read after that; the place of the unread label has to be settled
 * before anything is marked as read. Polling runs from entering the view until leaving it. Sending
 * puts a bubble in the list first and takes it out again if saving fails.
 */
import {
  Component,
  DestroyRef,
  ElementRef,
  OnInit,
  computed,
  effect,
  inject,
  input,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContextMenuComponent } from '@/components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSendMessageFormComponent } from '@/components/send-message-form/send-message-form';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreExternalContentDirective } from '@/directives/external-content';
import { CoreFallbackImageDirective } from '@/directives/fallback-image';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreLongPressDirective } from '@/directives/long-press';
import { CoreNearViewportDirective } from '@/directives/near-viewport';
import { CoreReadingPlaceDirective } from '@/directives/reading-place';
import { AddonPushNotificationsDelegate } from '@/features/pushnotifications';
import { CoreNoTagsPipe } from '@/pipes/no-tags';
import { CoreTypedText } from '@/services/unsaved/typed-text';
import { plainToHtml } from '@/services/utils/text/format';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreApp, CoreDomUtils, CoreNavigator, CoreSites, CoreTextUtils, CoreUtils } from '@/singletons/companions';
import { CoreEvents, listenToSite } from '@/singletons/events';
import { CoreLogger } from '@/singletons/logger';
import { openModal } from '@/singletons/modal';
import { numberParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { whileVisible } from '@/singletons/while-visible';
import { AddonMessages, AddonMessagesProvider } from '../../services/messages';
import { AddonMessagesOffline, itemOf, messageChange } from '../../services/messages-offline';
import type {
  AddonMessagesMemberInfoChangedData,
  AddonMessagesMessage,
  AddonMessagesNewMessageData,
} from '../../services/messages-records';
import { AddonMessagesSentData, AddonMessagesSync, AddonMessagesSyncProvider } from '../../services/messages-sync';
import { AddonMessagesShownMessage, arrange, findFirstUnread } from '../../services/shown-messages';
import { AddonMessagesOpenConversation } from './open-conversation';

/** As many messages as fill the window are drawn at once, then a few in each frame while the reader is near them. */
const HEIGHT_OF_A_LINE = 44;
/** The title, and the field in which one writes. */
const HEIGHT_OF_BARS = 112;
const DRAWN_IN_A_FRAME = 2;
/** How far back a message is looked for that the reader was pointed at. */
const PAGES_TO_A_MESSAGE = 20;

/** A conversation: with somebody, in a group, or with oneself. */
@Component({
  selector: 'page-addon-messages-discussion',
  imports: [
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreEmptyBoxComponent,
    CoreExternalContentDirective,
    CoreFallbackImageDirective,
    CoreFormatTextDirective,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreLongPressDirective,
    CoreNearViewportDirective,
    CoreNoTagsPipe,
    CorePageHeaderComponent,
    CoreReadingPlaceDirective,
    CoreSendMessageFormComponent,
    CoreUserAvatarComponent,
    IonAvatar,
    IonBadge,
    IonButton,
    IonContent,
    IonFab,
    IonFabButton,
    IonFooter,
    IonIcon,
    IonSpinner,
    TranslatePipe,
  ],
  templateUrl: './discussion.html',
  styleUrls: ['../../../../components/message-bubbles/message-bubbles.css', './discussion.css'],
})
export class AddonMessagesDiscussionPage implements OnInit {
  /** One of these two is there. */
  readonly conversationId = input(undefined, { transform: numberParam });
  readonly userId = input(undefined, { transform: numberParam });
  /** A message to show. */
  readonly message = input(undefined, { transform: numberParam });

  /**
   * Gets the inputs as signals, not their values, since they are still undefined while the fields
   * are set up.
   */
  protected readonly talk = new AddonMessagesOpenConversation(this.conversationId, this.userId);
  protected readonly loadMoreError = signal(false);
  protected readonly loaded = signal(false);
  protected readonly failure = signal<unknown>(undefined);
  protected readonly showDelete = signal(false);
  protected readonly isBusy = signal(false);
  /** 0 while it isn't worked out yet, -1 for none, else the message before which the label stands. */
  protected readonly unreadMessageFrom = signal(0);
  /** Messages that have come below what the reader sees. */
  protected readonly newMessages = signal(0);
  /**
   * The key is handed over as a function for the same reason: the conversation isn't known yet
   * when this field is created.
   */
  protected readonly draft = new CoreTypedText(() => `AddonMessagesDraft:${itemOf(this.talk.where())}`);
  /** For those who hear the screen: what has just come. */
  protected readonly announced = signal('');
  /** Messages that came while the reader looked on. */
  protected readonly arrivals = new Set<number>();

  protected readonly currentUserId = CoreSites.instance.getCurrentSiteUserId();
  /** Who comes from the profile goes back to it. */
  protected readonly showInfo = signal(false);

  /**
   * How many messages are drawn, counted from the newest. It only grows, so rows once drawn stay
   * while the reader scrolls.
   */
  private readonly drawn = signal(this.countThatFit());
  protected readonly count = computed(() => this.talk.messages().length);
  /**
   * With 50 messages and 17 drawn, from is 33. The slice starts at 32 so that row 33 can be
   * compared with its neighbour, and the extra row is cut off after arranging. When everything is
   * drawn, from is 0 and there is no extra row to cut.
   */
  protected readonly drawnRows = computed(() => {
    const from = Math.max(0, this.count() - this.drawn());
    // The one before says whether a day or somebody else begins.
    const messages = this.talk.messages().slice(Math.max(0, from - 1));
    const language = Translate.instance.getCurrentLang() ?? undefined;
    const { members, isGroup } = this.talk;
    return arrange(messages, members(), isGroup(), this.currentUserId, language).slice(from ? 1 : 0);
  });
  /**
   * Looks at the first message alone: an empty conversation, or one that begins with a message
   * still being sent, offers no deletion.
   */
  protected readonly canDelete = computed(() => this.talk.messages().length > 0 && !this.talk.messages()[0].sending);

  /**
   * Null when the page isn't inside a split view; viewInfo then uses the navigator instead.
   */
  protected readonly panes = inject(CoreSplitViewComponent, { optional: true });
  private readonly place = viewChild(CoreReadingPlaceDirective);
  private readonly content = viewChild(IonContent);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly logger = CoreLogger.getInstance('AddonMessagesDiscussionPage');
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  private readonly destroyRef = inject(DestroyRef);

  /**
   * Stops the polling when called. It is set exactly while polling runs, which keeps setPolling
   * from starting a second round.
   */
  private polling?: () => void;
  private isVisible = false;
  private loadingPrevious?: Promise<void>;
  private isTellingRefusal = false;

  constructor() {
    this.destroyRef.onDestroy(() => {
      this.unsetPolling();
      this.talk.leave();
    });
    // Runs whenever the reader reaches the end of the list: nothing is below any more, so the
    // badge goes back to 0. markAsRead reads signals before its first await, and untracked keeps
    // those from becoming triggers of this effect.
    effect(() => {
      if (this.place()?.isAtEnd()) {
        this.setNewMessagesBadge(0);
        untracked(() => void this.markAsRead());
      }
    });
    listenToSite<AddonMessagesSentData>(AddonMessagesSyncProvider.SENT_EVENT, (sent) => this.talk.messageSent(sent));
    listenToSite(AddonMessagesSyncProvider.AUTO_SYNCED, () => void this.talk.readPending());
    listenToSite<AddonMessagesMemberInfoChangedData>(AddonMessagesProvider.MEMBER_INFO_CHANGED_EVENT, ({ userId }) => {
      // The event tells of any member, and only the other person of this conversation matters
      // here.
      if (userId === this.talk.otherMember()?.id) {
        void ignoreErrors(this.talk.memberChanged());
      }
    });
    inject(AddonPushNotificationsDelegate)
      .notifications.pipe(takeUntilDestroyed())
      .subscribe(() => this.isVisible && void ignoreErrors(this.fetchMessages()));
    // It belongs to no site.
    const keyboard = CoreEvents.on(CoreEvents.KEYBOARD_CHANGE, () => this.place()?.keep());
    this.destroyRef.onDestroy(() => keyboard.off());
  }

  ngOnInit(): void {
    this.showInfo.set(CoreNavigator.instance.getPageBelow()?.name !== 'CoreUserProfilePage');
    void this.fetchData();
  }

  ionViewDidEnter(): void {
    this.isVisible = true;
    this.setPolling();
    void this.markAsRead();
    // On the first visit fetchData may still be at work, and it reads the site itself. On a later
    // return the page is loaded already, and news is fetched without waiting for the next poll.
    if (this.loaded()) {
      void ignoreErrors(this.fetchMessages());
    }
  }

  ionViewWillLeave(): void {
    this.isVisible = false;
    this.unsetPolling();
  }

  // Reading

  private async fetchData(): Promise<void> {
    // If talk can take over what an earlier visit left, the page counts as loaded at once and only
    // the pending messages are read. Otherwise it starts from what is known locally.
    if (this.talk.takeAsLeft()) {
      this.loaded.set(true);
      await this.talk.readPending();
    } else {
      await this.talk.readKnown();
    }
    const isKnown = this.count() > 0;
    this.loaded.set(isKnown);
    // Offline, known messages are enough and the site isn't asked. With nothing known it is asked
    // even offline, so that there is an error to show instead of an empty conversation.
    if (!isKnown || CoreApp.instance.isOnline()) {
      try {
        await this.readFromSite();
      } catch (error) {
        // Messages waiting to be sent may be all there is. The failure is kept only if even those
        // are missing; otherwise the messages are shown and the error is dropped.
        await ignoreErrors(this.talk.readPending());
        this.failure.set(this.count() ? undefined : error);
      }
    }
    // After a failure the position stays 0, which keeps markAsRead from doing anything until a
    // later read succeeds.
    if (!this.failure()) {
      this.setUnreadLabelPosition();
    }
    void this.markAsRead();
    // Set after a failure too, because fetchMessages returns early until then and couldn't try the
    // site again.
    this.loaded.set(true);
    void ignoreErrors(this.draft.restore());
    const wanted = this.message();
    if (wanted) {
      await this.showMessage(wanted);
    }
  }

  protected tryAgain(): void {
    this.failure.set(undefined);
    this.loaded.set(false);
    void this.fetchData();
  }

  private async readFromSite(): Promise<void> {
    await this.talk.readFromSite();
    this.failure.set(undefined);
  }

  /**
   * In a window 800 high, 688 remain below the bars; 688 / 44 is 15.6, rounded up to 16, and one
   * more makes 17 rows.
   */
  private countThatFit(): number {
    return Math.ceil((window.innerHeight - HEIGHT_OF_BARS) / HEIGHT_OF_A_LINE) + 1;
  }

  /**
   * Draws what is already in memory first and asks for an older page only when all of it is on the
   * screen. After a failed page it stops asking by itself, or every further call would repeat the
   * failing request; a direct call of loadPrevious still tries again.
   */
  protected drawMore(): void {
    if (this.drawn() < this.count()) {
      this.drawn.update((count) => count + DRAWN_IN_A_FRAME);
    } else if (!this.loadMoreError()) {
      void this.loadPrevious();
    }
  }

  /** Who asks while a page is on its way gets that one. */
  protected async loadPrevious(): Promise<void> {
    if (this.talk.canLoadMore()) {
      // Callers share one promise, so two quick requests don't read the same page twice.
      this.loadingPrevious ??= this.readPrevious();
      await this.loadingPrevious;
    }
  }

  /**
   * Doesn't reject when the read fails but sets loadMoreError. That way the shared promise is
   * cleared in either case and a later call can start afresh.
   */
  private async readPrevious(): Promise<void> {
    this.loadMoreError.set(false);
    try {
      await this.talk.readPrevious();
    } catch {
      this.loadMoreError.set(true);
    }
    this.loadingPrevious = undefined;
  }

  /** Goes back until the message is there that the reader was pointed at. */
  private async showMessage(id: number): Promise<void> {
    const { messages, canLoadMore } = this.talk;
    const isThere = (): boolean => messages().some((message) => message.id === id);
    // Ends when the message is found, when there are no older pages, when a page fails, or after
    // PAGES_TO_A_MESSAGE rounds, so a message that no longer exists can't make it read without
    // end.
    for (let page = 0; !isThere() && canLoadMore() && !this.loadMoreError() && page < PAGES_TO_A_MESSAGE; page++) {
      await this.loadPrevious();
    }
    const index = messages().findIndex((message) => message.id === id);
    if (index >= 0 && !this.destroyRef.destroyed) {
      // Draws back to the message and a screenful beyond it. With 60 messages, index 40 and 17
      // that fit, 37 are drawn, from index 23 on, which leaves 17 rows above the message. Math.max
      // keeps a larger number that was already drawn.
      this.drawn.update((count) => Math.max(count, this.count() - index + this.countThatFit()));
      // The timeout lets the added rows get into the page before the element is looked for.
      setTimeout(() => this.element.querySelector('.found')?.scrollIntoView({ block: 'center' }));
    }
  }

  // What is new

  private setPolling(): void {
    this.polling ??= whileVisible(AddonMessagesProvider.POLL_INTERVAL, () => this.fetchMessages());
  }

  private unsetPolling(): void {
    if (this.polling) {
      this.logger.debug(`Cancelling polling for conversation with user '${this.userId()}'`);
      this.polling();
      this.polling = undefined;
    }
  }

  private async fetchMessages(): Promise<void> {
    if (!this.loaded()) {
      return;
    }
    // The first read failed, so there is nothing to add news to. The whole read is made up for
    // here, and the label position with it; if it fails again, the error goes to the caller and
    // the rest is skipped.
    if (this.failure()) {
      await this.readFromSite();
      this.setUnreadLabelPosition();
    }
    const arrived = await this.talk.readNews();
    if (arrived.length) {
      this.messagesArrived(arrived);
    }
    void this.markAsRead();
    // The site answers again: what waits can go.
    await this.talk.sendWaiting();
  }

  private messagesArrived(arrived: readonly AddonMessagesMessage[]): void {
    arrived.forEach(({ id }) => this.arrivals.add(id));
    // Since drawn counts from the newest, arrivals would otherwise push the oldest drawn rows out.
    // With 50 messages and 17 drawn the first row is 33; after 2 arrivals, 52 and 19 give 33
    // again.
    this.drawn.update((count) => count + arrived.length);
    // A reader at the end sees the arrivals directly. Further up they are added to the badge: 2
    // unseen and 3 more make 5.
    if (!this.place()?.isAtEnd()) {
      this.setNewMessagesBadge(this.newMessages() + arrived.length);
    }
    // However many came together, only the last is announced and passed on in the event.
    const message = arrived[arrived.length - 1];
    this.announced.set(toPlainText(message.text));
    const news: AddonMessagesNewMessageData = { ...this.talk.where(), message };
    CoreEvents.trigger(AddonMessagesProvider.NEW_MESSAGE_EVENT, news, this.siteId);
  }

  private setNewMessagesBadge(count: number): void {
    this.newMessages.set(count);
  }

  protected scrollToFirstUnreadMessage(): void {
    const others = this.element.querySelectorAll<HTMLElement>('.addon-message-not-mine');
    // Counts the badge back from the last bubble of the others: with 9 such bubbles and 3 new
    // messages it scrolls to index 6, the first of the three.
    CoreDomUtils.instance.scrollToElement(this.content(), others[others.length - this.newMessages()]);
  }

  /** Only what somebody has seen is read: that is what the numbers elsewhere count. */
  private async markAsRead(): Promise<void> {
    // Where the unread ones begin can't be told any more once they are read.
    const isSeen = this.isVisible && !document.hidden && this.place()?.isAtEnd() && this.unreadMessageFrom();
    // Needs the page in view, the app not hidden, the reader at the end and the label position
    // settled. A position of -1 counts as settled, while 0 holds the marking back.
    if (this.talk.hasUnread && isSeen) {
      await this.talk.markAsRead();
    }
  }

  private setUnreadLabelPosition(): void {
    // Worked out once: as soon as the value is a message or -1, later calls leave it, so the label
    // doesn't move while the reader is in the conversation.
    if (!this.unreadMessageFrom()) {
      const unread = AddonMessages.instance.isGroupMessagingEnabled()
        ? (this.talk.conversation()?.unreadcount ?? 0)
        : undefined;
      // Without group messaging there is no unread count to go by, and undefined says so, which
      // differs from a count of 0.
      this.unreadMessageFrom.set(findFirstUnread(this.talk.messages(), this.currentUserId, unread));
    }
  }

  private hideUnreadLabel(): void {
    // A value of 0 is left alone, because -1 would count as settled and setUnreadLabelPosition
    // would never work out the place.
    if (this.unreadMessageFrom() > 0) {
      this.unreadMessageFrom.set(-1);
    }
  }

  // Writing

  protected async sendMessage(text: string): Promise<void> {
    const html = plainToHtml(text);
    const { conversation: known, otherMember, title } = this.talk;
    // A conversation that is just beginning has no record yet. It is then described as an
    // individual one that is no favourite, with the picture of the other member.
    const { type = AddonMessagesProvider.MESSAGE_CONVERSATION_TYPE_INDIVIDUAL, isfavourite = false } = known() ?? {};
    const imageurl = known()?.imageurl ?? otherMember()?.profileimageurl;
    const conversation = { type, isfavourite, name: title(), imageurl };
    const change = messageChange({ ...this.talk.where(), text: html, conversation });

    // The bubble appears before anything is saved. The key of the change ties the two together:
    // readWaiting and takeOut use it to find this very bubble.
    this.talk.add(change.key, html);
    this.drawn.update((count) => count + 1);
    this.hideUnreadLabel();
    this.place()?.scrollToEnd();
    // Inside the getter below, this would be the object handed to save, so the page is reached
    // through an arrow function.
    const isClosed = (): boolean => this.destroyRef.destroyed;
    const release = this.draft.hold(text);
    try {
      await AddonMessagesSync.instance.save(change, this.siteId, {
        release,
        resume: () => void this.draft.hold(text),
        // What is refused then stays in the conversation, with its reason.
        get isClosed() {
          // As a getter it answers for the moment in which save asks, since the page may be left
          // while the message is still on its way.
          return isClosed();
        },
      });
      await this.talk.readWaiting(change.key);
    } catch (error) {
      // The bubble goes before the text returns to the field, so the message isn't to be seen in
      // both places.
      this.talk.takeOut(change.key);
      await this.giveBack(text, error);
    } finally {
      release();
    }
  }

  /** Several refusals are told once. */
  private async giveBack(text: string, reason: unknown): Promise<void> {
    // The text is given back for each refusal, even while an alert is open; the flag holds back
    // only further alerts. It is lifted once the alert is closed, not when it appears.
    this.draft.giveBack(text);
    if (!this.isTellingRefusal) {
      this.isTellingRefusal = true;
      const alert = await CoreDomUtils.instance.showErrorModalDefault(reason, 'addon.messages.messagenotsent', true);
      await alert?.onDidDismiss();
      this.isTellingRefusal = false;
    }
  }

  /** What the site refused is sent again, since the user wants it. */
  protected async sendAgain(): Promise<void> {
    this.isBusy.set(true);
    try {
      // One after the other, in the order in which getItems gives them. The first that throws ends
      // the loop, and the ones behind it aren't tried in this round.
      for (const item of await AddonMessagesOffline.instance.getItems(this.talk.where(), this.siteId)) {
        await AddonMessagesSync.instance.syncNow(item, this.siteId);
      }
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.messages.messagenotsent', true);
    }
    // Read after success and failure alike, so that the list shows what is still waiting.
    await this.talk.readPending();
    this.isBusy.set(false);
  }

  // Messages one by one

  protected toggleDelete(): void {
    this.showDelete.update((shown) => !shown);
  }

  protected async deleteMessage(message: AddonMessagesShownMessage): Promise<void> {
    try {
      // Rejects when the user declines, which is why that catch returns without an error message.
      await CoreDomUtils.instance.showDeleteConfirm('addon.messages.deletemessageconfirmation');
    } catch {
      return;
    }
    try {
      await this.talk.delete(message);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.messages.errordeletemessage', true);
    }
    // With the last message gone there is nothing left to delete, so the delete mode ends by
    // itself.
    if (!this.count()) {
      this.showDelete.set(false);
    }
  }

  protected pressed(event: UIEvent): void {
    const item = (event.target as Element | null)?.closest<HTMLElement>('.addon-message');
    // The press may land on any element within a bubble, so the bubble around it is looked up and
    // its key leads to the message. A press outside the bubbles finds none, and nothing is copied.
    const message = this.talk.messages().find(({ key }) => key === item?.dataset['key']);
    if (message) {
      this.copyMessage(message);
    }
  }

  private copyMessage({ text }: AddonMessagesShownMessage): void {
    void CoreUtils.instance.copyToClipboard(toPlainText(text));
  }

  // People

  protected async viewInfo(): Promise<void> {
    if (!this.talk.isGroup()) {
      await CoreNavigator.instance.push('CoreUserProfilePage', { userId: this.talk.otherMember()?.id });
      return;
    }
    // Loaded only when the info of a group is asked for, so that opening a conversation doesn't
    // have to fetch that page's code.
    const { AddonMessagesConversationInfoPage } = await import('../conversation-info/conversation-info');
    const title = Translate.instance.instant('addon.messages.groupinfo');
    const userId = await openModal<number>(
      AddonMessagesConversationInfoPage,
      { conversationId: this.talk.id() },
      title,
    );
    // The modal gives the chosen member, or undefined if it was closed without a choice, and then
    // nothing opens. Choosing oneself leads to the profile where one can't write to oneself;
    // anybody else opens as a conversation, in the split view if there is one.
    if (userId === this.currentUserId && !AddonMessages.instance.canWriteToOneself()) {
      await CoreNavigator.instance.push('CoreUserProfilePage', { userId });
    } else if (userId) {
      await (this.panes ?? CoreNavigator.instance).push('AddonMessagesDiscussionPage', { userId });
    }
  }

  protected async blockUser(): Promise<void> {
    // The name becomes part of a question that may be shown as HTML, so its special characters are
    // escaped first.
    const name = CoreTextUtils.instance.escapeHTML(this.talk.otherMember()?.fullname);
    const question = Translate.instance.instant('addon.messages.blockuserconfirm', { $a: name });
    try {
      await CoreDomUtils.instance.showConfirm(
        question,
        undefined,
        Translate.instance.instant('addon.messages.blockuser'),
      );
    } catch {
      return;
    }
    await this.change((userId) => AddonMessages.instance.blockContact(userId, this.siteId));
  }

  protected async unblockUser(): Promise<void> {
    await this.change((userId) => AddonMessages.instance.unblockContact(userId, this.siteId));
  }

  protected async createContactRequest(): Promise<void> {
    await this.change((userId) => AddonMessages.instance.createContactRequest(userId, this.siteId));
  }

  protected async confirmContactRequest(): Promise<void> {
    await this.change((userId) => AddonMessages.instance.confirmContactRequest(userId, this.siteId));
  }

  protected async declineContactRequest(): Promise<void> {
    await this.change((userId) => AddonMessages.instance.declineContactRequest(userId, this.siteId));
  }

  /** All who show the other one hear of it, this page too. */
  private async change(work: (userId: number) => Promise<void>): Promise<void> {
    // The flag is set before the first await, so a second tap finds it set. sendAgain uses the
    // same flag, and none of these changes starts while it is sending.
    if (this.isBusy()) {
      // The second tap was quicker than the screen.
      return;
    }
    this.isBusy.set(true);
    try {
      await work(this.talk.otherMember()?.id ?? 0);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errorunexpected', true);
    }
    this.isBusy.set(false);
  }
}

/** The lines of a message, without its markup. */
function toPlainText(html: string): string {
  // Line breaks become newlines, and so do closing tags of paragraphs, divs, list items and
  // headings when another tag follows. Two paragraphs, One and Two, get one newline between them,
  // while the closing tag at the very end has no tag behind it and adds none. This comes before
  // decoding because the tags are what shows where a line ends.
  const lines = html.replace(/<br\s*\/?>\s*|<\/(p|div|li|h\d)>\s*(?=<)/gi, '\n');
  return CoreTextUtils.instance.decodeHTMLEntities(lines).trim();
}
