/*
 * Shows a field that holds a file in one of three ways, chosen by the mode: an attachment picker
 * in edit mode, a text input bound to the field's main control in search mode, and a list of files
 * otherwise. The picker and the list share one computed array taken from the field's value. An
 * entry without an id yet is passed to the picker as entry 0.
 */
import { Component, computed } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { IonInput } from '@ionic/angular/ion-input';
import { CoreAttachmentsComponent } from '@/components/attachments/attachments';
import { CoreFilesComponent } from '@/components/files/files';
import { AddonModDataFieldComponent } from './field-component';
import { AddonModDataFieldInputComponent } from './field-input';

/** One file. */
@Component({
  selector: 'addon-mod-data-field-file',
  imports: [
    AddonModDataFieldInputComponent,
    CoreAttachmentsComponent,
    CoreFilesComponent,
    IonInput,
    ReactiveFormsModule,
  ],
  template: `
    @switch (mode()) {
      @case ('edit') {
        <addon-mod-data-field-input [of]="this">
          <core-attachments
            maxSubmissions="1"
            [files]="files()"
            [maxSize]="maxSizeBytes()"
            [component]="component"
            [componentId]="componentId()"
            [draftExtraParams]="{ field: field().id, entry: entryId() ?? 0 }"
            [allowOffline]="true"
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
      @default {
        <core-files [files]="files()" [component]="component" [componentId]="componentId()" [alwaysDownload]="true" />
      }
    }
  `,
})
export class AddonModDataFieldFileComponent extends AddonModDataFieldComponent {
  /** In a form the list of the screen, which the user changes. */
  protected readonly files = computed(() => this.value()?.files ?? []);
  /**
   * A missing, empty or non-numeric param3 ends as 0, so the picker doesn't get NaN: "1048576"
   * gives 1048576, "abc" gives 0.
   */
  protected readonly maxSizeBytes = computed(() => Number(this.field().param3) || 0);
}
