/*
 * Shows a longer text, marked as long, or edits it in the rich text editor. The editor takes the
 * control as a plain input instead of through formControl, so ReactiveFormsModule is not among the
 * imports. Automatic saving is on, and the editor also gets the control's name, the context and an
 * element id; for the shortname 'bio' that id is 'profile_field_bio'.
 */
import { Component } from '@angular/core';
import { FormControl } from '@angular/forms';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { CoreInputErrorsComponent } from '@/components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@/components/mark-required/mark-required';
import { CoreRichTextEditorComponent } from '@/components/rich-text-editor/rich-text-editor';
import type { CoreUserProfileField } from '../services/profile-field';
import { ProfileFieldBase } from './profile-field-base';
import { ProfileFieldValueComponent } from './profile-field-value';

/** A profile field with a longer text. */
@Component({
  selector: 'addon-user-profile-field-textarea',
  imports: [
    CoreInputErrorsComponent,
    CoreMarkRequiredComponent,
    CoreRichTextEditorComponent,
    IonItem,
    IonLabel,
    ProfileFieldValueComponent,
  ],
  styleUrl: './profile-field.css',
  template: `
    @if (mode() === 'show') {
      <addon-user-profile-field-value [of]="this" [text]="field()?.value?.toString()" [isLong]="true" />
    } @else if (mode() === 'edit') {
      <ion-item>
        <div class="rich-text">
          <ion-label>
            <span [core-mark-required]="required()">{{ field()?.name }}</span>
          </ion-label>
          <core-rich-text-editor
            [control]="control"
            [placeholder]="field()?.name ?? ''"
            [name]="modelName()"
            [autoSave]="true"
            [contextLevel]="contextLevel()"
            [contextInstanceId]="contextInstanceId()"
            [elementId]="'profile_field_' + field()?.shortname"
          />
        </div>
      </ion-item>
      <core-input-errors [control]="control" />
    }
  `,
})
export class AddonUserProfileFieldTextareaComponent extends ProfileFieldBase<string> {
  /**
   * The editor, the error messages and the form all work on this one instance, so what is typed
   * reaches all three.
   */
  protected readonly control = new FormControl('', { nonNullable: true });

  /**
   * A missing default becomes '', which the required rule then rejects until something is written.
   */
  protected initialValue({ defaultdata = '' }: CoreUserProfileField): string {
    return defaultdata;
  }
}
