import { Component, input } from '@angular/core';

/** One state of a component, with its name. */
@Component({
  selector: 'app-gallery-state',
  template: `
    <h2>{{ name() }}</h2>
    <div [style.height]="height()"><ng-content /></div>
  `,
  styles: `
    :host {
      display: block;
      margin: var(--core-space-4) var(--core-space-3);
    }
    h2 {
      margin: 0 0 var(--core-space-2);
      color: var(--core-muted-text);
      font-size: var(--core-text-note);
      font-weight: 600;
    }
    div {
      position: relative;
    }
  `,
})
export class GalleryState {
  readonly name = input.required<string>();
  /** For what fills the room that it is given. */
  readonly height = input<string>();
}
