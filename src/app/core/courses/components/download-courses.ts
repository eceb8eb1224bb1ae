/*
 * Shows the state of a bulk download and reports a tap on its button; the parent does the
 * downloading and passes the state back in through `data`.
 */
import { Component, input, output } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import type { CoreCoursesPrefetchData } from '../services/courses-prefetch';

/** The button that downloads all courses of a list, and how far that is. */
@Component({
  selector: 'core-courses-download-courses',
  imports: [IonBadge, IonButton, IonIcon, IonSpinner, TranslatePipe],
  template: `
    @if (data().badge; as badge) {
      <ion-badge>{{ badge }}</ion-badge>
    }
    @if (data().icon && data().icon !== 'spinner') {
      <ion-button
        fill="clear"
        color="dark"
        [attr.aria-label]="'core.courses.downloadcourses' | translate"
        (click)="download.emit()"
      >
        <ion-icon slot="icon-only" aria-hidden="true" [name]="data().icon" />
      </ion-button>
    } @else {
      <ion-spinner role="status" [attr.aria-label]="'core.downloading' | translate" />
    }
  `,
  styles: ':host { display: flex; align-items: center; min-height: var(--core-touch-size) }',
})
export class CoreCoursesDownloadCoursesComponent {
  /**
   * With the icon 'spinner', or with none yet, a spinner takes the place of the button, so
   * `download` can't be emitted during that time. An empty badge is left out, whatever the icon
   * is.
   */
  readonly data = input.required<CoreCoursesPrefetchData>();
  readonly download = output();
}
