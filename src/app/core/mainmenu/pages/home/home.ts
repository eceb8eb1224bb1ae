import { Component } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreSites } from '@/singletons/companions';

/** The first page of the home tab. */
@Component({
  selector: 'page-core-home',
  imports: [CoreEmptyBoxComponent, CoreFormatTextDirective, IonContent, IonHeader, IonTitle, IonToolbar, TranslatePipe],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-title>
          <core-format-text [text]="siteName" contextLevel="system" [contextInstanceId]="0" />
          <img class="core-header-logo" src="assets/img/login_logo.png" loading="lazy" [alt]="siteName" />
        </ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <core-empty-box icon="fa-home" [message]="'core.courses.nocourses' | translate" />
    </ion-content>
  `,
})
export class CoreHomePage {
  protected readonly siteName = CoreSites.instance.getCurrentSite()?.getSiteName() ?? '';
}
