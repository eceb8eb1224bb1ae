/*
 * Draws a toolbar with a title and, unless `closable` is false, a close button at its end. It
 * dismisses nothing by itself: a click only emits `close`, and the screen that holds the bar has
 * to act on it.
 */
import { Component, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

/** The bar of a screen that lies over the page, with the way out of it. */
@Component({
  selector: 'app-viewer-header',
  imports: [IonButton, IonButtons, IonHeader, IonIcon, IonTitle, IonToolbar, TranslatePipe],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-title>{{ title() }}</ion-title>
        @if (closable()) {
          <ion-buttons slot="end">
            <ion-button [attr.aria-label]="'core.close' | translate" (click)="close.emit()">
              <ion-icon slot="icon-only" name="close" aria-hidden="true" />
            </ion-button>
          </ion-buttons>
        }
      </ion-toolbar>
    </ion-header>
  `,
})
export class ViewerHeader {
  readonly title = input('');
  /**
   * With false there is no button and `close` is not emitted, so the screen needs another way to
   * end.
   */
  readonly closable = input(true);

  readonly close = output<void>();
}
