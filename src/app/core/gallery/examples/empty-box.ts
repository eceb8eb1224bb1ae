/*
 * Shows the empty box with an icon, with a mirrored one, with a message alone and in the flow of
 * the page, all from fixed inputs.
 */
import { Component } from '@angular/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { GalleryState } from '../state';

/**
 * flipIconRtl and inline are plain attributes, so what they pass is the text "true" and not a
 * boolean. The link is content between the tags, and the box decides where it appears.
 */
@Component({
  selector: 'app-gallery-empty-box',
  imports: [CoreEmptyBoxComponent, GalleryState],
  template: `
    <app-gallery-state name="With an icon" height="16rem">
      <core-empty-box icon="calendar" message="There are no events" />
    </app-gallery-state>
    <app-gallery-state name="Mirrored from right to left" height="16rem">
      <core-empty-box icon="arrow-back" flipIconRtl="true" message="Choose an item from the list" />
    </app-gallery-state>
    <app-gallery-state name="Only a message"><core-empty-box message="No results" /></app-gallery-state>
    <app-gallery-state name="In the flow, with a long message and a link">
      <core-empty-box
        icon="fas-search"
        inline="true"
        message="No course matches “Introduction to the history of the natural sciences in the Mediterranean”"
      >
        <a href="#">Show all courses</a>
      </core-empty-box>
    </app-gallery-state>
  `,
})
export class EmptyBoxExample {}
