import { Component, OnChanges, OnDestroy, SimpleChanges, computed, inject, input, signal } from '@angular/core';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslateService } from '@ngx-translate/core';
import { CoreUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';

/** What `CoreEvents.CORE_LOADING_CHANGED` carries. */
export interface CoreLoadingChangedData {
  loaded: boolean;
  /** The DOM id of the element around the content that appeared or went. */
  uniqueId: string;
}

/** The content's final layout comes when its parts have found their sizes. */
const SETTLE_MS = 500;

/** Shows a spinner until the data of a screen is there, then the content. */
@Component({
  selector: 'core-loading',
  imports: [IonSpinner],
  templateUrl: 'loading.html',
  styleUrl: 'loading.css',
  host: { '[class.core-loading-loaded]': 'positioned()' },
})
export class CoreLoadingComponent implements OnChanges, OnDestroy {
  readonly hideUntil = input<unknown>();
  /** Already translated. */
  readonly message = input<string>();

  readonly uniqueId = `core-loading-content-${CoreUtils.instance.getUniqueId('CoreLoadingComponent')}`;

  protected readonly loaded = computed(() => !!this.hideUntil());
  protected readonly positioned = signal(false);
  protected readonly settled = signal(false);
  protected readonly text = computed(() => {
    const message = this.message();
    return message || (message === this.firstMessage() ? this.translate.instant('core.loading') : '');
  });

  private readonly translate = inject(TranslateService);
  private readonly firstMessage = signal<string | undefined>(undefined);
  private started = false;
  private timers: ReturnType<typeof setTimeout>[] = [];

  ngOnChanges(changes: SimpleChanges): void {
    if (!this.started) {
      this.started = true;
      this.firstMessage.set(this.message());
      this.positioned.set(this.loaded());
      this.settled.set(this.loaded());
    }
    if (changes['hideUntil']) {
      this.switchClasses();
    }
  }

  ngOnDestroy(): void {
    this.timers.forEach(clearTimeout);
  }

  private switchClasses(): void {
    // What an earlier change still had to do no longer fits.
    this.timers.forEach(clearTimeout);
    this.timers = [];

    if (this.loaded()) {
      this.later(0, () => this.positioned.set(true));
      this.later(SETTLE_MS, () => this.settled.set(true));
    } else {
      this.positioned.set(false);
      this.settled.set(false);
    }
    // A turn later: only then is the content in the document, and can be measured.
    this.later(0, () => {
      const data: CoreLoadingChangedData = { loaded: this.loaded(), uniqueId: this.uniqueId };
      CoreEvents.trigger(CoreEvents.CORE_LOADING_CHANGED, data);
    });
  }

  private later(time: number, action: () => void): void {
    this.timers.push(setTimeout(action, time));
  }
}
