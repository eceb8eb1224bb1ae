import { Component } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '../empty-box/empty-box';

/** Stands beside a list until something is chosen. */
@Component({
  selector: 'core-placeholder',
  imports: [CoreEmptyBoxComponent, IonContent, IonHeader, IonTitle, IonToolbar, TranslatePipe],
  template: `
    <ion-header>
      <ion-toolbar><ion-title>&nbsp;</ion-title></ion-toolbar>
    </ion-header>
    <ion-content>
      <core-empty-box icon="arrow-dropleft" flipIconRtl="true" [message]="'core.emptysplit' | translate" />
    </ion-content>
  `,
})
export class CoreSplitViewPlaceholderPage {}
