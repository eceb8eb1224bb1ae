/*
 * Switches between a text area and formatted text for the peercomment of one answer. Typing
 * changes the record that was passed in, so there is no output to listen to and the parent sees
 * the new text in its own list. A null from the text area is stored as an empty text.
 */
import { Component, input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonItem } from '@ionic/angular/ion-item';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { CoreInputErrorsComponent } from '@/components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@/components/mark-required/mark-required';
import { CoreFormatTextDirective } from '@/directives/format-text';
import type { AddonModWorkshopAnswer } from '../services/workshop-records';

/** What a reviewer says to one question. */
@Component({
  selector: 'addon-mod-workshop-comment',
  imports: [
    CoreFormatTextDirective,
    CoreInputErrorsComponent,
    CoreMarkRequiredComponent,
    FormsModule,
    IonItem,
    IonTextarea,
  ],
  template: `
    @if (edit()) {
      <ion-item lines="none">
        <ion-textarea
          autoGrow
          rows="2"
          labelPlacement="stacked"
          [name]="name()"
          [ngModel]="answer().peercomment"
          (ngModelChange)="answer().peercomment = $event ?? ''"
        >
          <span slot="label" [core-mark-required]="required()">{{ label() }}</span>
        </ion-textarea>
      </ion-item>
      @if (error()) {
        <core-input-errors [errorText]="error()" />
      }
    } @else {
      <dl class="core-facts">
        <div class="long">
          <dt>{{ label() }}</dt>
          <dd>
            <core-format-text
              contextLevel="module"
              [text]="answer().peercomment"
              [contextInstanceId]="moduleId()"
              [courseId]="courseId()"
            />
          </dd>
        </div>
      </dl>
    }
  `,
  styleUrl: './answers.css',
})
export class AddonModWorkshopCommentComponent {
  /**
   * Shared with the parent and changed in place. Passing a copy would lose what the user types.
   */
  readonly answer = input.required<AddonModWorkshopAnswer>();
  /**
   * Must differ between the questions of one form; the strategies append the place of the
   * question, as in "peercomment_0".
   */
  readonly name = input.required<string>();
  readonly label = input.required<string>();
  readonly edit = input(false);
  /**
   * Puts the mark on the label and checks nothing itself; a message about an empty comment has to
   * come in through error.
   */
  readonly required = input(false);
  /**
   * Appears just while editing; undefined or an empty text shows no message.
   */
  readonly error = input<string>();
  readonly moduleId = input.required<number>();
  readonly courseId = input.required<number>();
}
