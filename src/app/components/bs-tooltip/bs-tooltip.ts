import { Component, input } from '@angular/core';
import { CoreFormatTextDirective } from '@/directives/format-text';

/** The text of a tooltip, in the popover that a tap opens. */
@Component({
  selector: 'core-bs-tooltip',
  imports: [CoreFormatTextDirective],
  template: `@if (html()) {
      <core-format-text [text]="content()" />
    } @else {
      <p>{{ content() }}</p>
    }`,
  styles: `
    :host {
      display: block;
      padding: var(--core-space-3) var(--core-space-4);
      overflow-wrap: anywhere;
    }
    p {
      margin: 0;
    }
  `,
})
export class CoreBSTooltipComponent {
  readonly content = input('');
  /** Whether the content is markup. */
  readonly html = input(false);
}
