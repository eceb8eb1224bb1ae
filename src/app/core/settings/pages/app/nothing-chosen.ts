import { Component } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';

/** Stands beside the menu until a page is chosen. */
@Component({
  selector: 'page-core-settings-nothing',
  imports: [CoreEmptyBoxComponent, IonContent, TranslatePipe],
  template: `
    <ion-content>
      <core-empty-box icon="arrow-back" flipIconRtl="true" [message]="'core.emptysplit' | translate" />
    </ion-content>
  `,
})
export class CoreSettingsNothingPage {}
