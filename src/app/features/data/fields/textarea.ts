/*
 * Edits a text with markup in a rich text editor, and searches in it with a plain input; other
 * modes draw nothing. While the editor is on screen, an effect copies its outdated state into the
 * form as an extra control beside the field's own. That lets code that holds only the form see the
 * state.
 */
import { Component, effect, untracked, viewChild } from '@angular/core';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { IonInput } from '@ionic/angular/ion-input';
import { CoreRichTextEditorComponent } from '@/components/rich-text-editor/rich-text-editor';
import { AddonModDataFieldComponent } from './field-component';
import { AddonModDataFieldInputComponent } from './field-input';
import { OUTDATED, controlName } from './rules';

/** A text with markup. */
@Component({
  selector: 'addon-mod-data-field-textarea',
  imports: [AddonModDataFieldInputComponent, CoreRichTextEditorComponent, IonInput, ReactiveFormsModule],
  template: `
    @switch (mode()) {
      @case ('edit') {
        <addon-mod-data-field-input [of]="this" [control]="control()">
          <core-rich-text-editor
            contextLevel="module"
            [control]="control()"
            [placeholder]="field().name"
            [elementId]="'field_' + field().id"
            [component]="component"
            [componentId]="componentId()"
            [contextInstanceId]="componentId()"
            [draftExtraParams]="{ entry: entryId() ?? 0 }"
          />
        </addon-mod-data-field-input>
      }
      @case ('search') {
        <ion-input
          labelPlacement="stacked"
          [formControl]="control()"
          [placeholder]="field().name"
          [aria-label]="field().name"
        />
      }
    }
  `,
})
export class AddonModDataFieldTextareaComponent extends AddonModDataFieldComponent {
  /**
   * Undefined until the editor is rendered, and in every mode but edit.
   */
  private readonly editor = viewChild(CoreRichTextEditorComponent);

  constructor() {
    super();
    // Runs again when the editor appears or its state changes.
    effect(() => {
      const isOutdated = this.editor()?.isOutdated();
      // False is a real answer and is stored too; only undefined is skipped.
      if (isOutdated !== undefined) {
        // Untracked, so that reading the form and the field doesn't make the effect depend on
        // them. For field 12 the control is f_12_outdated. readContent takes only the ends that
        // getControls names, so this flag stays out of the content.
        untracked(() => this.form()?.setControl(controlName(this.field(), OUTDATED), new FormControl(isOutdated)));
      }
    });
  }
}
