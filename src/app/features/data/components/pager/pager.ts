/*
 * Shows a button back and a button on, and emits the number that belongs to the one tapped. It
 * remembers nothing: the parent goes to the chosen place and then gives new numbers. As 0 is a
 * real target, the template compares with undefined instead of asking for a truthy value, so on
 * page 1 the button back to page 0 is there.
 */
import { Component, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';

/** The way back and the way on, from one page of entries or one entry to the next. */
@Component({
  selector: 'addon-mod-data-pager',
  imports: [IonButton, IonIcon, TranslatePipe],
  template: `
    @if (previous() !== undefined) {
      <ion-button fill="outline" (click)="choose.emit(previous()!)">
        <ion-icon slot="start" name="arrow-back" class="icon-flip-rtl" aria-hidden="true" />
        {{ 'core.previous' | translate }}
      </ion-button>
    }
    @if (next() !== undefined) {
      <ion-button class="next" (click)="choose.emit(next()!)">
        {{ 'core.next' | translate }}
        <ion-icon slot="end" name="arrow-forward" class="icon-flip-rtl" aria-hidden="true" />
      </ion-button>
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      padding: var(--core-space-3) var(--core-space-4);
    }

    .next {
      margin-inline-start: auto;
    }
  `,
  host: { role: 'navigation' },
})
export class AddonModDataPagerComponent {
  /** Missing where there is none. */
  readonly previous = input<number>();
  readonly next = input<number>();
  readonly choose = output<number>();
}
