/*
 * Lists the gallery's examples by name: each key of EXAMPLES becomes a row whose link leads to the
 * address that ends in that name.
 */
import { Component } from '@angular/core';
import { RouterLink } from '@angular/router';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { EXAMPLES } from './examples';

/** All pieces that screens are built from. */
@Component({
  selector: 'page-gallery',
  imports: [IonContent, IonHeader, IonItem, IonLabel, IonList, IonTitle, IonToolbar, RouterLink],
  template: `
    <ion-header>
      <ion-toolbar><ion-title>Gallery</ion-title></ion-toolbar>
    </ion-header>
    <ion-content>
      <ion-list [inset]="true">
        @for (name of names; track name) {
          <ion-item [routerLink]="['/gallery', name]" detail>
            <ion-label>{{ name }}</ion-label>
          </ion-item>
        }
      </ion-list>
    </ion-content>
  `,
})
export class GalleryPage {
  /**
   * Read once, when the page is made. Keys of an object are unique, so a name can serve both as
   * the track key of a row and as the last part of its address: a key `button` would open
   * /gallery/button.
   */
  protected readonly names = Object.keys(EXAMPLES);
}
