import { Component } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { GalleryState } from '../state';

@Component({
  selector: 'app-gallery-notices',
  imports: [GalleryState, IonCard, IonIcon, IonItem, IonLabel],
  template: `
    @for (notice of notices; track notice.name) {
      <app-gallery-state [name]="notice.name">
        <ion-card [class]="notice.name" style="margin: 0">
          <ion-item lines="none">
            <ion-icon slot="start" [name]="notice.icon" aria-hidden="true" />
            <ion-label class="ion-text-wrap">{{ notice.text }}</ion-label>
          </ion-item>
        </ion-card>
      </app-gallery-state>
    }
    <app-gallery-state name="core-danger-item, core-warning-item">
      <ion-item class="core-danger-item"
        ><ion-label class="ion-text-wrap">This answer is too long.</ion-label></ion-item
      >
      <p class="core-warning-item">This question can't be answered in the app.</p>
    </app-gallery-state>
    <app-gallery-state name="text-success, text-danger">
      <p class="text-success">Submitted for grading</p>
      <p class="text-danger">The assignment is overdue by 2 days</p>
    </app-gallery-state>
  `,
})
export class NoticesExample {
  protected readonly notices = [
    { name: 'core-warning-card', icon: 'warning', text: 'This forum has offline data to be synchronised.' },
    { name: 'core-info-card', icon: 'information-circle', text: 'This quiz opens on Monday, 4 May 2026, 8:00 AM.' },
    { name: 'core-success-card', icon: 'checkmark', text: "You've already completed this activity." },
    { name: 'core-error-card', icon: 'fas-times-circle', text: "The entry can't be loaded." },
  ];
}
