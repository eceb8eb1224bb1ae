import { Component, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreSites, CoreTextUtils } from '@/singletons/companions';

/** The first page of the home tab. */
@Component({
  selector: 'page-core-home',
  imports: [CoreEmptyBoxComponent, IonContent, IonHeader, IonTitle, IonToolbar, TranslatePipe],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-title>
          {{ shownName() }}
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
  protected readonly shownName = signal(this.siteName);

  constructor() {
    void this.formatName();
  }

  /** Only the words: the first screen must not wait for all that formatted text needs. */
  private async formatName(): Promise<void> {
    this.shownName.set(
      CoreTextUtils.instance.cleanTags(await CoreTextUtils.instance.treatMultilangTags(this.siteName)),
    );
  }
}
