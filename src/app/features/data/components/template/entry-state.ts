import { Component, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreNotSentComponent } from '@/components/not-sent/not-sent';
import type { AddonModDataEntry } from '../../services/data-records';

/** What others don't see of an entry yet: changes that wait on the device, or all of it until a teacher has read it. */
@Component({
  selector: 'addon-mod-data-entry-state',
  imports: [CoreNotSentComponent, IonIcon, TranslatePipe],
  template: `
    @if (entry().hasOffline) {
      <core-not-sent [deleted]="!!entry().deleted" [refusal]="entry().refusal" />
    }
    @if (!entry().approved) {
      <span><ion-icon name="eye-off" aria-hidden="true" /> {{ 'addon.mod_data.notapproved' | translate }}</span>
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      gap: var(--core-space-1) var(--core-space-3);
      color: var(--core-muted-text);
      font-size: var(--core-text-note);
      font-weight: normal;
    }

    ion-icon {
      vertical-align: -0.125em;
    }
  `,
})
export class AddonModDataEntryStateComponent {
  readonly entry = input.required<AddonModDataEntry>();
}
