import { Component, computed, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

/** A bar filled to a percentage, with the number beside it. */
@Component({
  selector: 'core-progress-bar',
  imports: [TranslatePipe],
  templateUrl: 'progress-bar.html',
  styleUrl: 'progress-bar.css',
})
export class CoreProgressBarComponent {
  /** From 0 to 100. Without it, or below 0, there is no bar. */
  readonly progress = input<number | string | null>();
  /** What to write in place of the number. */
  readonly text = input<string | null>();

  protected readonly value = computed(() => {
    const progress = this.progress() ?? '';
    const value = progress === '' ? -1 : Number(progress);
    return value >= 0 ? Math.min(value, 100) : undefined;
  });
  protected readonly shownText = computed(
    // Some sites send their texts with the sign.
    () => this.text()?.replace(/\s*%\s*$/, '') || String(Math.floor(this.value() ?? 0)),
  );
  protected readonly width = computed(() => `${this.value()}%`);
}
