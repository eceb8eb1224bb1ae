/*
 * Shows a message, a text field and a row of buttons, and gives the typed text to the handler of
 * the button pressed. The text signal is the shared state: the field writes it, the handlers
 * receive it, and the leave check reads it to decide whether closing needs a question. Pressing a
 * button closes the modal unless its handler refuses.
 */
import { Component, computed, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { askBeforeLeaving } from '@/services/leave-checks';
import type { CorePromptButton } from '@/singletons/overlays';
import { ModalController } from '@/singletons/platform';

/** Asks for a text of several lines. It is closed with its buttons only. */
@Component({
  selector: 'page-core-viewer-textarea',
  imports: [CoreFormatTextDirective, CoreModalHeaderComponent, IonButton, IonContent, IonTextarea],
  template: `
    <ion-header [modalTitle]="title()" [closable]="false" />
    <ion-content class="ion-padding">
      <div class="prompt-message"><core-format-text [text]="message()" /></div>
      <ion-textarea
        name="feedback"
        fill="outline"
        [autoGrow]="true"
        [rows]="1"
        [placeholder]="placeholder()"
        [attr.aria-label]="title()"
        [value]="text()"
        (ionInput)="text.set($event.detail.value ?? '')"
      />
      <div class="prompt-button-group">
        @for (button of buttonRecords(); track button) {
          <ion-button fill="clear" [class]="['prompt-button', button.cssClass ?? '']" (click)="buttonClicked(button)">
            {{ button.text }}
          </ion-button>
        }
      </div>
    </ion-content>
  `,
  styles: `
    .prompt-message {
      margin-bottom: var(--core-space-4);
    }
    .prompt-button-group {
      display: flex;
      flex-wrap: wrap;
      justify-content: end;
      margin-top: var(--core-space-4);
    }
  `,
})
export class CoreViewerTextAreaPage {
  readonly title = input('');
  /** Site HTML. */
  readonly message = input('');
  readonly placeholder = input('');
  /**
   * A plain string is a button with a label alone; with no handler to refuse, it closes the
   * prompt, and its role is undefined.
   */
  readonly buttons = input.required<(string | CorePromptButton)[]>();

  protected readonly text = signal('');
  /**
   * Being computed, it keeps the same objects until the input changes, which the template relies
   * on when it tracks buttons by identity.
   */
  protected readonly buttonRecords = computed(() =>
    this.buttons().map((button) => (typeof button === 'string' ? { text: button } : button)),
  );

  /**
   * Turns the leave check off once a button has been accepted. Text of nothing but spaces never
   * raises the question.
   */
  private isAnswered = false;

  constructor() {
    // A tap beside it must not cost what was typed.
    askBeforeLeaving({ hasChanges: () => !this.isAnswered && !!this.text().trim() });
  }

  protected buttonClicked({ handler, role }: CorePromptButton): void {
    // Only an exact false keeps the prompt open. A missing handler or one that returns nothing
    // counts as acceptance, and so would a promise, as the result is not awaited.
    if (handler?.(this.text()) !== false) {
      // This must come before dismiss(), or the leave check would ask about text that was just
      // accepted.
      this.isAnswered = true;
      // The data is undefined: the text leaves through the handler, and the opener learns the role
      // alone.
      void ModalController.instance.dismiss(undefined, role);
    }
  }
}
