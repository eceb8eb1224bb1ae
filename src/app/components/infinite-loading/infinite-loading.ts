import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, input, output, signal } from '@angular/core';
import type { InfiniteScrollCustomEvent } from '@ionic/angular';
import { IonButton } from '@ionic/angular/ion-button';
import { IonInfiniteScroll } from '@ionic/angular/ion-infinite-scroll';
import { IonInfiniteScrollContent } from '@ionic/angular/ion-infinite-scroll-content';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

/** Loads the next page of a list when the user comes to its edge or presses a button. */
@Component({
  selector: 'core-infinite-loading',
  imports: [NgTemplateOutlet, IonButton, IonInfiniteScroll, IonInfiniteScrollContent, IonSpinner, TranslatePipe],
  templateUrl: 'infinite-loading.html',
  styleUrl: 'infinite-loading.css',
})
export class CoreInfiniteLoadingComponent {
  /** Whether there is more to load. */
  readonly enabled = input(false);
  /** Whether the last attempt failed. */
  readonly error = input(false);
  /** The edge of the list that it serves. */
  readonly position = input<'bottom' | 'top'>('bottom');

  /** Asks for the next page. The host calls what it gets when its attempt has ended, well or not. */
  readonly action = output<() => void>();

  protected readonly loadingMore = signal(false);
  protected readonly buttonShown = computed(() => !this.loadingMore() && (this.enabled() || this.error()));
  /** Whether the list was scrolled to its edge: the trigger shows that itself. */
  protected readonly loadingByScroll = signal(false);
  /** Switched off while it loads, the trigger would never fire again. */
  protected readonly scrollingLoads = computed(
    () => this.loadingByScroll() || (this.enabled() && !this.error() && !this.loadingMore()),
  );

  loadMore(triggerEvent?: InfiniteScrollCustomEvent): void {
    if (this.loadingMore()) {
      return;
    }
    this.loadingMore.set(true);
    this.loadingByScroll.set(!!triggerEvent);
    this.action.emit(() => {
      void triggerEvent?.target.complete();
      this.loadingMore.set(false);
      this.loadingByScroll.set(false);
    });
  }
}
