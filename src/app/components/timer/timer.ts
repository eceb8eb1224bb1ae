import { Component, OnDestroy, computed, effect, input, output, signal, untracked } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreDurationPipe } from '@/pipes/duration';
import { CoreSecondsToHMSPipe } from '@/pipes/seconds-to-hms';
import { CoreTimeUtils } from '@/singletons/companions';

/** Shorter than the second that it counts: a late tick must not skip one. */
const TICK_MS = 250;

/** Seconds left from which on the clock doesn't urge anybody. */
const CALM_FROM = 3600;

/** Seconds left when screen readers speak of them, and how long the words stand there. */
const SPOKEN_AT = [300, 60];
const SPOKEN_FOR = 10;

/** Counts down to a moment. */
@Component({
  selector: 'core-timer',
  imports: [CoreDurationPipe, IonIcon, IonItem, IonLabel, CoreSecondsToHMSPipe, TranslatePipe],
  templateUrl: 'timer.html',
  styleUrl: 'timer.css',
  // Here, since the item inside sets a role of its own.
  host: { role: 'timer' },
})
export class CoreTimerComponent implements OnDestroy {
  /** When the time is over, in seconds. */
  readonly endTime = input.required<number>();
  /** Already translated. */
  readonly timerText = input<string>();
  readonly align = input<string>();

  readonly finished = output<void>();

  protected readonly CALM_FROM = CALM_FROM;
  protected readonly timeLeft = signal(0);
  protected readonly spokenTimeLeft = computed(() =>
    SPOKEN_AT.find((seconds) => this.timeLeft() <= seconds && this.timeLeft() > seconds - SPOKEN_FOR),
  );
  private interval?: ReturnType<typeof setInterval>;

  constructor() {
    effect(() => {
      const endTime = this.endTime();
      clearInterval(this.interval);
      untracked(() => this.count(endTime));
    });
  }

  ngOnDestroy(): void {
    clearInterval(this.interval);
  }

  private count(endTime: number): void {
    const secondsLeft = (): number => endTime - CoreTimeUtils.instance.timestamp();
    const [atFirst, began] = [secondsLeft(), performance.now()];
    const update = (): boolean => {
      // The device's clock can be set back, and the other one rests while the device sleeps.
      const passed = Math.floor((performance.now() - began) / 1000);
      this.timeLeft.set(Math.min(secondsLeft(), atFirst - passed));
      if (this.timeLeft() > 0) {
        return false;
      }
      clearInterval(this.interval);
      this.finished.emit();
      return true;
    };
    if (!update()) {
      this.interval = setInterval(update, TICK_MS);
    }
  }
}
