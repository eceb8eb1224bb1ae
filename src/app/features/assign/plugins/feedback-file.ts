/*
 * Shows the files of one feedback plugin under the plugin's name, and nothing at all while the
 * list is empty. The list is derived from the plugin input, so a new plugin record redraws it. The
 * same class is exported under a second name, so a change to the template or the inputs reaches
 * users of both names.
 */
import { Component, computed, input } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { CoreFilesComponent } from '@/components/files/files';
import { AddonModAssignProvider } from '../services/assign';
import type { AddonModAssignAssign, AddonModAssignPlugin } from '../services/assign-records';
import { filesOf } from '../services/plugin-records';

/** Files that come back with the grade: a marked copy, something to read. */
@Component({
  selector: 'addon-mod-assign-feedback-file',
  imports: [CoreFilesComponent, IonItem, IonLabel],
  template: `
    @if (files().length) {
      <ion-item lines="none">
        <ion-label class="ion-text-wrap">
          <h2>{{ plugin().name }}</h2>
        </ion-label>
      </ion-item>
      <core-files [files]="files()" [component]="component" [componentId]="assign().cmid" [alwaysDownload]="true" />
    }
  `,
})
export class AddonModAssignFeedbackFileComponent {
  readonly assign = input.required<AddonModAssignAssign>();
  readonly plugin = input.required<AddonModAssignPlugin>();

  protected readonly component = AddonModAssignProvider.COMPONENT;
  /**
   * Handed on as it comes from the record, without a copy, since this component only displays the
   * list.
   */
  protected readonly files = computed(() => filesOf(this.plugin()));
}

/** A marked copy is a file like the others. */
export { AddonModAssignFeedbackFileComponent as AddonModAssignFeedbackEditpdfComponent };
