/*
 * Shows the dynamic component with its own content first, and with a progress bar once one is
 * chosen.
 */
import { Component, Type, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { CoreDynamicComponent } from '@/components/dynamic-component/dynamic-component';
import { CoreProgressBarComponent } from '@/components/progress-bar/progress-bar';
import { GalleryState } from '../state';

@Component({
  selector: 'app-gallery-dynamic-component',
  imports: [CoreDynamicComponent, GalleryState, IonButton],
  template: `
    <app-gallery-state name="Without and with a component">
      <core-dynamic-component [component]="component()" [data]="{ progress: progress() }">
        <p>The content of the element itself</p>
      </core-dynamic-component>
      <ion-button (click)="choose()">Choose a component</ion-button>
      <ion-button (click)="progress.set(progress() + 10)">More</ion-button>
    </app-gallery-state>
  `,
})
export class DynamicComponentExample {
  protected readonly component = signal<Type<unknown> | undefined>(undefined);
  /**
   * Each change makes the template pass a new data object. It starts at 10 and has no upper limit
   * here: ten presses give 110.
   */
  protected readonly progress = signal(10);

  protected choose(): void {
    // A second press sets the same class, which the signal doesn't treat as a change.
    this.component.set(CoreProgressBarComponent);
  }
}
