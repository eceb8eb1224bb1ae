/*
 * Draws a card with a size, made readable by the `fileSize` pipe, and a trash button beside it. It
 * keeps no state and deletes nothing itself: a press is only passed on through `deleted`, and the
 * page around it does the work and hands in the new size.
 */
import { Component, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCardContent } from '@ionic/angular/ion-card-content';
import { IonCardHeader } from '@ionic/angular/ion-card-header';
import { IonCardTitle } from '@ionic/angular/ion-card-title';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { FileSizePipe } from '@/pipes/file-size';

/** How much all that follows takes on the device, with a button to free it. The title stands between the tags. */
@Component({
  selector: 'addon-storagemanager-storage-used',
  imports: [
    FileSizePipe,
    IonButton,
    IonCard,
    IonCardContent,
    IonCardHeader,
    IonCardTitle,
    IonIcon,
    IonItem,
    IonLabel,
    TranslatePipe,
  ],
  template: `
    <ion-card>
      <ion-card-header>
        <ion-card-title><ng-content /></ion-card-title>
      </ion-card-header>
      <ion-card-content>
        <p>{{ 'addon.storagemanager.info' | translate }}</p>
      </ion-card-content>
      <ion-item lines="none">
        <ion-icon slot="start" name="cube" aria-hidden="true" />
        <ion-label class="ion-text-wrap">
          <h2>{{ 'addon.storagemanager.storageused' | translate }}</h2>
          <p>{{ size() | fileSize }}</p>
        </ion-label>
        <ion-button
          slot="end"
          fill="clear"
          color="danger"
          [attr.aria-label]="deleteLabel()"
          [disabled]="!canDelete()"
          (click)="deleted.emit()"
        >
          <ion-icon slot="icon-only" name="trash" aria-hidden="true" />
        </ion-button>
      </ion-item>
    </ion-card>
  `,
})
export class AddonStorageManagerStorageUsedComponent {
  /**
   * The plain number behind the text; the parent gives it anew after deleting.
   */
  readonly size = input.required<number>();
  /**
   * The button shows only an icon that is hidden from screen readers, so this text is its whole
   * name. It should tell what will be deleted.
   */
  readonly deleteLabel = input.required<string>();
  /**
   * When false the button stays visible but can't be pressed, so `deleted` isn't emitted.
   */
  readonly canDelete = input(true);
  /** The button was pressed. */
  readonly deleted = output();
}
