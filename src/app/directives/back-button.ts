import { Directive, ElementRef, effect, inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

/** Names the back button of a header bar in the user's language. */
@Directive({ selector: '[core-back-button]' })
export class CoreBackButtonDirective {
  constructor() {
    const bar = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const translate = inject(TranslateService);

    effect(() => {
      const label = String(translate.instant('core.back'));
      for (const button of bar.querySelectorAll<HTMLElement>('ion-back-button')) {
        button.setAttribute('aria-label', label);
        // The framework reads the attribute once.
        button.shadowRoot?.querySelector('button')?.setAttribute('aria-label', label);
      }
    });
  }
}
