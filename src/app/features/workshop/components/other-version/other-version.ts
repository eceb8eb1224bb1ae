/*
 * Shows a warning and, below it, the given texts joined into one piece of HTML, then scrolls
 * itself to the middle of the view. With an empty list it renders nothing and leaves the scroll
 * position alone.
 */
import { Component, ElementRef, afterRenderEffect, inject, input } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CoreFormatTextDirective } from '@/directives/format-text';

/** What somebody has written meanwhile where the user is writing. Nothing where nobody has. */
@Component({
  selector: 'addon-mod-workshop-other-version',
  imports: [CoreFormatTextDirective, CoreNoticeComponent, IonCard, IonItem, IonLabel, TranslatePipe],
  template: `
    @if (texts().length) {
      <core-notice kind="warning" role="status">
        {{ 'core.changedonsite' | translate }} {{ 'addon.mod_workshop.savedover' | translate }}
      </core-notice>
      <ion-card>
        <ion-item lines="none">
          <ion-label class="ion-text-wrap">
            <core-format-text
              contextLevel="module"
              [text]="texts().join('')"
              [contextInstanceId]="cmId()"
              [courseId]="courseId()"
            />
          </ion-label>
        </ion-item>
      </ion-card>
    }
  `,
})
export class AddonModWorkshopOtherVersionComponent {
  /** HTML */
  readonly texts = input.required<readonly string[]>();
  readonly cmId = input.required<number>();
  readonly courseId = input.required<number>();

  constructor() {
    // The host element exists even while the template is empty, so it can be taken once. The
    // effect runs after rendering, when the notice already has its height, and again when texts
    // changes; a length of 0 ends it before the scrolling.
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // The form may be long.
    afterRenderEffect(() => this.texts().length && element.scrollIntoView({ block: 'center' }));
  }
}
