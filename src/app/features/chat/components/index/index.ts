/*
 * Shows the start screen of a chat activity, with a notice about the next session and buttons that
 * lead to the room and the past sessions. The frame component receives this object itself and
 * draws the common parts around its content. What read returns supplies the activity, from which
 * the notice and the buttons follow. Both buttons open pages by the names that AddonModChatModule
 * registers and pass the same parameters.
 */
import { Component, computed, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CoreCourseActivityFrameComponent } from '@/core/courses/frame/activity-frame';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import type { CoreActivityContent } from '@/core/courses/frame/resource-frame';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreNavigator, CoreTimeUtils } from '@/singletons/companions';
import { AddonModChat, AddonModChatProvider } from '../../services/chat';
import type { AddonModChatRecord } from '../../services/chat-records';

/** The screen of a chat: the way into its room, and to what was said before. */
@Component({
  selector: 'addon-mod-chat-index',
  imports: [CoreCourseModuleFrameComponent, CoreNoticeComponent, IonButton, IonIcon, TranslatePipe],
  template: `
    <core-course-module-frame [frame]="this">
      @if (chatInfo(); as info) {
        <core-notice icon="time">{{ 'addon.mod_chat.sessionstart' | translate: { $a: info } }}</core-notice>
      }
      @if (activity()) {
        <div class="core-actions one-column">
          <ion-button (click)="enterChat()">
            {{ 'addon.mod_chat.enterchat' | translate }}
            <ion-icon slot="end" name="arrow-forward" aria-hidden="true" />
          </ion-button>
          @if (sessionsAvailable) {
            <ion-button fill="outline" (click)="viewSessions()">
              {{ 'addon.mod_chat.viewreport' | translate }}
            </ion-button>
          }
        </div>
      }
    </core-course-module-frame>
  `,
})
export class AddonModChatIndexComponent extends CoreCourseActivityFrameComponent<
  CoreActivityContent<AddonModChatRecord>
> {
  override readonly component = AddonModChatProvider.COMPONENT;
  protected override readonly viewed = ['mod_chat_view_chat', 'chatid'] as const;
  override readonly canRemoveFiles = signal(false);

  /**
   * Asked once, when the component is created; the button for past sessions depends on it.
   */
  protected readonly sessionsAvailable = AddonModChat.instance.areSessionsAvailable();
  /** When the next session begins; nothing when none is announced or it has begun. */
  protected readonly chatInfo = computed(() => {
    // Before the activity is there, both values are 0, so the wait is negative and no notice
    // appears.
    const { chattime = 0, schedule = 0 } = this.activity() ?? {};
    // Both times are in seconds. With 90 seconds left, wait is 90 and the notice shows; at 0 or
    // below it doesn't, nor when schedule is 0.
    const wait = chattime - CoreTimeUtils.instance.timestamp();
    return schedule && wait > 0
      ? {
          date: CoreTimeUtils.instance.userDate(chattime * 1000),
          fromnow: CoreTimeUtils.instance.formatTime(wait),
        }
      : undefined;
  });

  protected enterChat(): void {
    void CoreNavigator.instance.push('AddonModChatChatPage', this.place());
  }

  protected viewSessions(): void {
    void CoreNavigator.instance.push('AddonModChatSessionsPage', this.place());
  }

  protected override async read(options: CoreReadOptions): Promise<CoreActivityContent<AddonModChatRecord>> {
    // The chat is looked up by course and course module; its own id is known only from the result.
    return { activity: await AddonModChat.instance.getChat(this.courseId(), this.module().id, options) };
  }

  private place() {
    // The chatId is undefined until the activity has been read, which is why the template shows
    // the buttons only after that.
    return { chatId: this.activity()?.id, courseId: this.courseId(), cmId: this.module().id };
  }
}
