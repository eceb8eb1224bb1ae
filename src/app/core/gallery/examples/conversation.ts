/*
 * Shows the parts of a conversation: notes on messages that aren't on the site yet, the delete
 * button and the form for sending. Signals hold what reacts to the user: one adds or removes the
 * third message, one shares its text with the first form, and one keeps what that form submitted
 * last.
 */
import { Component, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { CoreDeleteButtonComponent } from '@/components/delete-button/delete-button';
import { CoreNotSentComponent } from '@/components/not-sent/not-sent';
import { CoreSendMessageFormComponent } from '@/components/send-message-form/send-message-form';
import { openLateralModal } from '@/singletons/lateral-modal';
import { GalleryState } from '../state';

/**
 * The third message sits in a condition because animate.enter and animate.leave work when an
 * element joins or leaves the page; hiding it with a style would start neither. Restoring it sets
 * the signal to false, while "Slide" flips it.
 */
@Component({
  selector: 'app-gallery-conversation',
  imports: [
    CoreDeleteButtonComponent,
    CoreNotSentComponent,
    CoreSendMessageFormComponent,
    GalleryState,
    IonButton,
    IonItem,
    IonLabel,
  ],
  template: `
    <app-gallery-state name="Not on the site yet">
      <ion-item>
        <ion-label class="ion-text-wrap">
          <h3>What a windy day that was.</h3>
          <core-not-sent />
        </ion-label>
      </ion-item>
      <ion-item>
        <ion-label class="ion-text-wrap">
          <h3>See you at the harbour!</h3>
          <core-not-sent refusal="The discussion is locked." />
        </ion-label>
      </ion-item>
      @if (deleting()) {
        <ion-item animate.enter="core-slide-in-end" animate.leave="core-slide-out-end">
          <ion-label class="ion-text-wrap">
            <h3>Bring boots.</h3>
            <core-not-sent [deleted]="true" />
          </ion-label>
          <core-delete-button slot="end" [deleted]="true" (onRestore)="deleting.set(false)" />
        </ion-item>
      }
      <ion-button fill="outline" (click)="deleting.set(!deleting())">Slide</ion-button>
      <ion-button fill="outline" (click)="openPanel()">Panel at the side</ion-button>
    </app-gallery-state>
    <app-gallery-state name="core-send-message-form">
      <core-send-message-form [(message)]="text" placeholder="New message" (onSubmit)="sent.set($event)" />
      <p role="status">Sent: {{ sent() }}</p>
    </app-gallery-state>
    <app-gallery-state name="A long text, sending">
      <core-send-message-form [message]="long" [sendDisabled]="true" />
    </app-gallery-state>
  `,
})
export class ConversationExample {
  /**
   * Bound both ways, so a change in the form arrives here and a change here arrives in the form.
   */
  protected readonly text = signal('');
  protected readonly sent = signal('');
  /**
   * Starts as true, so the first press of "Slide" takes the message away and the second brings it
   * back.
   */
  protected readonly deleting = signal(true);
  /**
   * Each copy ends in a line break, which makes eight lines of text and an empty one after them.
   */
  protected readonly long = 'The tide table is on the wall beside the door.\n'.repeat(8);

  protected async openPanel(): Promise<void> {
    await openLateralModal(CoreNotSentComponent, {}, 'Panel');
  }
}
