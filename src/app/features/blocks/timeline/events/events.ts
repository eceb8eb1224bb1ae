import { Component, computed, effect, input, output, signal, untracked } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { IonText } from '@ionic/angular/ion-text';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreModuleIconComponent } from '@/core/courses/components/module-icon/module-icon';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { openAddress } from '../../open-address';
import { TimelineEvent, groupByDay } from '../records';

/** Events by their days, each with what the user can do about it. */
@Component({
  selector: 'addon-block-timeline-events',
  imports: [
    CoreEmptyBoxComponent,
    CoreFormatDatePipe,
    CoreFormatTextDirective,
    CoreModuleIconComponent,
    IonBadge,
    IonButton,
    IonSpinner,
    IonText,
    TranslatePipe,
  ],
  templateUrl: './events.html',
  styleUrl: './events.css',
})
export class AddonBlockTimelineEventsComponent {
  readonly events = input.required<readonly TimelineEvent[]>();
  /** Whether each event names its course. */
  readonly showCourse = input<unknown>(false);
  readonly canLoadMore = input(false);
  readonly from = input<number>();
  readonly to = input<number>();
  readonly loadMore = output();

  protected readonly filteredEvents = computed(() => groupByDay(this.events(), { from: this.from(), to: this.to() }));
  /** All that is known lies before the range: what is in it may still come. */
  private readonly endsEarly = computed(() => {
    const from = this.from() ?? -Infinity;
    return this.canLoadMore() && this.events().every(({ timesort }) => timesort < from);
  });
  protected readonly empty = computed(() => !this.filteredEvents().length && !this.endsEarly());
  protected readonly loadingMore = signal(false);
  /** How many events there were when more were last loaded without being asked for. */
  private eventsThen = 0;

  constructor() {
    // Also after a failure the list is set anew.
    effect(() => {
      const { length } = this.events();
      this.loadingMore.set(false);
      if (this.endsEarly() && length !== this.eventsThen) {
        this.eventsThen = length;
        untracked(() => this.loadMoreEvents());
      }
    });
  }

  /** The button of an event opens its own address alone. */
  protected action(event: Event, url: string): void {
    event.preventDefault();
    event.stopPropagation();
    void openAddress(url);
  }

  protected loadMoreEvents(): void {
    this.loadingMore.set(true);
    this.loadMore.emit();
  }
}
