import { Component, computed, input, linkedSignal } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreNearViewportDirective } from '@/directives/near-viewport';
import type { AddonModChatRow } from '../../services/chat-records';

/** So many messages are drawn at first, and so many more while somebody reads further up. */
const DRAWN_FIRST = 60;
const DRAWN_IN_A_FRAME = 10;

/** What was said in a chat: now in the room, or in a session of the past. */
@Component({
  selector: 'addon-mod-chat-messages',
  imports: [
    CoreFormatTextDirective,
    CoreNearViewportDirective,
    CoreUserAvatarComponent,
    IonAvatar,
    IonIcon,
    TranslatePipe,
  ],
  templateUrl: './messages.html',
  styleUrls: ['../../../../components/message-bubbles/message-bubbles.css', './messages.css'],
  host: { class: 'messages', role: 'log', 'aria-live': 'polite' },
})
export class AddonModChatMessagesComponent {
  readonly rows = input.required<readonly AddonModChatRow[]>();
  /** The user's own text that is on its way. */
  readonly sending = input<string>();
  readonly currentUserId = input.required<number>();
  readonly cmId = input.required<number>();
  readonly courseId = input.required<number>();
  /** The end is read first, and what came before it is drawn on the way up. */
  readonly fromEnd = input(false);

  protected readonly drawn = linkedSignal(() => (this.fromEnd() ? DRAWN_FIRST : Infinity));
  protected readonly drawnRows = computed(() =>
    this.drawn() < this.rows().length ? this.rows().slice(-this.drawn()) : this.rows(),
  );

  protected drawMore(): void {
    this.drawn.update((count) => count + DRAWN_IN_A_FRAME);
  }
}
