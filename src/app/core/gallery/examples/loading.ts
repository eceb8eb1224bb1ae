/*
 * Shows the loading component in a steady state, with and without a message, and once around
 * content that can be sent back to loading. For that last one, `reload()` and its timer switch the
 * `loaded` signal, which is bound to `hideUntil`.
 */
import { Component, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCardContent } from '@ionic/angular/ion-card-content';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { GalleryState } from '../state';

@Component({
  selector: 'app-gallery-loading',
  imports: [CoreLoadingComponent, GalleryState, IonButton, IonCard, IonCardContent],
  template: `
    <app-gallery-state name="Loading" height="9rem"><core-loading /></app-gallery-state>
    <app-gallery-state name="With a message" height="9rem"><core-loading message="Searching" /></app-gallery-state>
    <app-gallery-state name="In its own block"><core-loading class="core-loading-center" /></app-gallery-state>
    <app-gallery-state name="Loaded, and again" height="14rem">
      <core-loading [hideUntil]="loaded()">
        <ion-card><ion-card-content>The data is there.</ion-card-content></ion-card>
        <ion-button (click)="reload()">Load again</ion-button>
      </core-loading>
    </app-gallery-state>
  `,
})
export class LoadingExample {
  /**
   * Starts true, so the last example opens with its card and button.
   */
  protected readonly loaded = signal(true);

  protected reload(): void {
    this.loaded.set(false);
    // Takes the place of a request that lasts 1.5 seconds. Each call has a timer of its own, and
    // the first to end sets the signal back to true.
    setTimeout(() => this.loaded.set(true), 1500);
  }
}
