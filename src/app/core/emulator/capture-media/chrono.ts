import { Component, effect, input, output, signal, untracked } from '@angular/core';
import { CoreSecondsToHMSPipe } from '@/pipes/seconds-to-hms';

/** Shorter than the second that it shows: a late tick must not skip one. */
const TICK_MS = 200;

/** Counts the time of a recording. */
@Component({
  selector: 'core-chrono',
  imports: [CoreSecondsToHMSPipe],
  template: '<span role="timer">{{ elapsed() / 1000 | coreSecondsToHMS }}</span>',
  styles: ':host { font-variant-numeric: tabular-nums }',
})
export class CoreChronoComponent {
  readonly running = input(false);
  /** In ms. */
  readonly endTime = input<number>();
  readonly reset = input(false);

  readonly onEnd = output<void>();

  protected readonly elapsed = signal(0);

  constructor() {
    effect(() => {
      if (this.reset()) {
        this.elapsed.set(0);
      }
    });
    effect((onCleanup) => {
      if (this.running()) {
        const interval = untracked(() => this.count());
        onCleanup(() => clearInterval(interval));
      }
    });
  }

  /** By the clock, not by ticks: they come late while the page is hidden. */
  private count(): ReturnType<typeof setInterval> {
    const start = performance.now() - this.elapsed();
    const interval = setInterval(() => {
      const end = this.endTime() || Infinity;
      this.elapsed.set(Math.min(performance.now() - start, end));
      if (this.elapsed() === end) {
        clearInterval(interval);
        this.onEnd.emit();
      }
    }, TICK_MS);
    return interval;
  }
}
