import { Component, WritableSignal, effect, input, linkedSignal, untracked } from '@angular/core';
import { FormControl } from '@angular/forms';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreAttachmentsComponent } from '@/components/attachments/attachments';
import { CoreRichTextEditorComponent } from '@/components/rich-text-editor/rich-text-editor';
import { AddonModForumProvider } from '../../services/forum';
import type { AddonModForumPostData, AddonModForumRecord } from '../../services/forum-records';

/**
 * The fields of a post: subject, text and attachments. Between its tags stand the other fields of a form; those marked
 * "advanced" are shown on demand, with the attachments.
 */
@Component({
  selector: 'addon-mod-forum-post-form',
  imports: [CoreAttachmentsComponent, CoreRichTextEditorComponent, IonIcon, IonInput, IonItem, IonLabel, TranslatePipe],
  templateUrl: './post-form.html',
  styleUrl: './post-form.css',
})
export class AddonModForumPostFormComponent {
  /** What is being written. */
  readonly data = input.required<WritableSignal<AddonModForumPostData>>();
  readonly forum = input<AddonModForumRecord>();
  /** Under which the text stands in the form. */
  readonly name = input.required<string>();
  /** The key of what the empty text says. */
  readonly placeholder = input('addon.mod_forum.replyplaceholder');
  /** Which draft belongs to the form. */
  readonly draftExtraParams = input<Readonly<Record<string, unknown>>>();
  readonly canAttach = input(true);
  /** Whether there is more than attachments to show on demand. */
  readonly hasAdvanced = input(false);
  readonly startsAdvanced = input(false);
  /** Whether the user has asked for the form to write in it at once. */
  readonly startsFocused = input(false);

  protected readonly component = AddonModForumProvider.COMPONENT;
  protected readonly messageControl = new FormControl<string | null>(null);
  protected readonly advanced = linkedSignal(() => this.startsAdvanced());

  constructor() {
    effect(() => {
      const { message } = this.data()();
      untracked(() => {
        if ((message ?? '') !== (this.messageControl.value ?? '')) {
          this.messageControl.setValue(message);
        }
      });
    });
  }

  protected changeSubject(subject: string | null | undefined): void {
    this.data().update((data) => ({ ...data, subject: subject ?? '' }));
  }

  protected onMessageChange(message: string): void {
    this.data().update((data) => ({ ...data, message }));
  }

  protected toggleAdvanced(): void {
    this.advanced.update((advanced) => !advanced);
  }
}
