/*
 * Shows a search box that reports to the page and one that is disabled with a text already in it.
 */
import { Component, signal } from '@angular/core';
import { CoreSearchBoxComponent } from '@/components/search-box/search-box';
import { GalleryState } from '../state';

@Component({
  selector: 'app-gallery-search-box',
  imports: [CoreSearchBoxComponent, GalleryState],
  template: `
    <app-gallery-state name="At least 2 characters">
      <core-search-box
        searchArea="Gallery"
        placeholder="Search courses"
        searchLabel="Search"
        lengthCheck="2"
        (onSubmit)="searched.set($event)"
        (onClear)="searched.set('')"
      />
      <p role="status">Searched: {{ searched() }}</p>
    </app-gallery-state>
    <app-gallery-state name="Busy">
      <core-search-box searchArea="Gallery" initialSearch="biology" [disabled]="true" />
    </app-gallery-state>
  `,
})
export class SearchBoxExample {
  /**
   * Holds the last text the first box submitted, and is emptied when that box is cleared. The line
   * below the box reads it, so one can see which entries get through the `lengthCheck` of 2.
   */
  protected readonly searched = signal('');
}
