import { Component, ElementRef, OnDestroy, afterEveryRender, computed, inject, viewChild } from '@angular/core';
import { CoreTabComponent } from '../tabs/tab';

/** Shows its buttons in the header bar of the page that it stands in, however deep. */
@Component({
  selector: 'core-navbar-buttons',
  // The element itself stays in the page: whoever shows and hides that part would take it back there.
  template: `<div #buttons [style.display]="shown() ? 'contents' : 'none'"><ng-content /></div>`,
  host: { style: 'display: contents' },
})
export class CoreNavbarButtonsComponent implements OnDestroy {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly buttons = viewChild.required<ElementRef<HTMLElement>>('buttons');
  private readonly tab = inject(CoreTabComponent, { optional: true });

  /** Buttons of a tab that is not open would act on something that nobody sees. */
  protected readonly shown = computed(() => this.tab?.selected() ?? true);

  constructor() {
    // Angular goes on caring for the elements: handlers and bindings work where they are moved to.
    const placing = afterEveryRender(() => {
      const bar = findEndOfBar(this.element);
      // A part that waits for its data is not in the page yet.
      if (bar || this.element.isConnected) {
        placing.destroy();
        // Ionic's own `prepend` fails on a bar that it has not drawn yet, and its `firstChild` knows only some of them.
        bar?.insertBefore(this.buttons().nativeElement, bar.querySelector(':scope > *'));
      }
    });
  }

  ngOnDestroy(): void {
    // The bar belongs to the page, which may live on.
    this.buttons().nativeElement.remove();
  }
}

/** The container for buttons at the end of the nearest header bar; made if the page has none. */
function findEndOfBar(element: HTMLElement): HTMLElement | undefined {
  let toolbar: HTMLElement | null = null;
  for (let place: HTMLElement | null = element; place && !toolbar; place = place.parentElement) {
    toolbar = place.querySelector<HTMLElement>(':scope > ion-header > ion-toolbar');
  }
  if (!toolbar) {
    return undefined;
  }

  let buttons = toolbar.querySelector<HTMLElement>(':scope > ion-buttons[slot="end"]');
  if (!buttons) {
    buttons = document.createElement('ion-buttons');
    buttons.slot = 'end';
    toolbar.append(buttons);
  }
  return buttons;
}
