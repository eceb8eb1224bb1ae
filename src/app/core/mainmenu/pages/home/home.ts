import { Component } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreSiteNameComponent } from '../../components/site-name/site-name';

/** The first page of the home tab, where the site has switched the dashboard off. */
@Component({
  selector: 'page-core-home',
  imports: [CoreEmptyBoxComponent, CoreSiteNameComponent, IonContent, IonHeader, IonTitle, IonToolbar, TranslatePipe],
  template: `
    <ion-header>
      <ion-toolbar
        ><ion-title><core-site-name /></ion-title
      ></ion-toolbar>
    </ion-header>
    <ion-content>
      <core-empty-box icon="fa-home" [message]="'core.courses.nocourses' | translate" />
    </ion-content>
  `,
})
export class CoreHomePage {}
