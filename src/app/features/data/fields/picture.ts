/*
 * Shows a field that holds a picture, with four templates chosen by the mode. Editing pairs an
 * image picker with a control for the alternative text, and searching uses one text input. The
 * list draws a small copy inside a button that emits the entry's id, and the remaining modes draw
 * the picture itself at the size set in the field. The last two draw nothing when there is no
 * file.
 */
import { Component, computed } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { IonInput } from '@ionic/angular/ion-input';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreAttachmentsComponent } from '@/components/attachments/attachments';
import { CoreExternalContentDirective } from '@/directives/external-content';
import { isFileEntry } from '@/services/utils/utils/files';
import { AddonModDataFieldComponent } from './field-component';
import { AddonModDataFieldInputComponent } from './field-input';
import { pictureOf, thumbOf } from './rules';

/** One picture. In a list it leads to its entry. */
@Component({
  selector: 'addon-mod-data-field-picture',
  imports: [
    AddonModDataFieldInputComponent,
    CoreAttachmentsComponent,
    CoreExternalContentDirective,
    IonInput,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  template: `
    @switch (mode()) {
      @case ('edit') {
        <addon-mod-data-field-input [of]="this">
          <core-attachments
            acceptedTypes="image"
            maxSubmissions="1"
            [files]="files()"
            [maxSize]="maxSizeBytes()"
            [component]="component"
            [componentId]="componentId()"
            [draftExtraParams]="{ field: field().id, entry: entryId() ?? 0 }"
            [allowOffline]="true"
          />
        </addon-mod-data-field-input>
        <ion-input
          labelPlacement="stacked"
          [label]="'addon.mod_data.alttext' | translate"
          [formControl]="control('_alttext')"
          [placeholder]="'addon.mod_data.alttext' | translate"
        />
      }
      @case ('search') {
        <ion-input
          labelPlacement="stacked"
          [formControl]="control()"
          [placeholder]="field().name"
          [aria-label]="field().name"
        />
      }
      @case ('list') {
        @if (imageUrl(); as url) {
          <button type="button" (click)="gotoEntry.emit(entryId()!)">
            <img
              core-external-content
              [src]="url"
              [alt]="title()"
              [component]="component"
              [componentId]="componentId()"
            />
          </button>
        }
      }
      @default {
        @if (imageUrl(); as url) {
          <img
            core-external-content
            [src]="url"
            [alt]="title()"
            [attr.width]="width()"
            [attr.height]="height()"
            [component]="component"
            [componentId]="componentId()"
          />
        }
      }
    }
  `,
  styles: `
    button {
      padding: 0;
      background: none;
      border: 0;
      cursor: pointer;
    }

    img {
      max-width: 100%;
      height: auto;
    }
  `,
})
export class AddonModDataFieldPictureComponent extends AddonModDataFieldComponent {
  /** In a form the list of the screen, which the user changes. */
  protected readonly files = computed(() => this.value()?.files ?? []);
  /**
   * Missing or non-numeric text becomes 0 rather than NaN.
   */
  protected readonly maxSizeBytes = computed(() => Number(this.field().param3) || 0);
  /**
   * The picture rules keep the control `_alttext` in content1, so this is the alternative text.
   * Without one the image gets an empty alt.
   */
  protected readonly title = computed(() => this.value()?.content1 ?? '');
  /**
   * Null makes Angular leave the attribute out, so an empty, zero or non-numeric param1 doesn't
   * give the image a width of 0.
   */
  protected readonly width = computed(() => Number(this.field().param1) || null);
  protected readonly height = computed(() => Number(this.field().param2) || null);
  /**
   * Undefined without a file, which the template uses to skip the image.
   */
  protected readonly imageUrl = computed(() => {
    // With content "cat.jpg" and the files cat.jpg and thumb_cat.jpg, a list gets thumb_cat.jpg
    // and the other modes cat.jpg. Where no small copy exists, thumbOf falls back to the picture,
    // so lists still show something.
    const file = this.mode() === 'list' ? thumbOf(this.value()) : pictureOf(this.value());
    // A file entry has no fileurl and gives its address through toURL; files described by the site
    // carry theirs in fileurl.
    return file && (isFileEntry(file) ? file.toURL() : file.fileurl);
  });
}
