import { Component } from '@angular/core';

/** The heading of a block. What stands after the words goes to its end: `<button slot="end">`. */
@Component({
  selector: 'core-block-title',
  template: `
    <h2><ng-content /></h2>
    <ng-content select="[slot=end]" />
  `,
  styleUrl: './block-title.css',
})
export class CoreBlockTitleComponent {}
