import { Component, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import { ModalController } from '@/singletons/platform';
import type { AddonModForumSortOrder } from '../../services/forum-records';

/** Lets the user choose an order, and closes with it. */
@Component({
  selector: 'page-addon-mod-forum-sort-order-selector',
  imports: [
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
  templateUrl: './sort-order-selector.html',
})
export class AddonModForumSortOrderSelectorPage {
  readonly sortOrders = input<readonly AddonModForumSortOrder[]>([]);
  /** The value of the order in force. */
  readonly selected = input<number>();

  protected closeModal(): void {
    void ModalController.instance.dismiss();
  }

  protected selectSortOrder(order: AddonModForumSortOrder): void {
    void ModalController.instance.dismiss(order);
  }
}
