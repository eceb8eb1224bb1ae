/*
 * Shows the files of a submission, or lets the user change them when `edit` is set. Both modes
 * draw on one list, copied from the plugin record, which the attachments element changes in place.
 * When the submission is saved, `getInput` hands over that same list together with the name of the
 * part it belongs to.
 */
import { Component, computed, input } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { CoreAttachmentsComponent } from '@/components/attachments/attachments';
import { CoreFilesComponent } from '@/components/files/files';
import { AddonModAssignProvider } from '../services/assign';
import type { AddonModAssignAssign, AddonModAssignPlugin } from '../services/assign-records';
import { filesOf } from '../services/plugin-records';
import type { AddonModAssignPluginInput, AddonModAssignSubmissionEditor } from '../services/submission-delegate';
import { FILES_PART } from './submission-inputs';

/** Files that are handed in. */
@Component({
  selector: 'addon-mod-assign-submission-file',
  imports: [CoreAttachmentsComponent, CoreFilesComponent, IonItem, IonItemDivider, IonLabel],
  template: `
    @if (edit()) {
      <ion-item-divider>
        <ion-label>{{ plugin().name }}</ion-label>
      </ion-item-divider>
      <core-attachments
        [files]="files()"
        [maxSize]="configs()['maxsubmissionsizebytes']"
        [maxSubmissions]="configs()['maxfilesubmissions']"
        [component]="component"
        [componentId]="assign().cmid"
        [draftExtraParams]="{ action: 'editsubmission' }"
        [allowOffline]="allowOffline()"
        [acceptedTypes]="configs()['filetypeslist']"
      />
    } @else if (files().length) {
      <ion-item lines="none">
        <ion-label class="ion-text-wrap">
          <h2>{{ plugin().name }}</h2>
        </ion-label>
      </ion-item>
      <core-files [files]="files()" [component]="component" [componentId]="assign().cmid" [alwaysDownload]="true" />
    }
  `,
})
export class AddonModAssignSubmissionFileComponent implements AddonModAssignSubmissionEditor {
  readonly assign = input.required<AddonModAssignAssign>();
  readonly plugin = input.required<AddonModAssignPlugin>();
  /**
   * The plugin's settings by name, all of them strings; a setting that is missing arrives at the
   * attachments element as undefined.
   */
  readonly configs = input<Record<string, string>>({});
  readonly edit = input(false);
  readonly allowOffline = input(false);

  protected readonly component = AddonModAssignProvider.COMPONENT;
  /** A list of its own: the user changes it in place. */
  protected readonly files = computed(() => [...filesOf(this.plugin())]);

  /**
   * Works because a computed value is kept until its source changes: this is the very array that
   * the user has been editing. A new plugin record would build a fresh copy and drop the edits.
   * Changes in place don't notify the signal either, so nothing should rely on `files()` to react
   * to them. The part's name has to go along, as `applyFiles` ignores files without it.
   */
  getInput(): AddonModAssignPluginInput {
    return { files: this.files(), filesPart: FILES_PART };
  }
}
