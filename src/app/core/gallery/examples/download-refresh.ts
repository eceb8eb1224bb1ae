/*
 * Shows the download button once for each status in the list, and below them what the last press
 * emitted.
 */
import { Component, signal } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { CoreDownloadRefreshComponent } from '@/components/download-refresh/download-refresh';
import { CoreConstants } from '@/singletons/constants';

/**
 * The other inputs are the same in each row, so a difference between the buttons comes from the
 * status alone. The emitted value is joined on as text: true ends the line with "refresh: true".
 */
@Component({
  selector: 'app-gallery-download-refresh',
  imports: [CoreDownloadRefreshComponent, IonCard, IonItem, IonLabel],
  template: `
    <ion-card>
      @for (state of states; track state) {
        <ion-item>
          <ion-label>{{ state }}</ion-label>
          <core-download-refresh
            slot="end"
            [status]="state"
            [enabled]="true"
            [loading]="false"
            [canTrustDownload]="true"
            (action)="pressed.set(state + ', refresh: ' + $event)"
          />
        </ion-item>
      }
    </ion-card>
    <p class="ion-padding" role="status">{{ pressed() }}</p>
  `,
})
export class DownloadRefreshExample {
  /**
   * Each value is label, input and tracking key at once, so none may be listed twice.
   */
  protected readonly states = [
    CoreConstants.NOT_DOWNLOADED,
    CoreConstants.DOWNLOADING,
    CoreConstants.DOWNLOADED,
    CoreConstants.OUTDATED,
    CoreConstants.NOT_DOWNLOADABLE,
  ];
  protected readonly pressed = signal('');
}
