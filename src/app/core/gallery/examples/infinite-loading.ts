/*
 * Feeds core-infinite-loading with rows made on the spot, 20 at a time, until there are 60.
 */
import { Component, signal } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';

@Component({
  selector: 'app-gallery-infinite-loading',
  imports: [CoreInfiniteLoadingComponent, IonCard, IonItem, IonLabel, IonList],
  template: `
    <ion-card>
      <ion-list>
        @for (row of rows(); track row) {
          <ion-item>
            <ion-label>Notification {{ row }}</ion-label>
          </ion-item>
        }
      </ion-list>
    </ion-card>
    <core-infinite-loading [enabled]="rows().length < 60" [error]="failed()" (action)="load($event)" />
  `,
})
export class InfiniteLoadingExample {
  /**
   * The numbers 1 to 20. They are also the `track` keys, so added rows must bring new numbers.
   */
  protected readonly rows = signal(Array.from({ length: 20 }, (_, index) => index + 1));
  protected readonly failed = signal(false);

  /** Every second page fails at first. */
  protected load(done: () => void): void {
    setTimeout(() => {
      // The first load takes 20 rows to 40. At 40 the next one fails and adds nothing; the one
      // after finds `failed()` true, goes through and gives 60, where `enabled` turns false.
      // Without the look at `failed()` the list would stay at 40.
      const fails = !this.failed() && this.rows().length % 40 === 0;
      this.failed.set(fails);
      if (!fails) {
        this.rows.update((rows) => [...rows, ...rows.slice(-20).map((row) => row + 20)]);
      }
      // Called after a failure as well, so the component hears that the attempt is over either
      // way.
      done();
    }, 1000);
  }
}
