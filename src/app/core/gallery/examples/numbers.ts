/*
 * Shows numbers as bars, as running timers and as a pie. The values are fixed in the template
 * except for the timers, which count from the moment the component is created. The pie's labels
 * belong to its data by position: 12, 5 and 3 add up to 20, so 'Monday' gets 60 percent.
 */
import { Component } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { CoreChartComponent } from '@/components/chart/chart';
import { CoreProgressBarComponent } from '@/components/progress-bar/progress-bar';
import { CoreTimerComponent } from '@/components/timer/timer';
import { GalleryState } from '../state';

@Component({
  selector: 'app-gallery-numbers',
  imports: [CoreChartComponent, CoreProgressBarComponent, CoreTimerComponent, GalleryState, IonCard],
  template: `
    <app-gallery-state name="Progress: 0, 42.5, 100, own text">
      <core-progress-bar [progress]="0" />
      <core-progress-bar [progress]="42.5" />
      <core-progress-bar progress="100" />
      <core-progress-bar [progress]="66.67" text="66.7" />
    </app-gallery-state>
    <app-gallery-state name="Timer">
      <ion-card style="margin: 0">
        <core-timer [endTime]="now + 3700" timerText="Time left" />
        <core-timer [endTime]="now + 5" timerText="Time left" align="center" />
        <core-timer [endTime]="now" align="right" />
      </ion-card>
    </app-gallery-state>
    <app-gallery-state name="Pie">
      <ion-card style="margin: 0; padding: 1rem">
        <core-chart type="pie" [data]="[12, 5, 3]" [labels]="['Monday', 'Tuesday &amp; Thursday', 'Not at all']" />
      </ion-card>
    </app-gallery-state>
  `,
})
export class NumbersExample {
  /**
   * Seconds, not the milliseconds of `Date.now()`: 1_700_000_000_600 becomes 1_700_000_001. It is
   * read once, so the timers share one start: the first has 1 hour, 1 minute and 40 seconds to go,
   * the second 5 seconds, and the third is at its end from the outset.
   */
  protected readonly now = Math.round(Date.now() / 1000);
}
