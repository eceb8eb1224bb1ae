import { Component, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { defineCustomElement } from '@ionic/core/components/ion-header.js';
import { TranslatePipe } from '@ngx-translate/core';

defineCustomElement();

/** The bar at the top of a screen that lies over the page: its title, and the way out of it. */
@Component({
  // eslint-disable-next-line @angular-eslint/component-selector
  selector: 'ion-header[modalTitle]',
  imports: [IonButton, IonButtons, IonIcon, IonTitle, IonToolbar, TranslatePipe],
  template: `
    <ion-toolbar>
      <ion-title role="heading" aria-level="1" dir="auto"
        ><span>{{ modalTitle() }}</span></ion-title
      >
      @if (closable()) {
        <ion-buttons slot="end">
          <ion-button [attr.aria-label]="'core.close' | translate" (click)="close.emit()">
            <ion-icon slot="icon-only" name="close" aria-hidden="true" />
          </ion-button>
        </ion-buttons>
      }
    </ion-toolbar>
  `,
})
export class CoreModalHeaderComponent {
  readonly modalTitle = input.required<string | undefined>();
  /** Without the button the screen has others that close it. */
  readonly closable = input(true);

  readonly close = output<void>();
}
