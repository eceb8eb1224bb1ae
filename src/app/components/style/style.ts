import { Component, effect, input } from '@angular/core';
import { scopeStyles } from './scope-styles';

/** Applies a style sheet of the site to nothing but what stands inside of elements with the selector `prefix`. */
@Component({ selector: 'core-style', template: '', styles: ':host { display: none }' })
export class CoreStyleComponent {
  readonly css = input<string>();
  readonly prefix = input.required<string>();

  constructor() {
    effect((onCleanup) => {
      const css = this.css();
      if (css?.trim()) {
        const style = document.createElement('style');
        style.textContent = scopeStyles(css, this.prefix());
        document.head.append(style);
        onCleanup(() => style.remove());
      }
    });
  }
}
