/*
 * Lists the subwikis of a wiki in a popover and hands the chosen owner back to whoever opened it.
 * A row that can't be edited and has an id of 0 or less is disabled, as there is nothing to read
 * or write.
 */
import { Component, input } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonIcon } from '@ionic/angular/ion-icon';
import { CorePlainNamePipe } from '@/pipes/plain-name';
import { PopoverController } from '@/singletons/platform';
import type { AddonModWikiNamedSubwiki } from '../../services/subwiki-names';
import { AddonModWikiOwner, isOwnedBy } from '../../services/wiki-records';

/** Lets the user choose whose part of a wiki to read, and closes with that. */
@Component({
  selector: 'addon-mod-wiki-subwiki-picker',
  imports: [CorePlainNamePipe, IonIcon, IonItem, IonItemDivider, IonLabel, IonList],
  template: `
    <ion-list lines="none">
      @for (subwiki of subwikis(); track $index) {
        @if (subwiki.label && subwiki.label !== subwikis()[$index - 1]?.label) {
          <ion-item-divider>
            <ion-label>{{ subwiki.label | corePlainName }}</ion-label>
          </ion-item-divider>
        }
        <ion-item
          button
          [detail]="false"
          [disabled]="!subwiki.canedit && subwiki.id <= 0"
          [class.core-primary-selected-item]="isSubwikiSelected(subwiki)"
          [attr.aria-current]="isSubwikiSelected(subwiki) ? 'true' : null"
          (click)="openSubwiki(subwiki)"
        >
          <ion-label class="ion-text-wrap">{{ subwiki.name | corePlainName }}</ion-label>
          @if (isSubwikiSelected(subwiki)) {
            <ion-icon slot="end" name="checkmark" aria-hidden="true" />
          }
        </ion-item>
      }
    </ion-list>
  `,
})
export class AddonModWikiSubwikiPickerComponent {
  /**
   * Those with the same label must stand next to each other: a heading appears wherever the label
   * differs from that of the row before.
   */
  readonly subwikis = input<readonly AddonModWikiNamedSubwiki[]>([]);
  readonly selected = input<AddonModWikiOwner>();

  /**
   * Compares owners, not ids or objects, so a bare group and user are enough to mark a row.
   * Without a selection no row is marked.
   */
  protected isSubwikiSelected(subwiki: AddonModWikiOwner): boolean {
    const selected = this.selected();
    return !!selected && isOwnedBy(selected)(subwiki);
  }

  /**
   * The row passes its whole subwiki, but only the two owner fields go back, so the caller's
   * choice carries no names or rights.
   */
  protected openSubwiki({ groupid, userid }: AddonModWikiOwner): void {
    void PopoverController.instance.dismiss({ groupid, userid } satisfies AddonModWikiOwner);
  }
}
