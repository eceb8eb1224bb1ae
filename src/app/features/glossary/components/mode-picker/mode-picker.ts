/*
 * Lists the given modes as radio buttons and marks the selected one. A pick closes the popover
 * with the key of the picked mode, which reaches the opener as the data of the dismissal.
 */
import { Component, input } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { TranslatePipe } from '@ngx-translate/core';
import { PopoverController } from '@/singletons/platform';
import type { AddonModGlossaryBrowseMode } from '../../services/browse-modes';

/** Lets the user choose how entries are listed, and closes with that. */
@Component({
  selector: 'addon-mod-glossary-mode-picker-popover',
  imports: [IonItem, IonRadio, IonRadioGroup, TranslatePipe],
  template: `
    <ion-radio-group
      [attr.aria-label]="'addon.mod_glossary.browsemode' | translate"
      [value]="selectedMode()"
      (ionChange)="modePicked($event, $event.detail.value)"
    >
      @for (mode of modes(); track mode.key) {
        <ion-item lines="none">
          <ion-radio [value]="mode.key">{{ mode.langkey | translate }}</ion-radio>
        </ion-item>
      }
    </ion-radio-group>
  `,
})
export class AddonModGlossaryModePickerPopoverComponent {
  readonly modes = input<readonly AddonModGlossaryBrowseMode[]>([]);
  readonly selectedMode = input<AddonModGlossaryBrowseMode['key']>();

  protected modePicked(event: Event, key: AddonModGlossaryBrowseMode['key']): void {
    // Ionic's change event bubbles through the DOM, so without this an ancestor that listens for
    // ionChange would get the pick as well.
    event.stopPropagation();
    // Nobody here waits for the closing, hence the void.
    void PopoverController.instance.dismiss(key);
  }
}
