/*
 * Shows short messages, first as core-notice in several kinds and then as ordinary elements that
 * get their look from a class alone. The classes are put on an ion-item as well as on plain
 * paragraphs, so both sorts of element can be compared.
 */
import { Component } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { GalleryState } from '../state';

@Component({
  selector: 'app-gallery-notices',
  imports: [CoreNoticeComponent, GalleryState, IonItem, IonLabel],
  template: `
    @for (notice of notices; track notice.kind) {
      <app-gallery-state [name]="'core-notice: ' + notice.kind">
        <core-notice [kind]="notice.kind">{{ notice.text }}</core-notice>
      </app-gallery-state>
    }
    <app-gallery-state name="core-danger-item, core-warning-item">
      <ion-item class="core-danger-item"
        ><ion-label class="ion-text-wrap">This answer is too long.</ion-label></ion-item
      >
      <p class="core-warning-item">This question can't be answered in the app.</p>
    </app-gallery-state>
    <app-gallery-state name="text-success, text-danger">
      <p class="text-success">Submitted for grading</p>
      <p class="text-danger">The assignment is overdue by 2 days</p>
    </app-gallery-state>
  `,
})
export class NoticesExample {
  /**
   * `as const` keeps each `kind` as a literal type such as 'warning'; without it the type would
   * widen to string and no longer fit an input that takes a fixed set of kinds. The kind is also
   * the `track` key and part of the heading, so each one stands here once.
   */
  protected readonly notices = [
    { kind: 'warning', text: 'This forum has offline data to be synchronised.' },
    { kind: 'info', text: 'This quiz opens on Monday, 4 May 2026, 8:00 AM.' },
    { kind: 'success', text: "You've already completed this activity." },
    { kind: 'error', text: "The entry can't be loaded." },
  ] as const;
}
