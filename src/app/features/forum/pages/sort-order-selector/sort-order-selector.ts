/*
 * Shows the given orders in a modal and hands the chosen one back as the data of the dismissal;
 * applying it is left to the opener.
 */
import { Component, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { ModalController } from '@/singletons/platform';
import type { AddonModForumSortOrder } from '../../services/forum-records';

/** Lets the user choose an order, and closes with it. */
@Component({
  selector: 'page-addon-mod-forum-sort-order-selector',
  imports: [CoreModalHeaderComponent, IonContent, IonItem, IonLabel, IonList, TranslatePipe],
  templateUrl: './sort-order-selector.html',
})
export class AddonModForumSortOrderSelectorPage {
  readonly sortOrders = input<readonly AddonModForumSortOrder[]>([]);
  /** The value of the order in force. */
  readonly selected = input<number>();

  protected closeModal(): void {
    // Closes without data, which is how the opener tells this from a choice.
    void ModalController.instance.dismiss();
  }

  protected selectSortOrder(order: AddonModForumSortOrder): void {
    // Gives the whole order, whereas selected takes only the value of one.
    void ModalController.instance.dismiss(order);
  }
}
