/*
 * Lists course modules as links, each with an icon if it has one, or says that there are none.
 * Nothing is read here: the rows come entirely from the inputs, so whoever shows the list must
 * already have fetched it. The id of a module serves twice, as the key that keeps its row between
 * renders and as the context in which its name is formatted.
 */
import { Component, input } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreModuleIconComponent } from '@/core/courses/components/module-icon/module-icon';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreLinkDirective } from '@/directives/link';
import { CoreNoTagsPipe } from '@/pipes/no-tags';
import type { AddonCompetencyCourseModule } from '../../services/competency-records';

/** The activities in which a competency is shown. */
@Component({
  selector: 'addon-competency-activities',
  imports: [
    CoreFormatTextDirective,
    CoreLinkDirective,
    CoreModuleIconComponent,
    CoreNoTagsPipe,
    IonItem,
    IonLabel,
    TranslatePipe,
  ],
  template: `
    <strong>{{ 'addon.competency.activities' | translate }}</strong>
    @for (activity of activities(); track activity.id) {
      <ion-item core-link detail lines="none" capture="true" [href]="activity.url" [title]="activity.name | coreNoTags">
        @if (activity.iconurl) {
          <core-module-icon slot="start" [src]="activity.iconurl" />
        }
        <ion-label class="ion-text-wrap">
          <core-format-text
            contextLevel="module"
            [text]="activity.name"
            [contextInstanceId]="activity.id"
            [courseId]="courseId()"
          />
        </ion-label>
      </ion-item>
    } @empty {
      <span>{{ 'addon.competency.noactivities' | translate }}</span>
    }
  `,
  styles: `
    strong {
      display: block;
      color: var(--core-muted-text);
      font-size: var(--core-text-note);
      font-weight: normal;
    }
    ion-item {
      --padding-start: 0;
      --inner-padding-end: 0;
    }
  `,
})
export class AddonCompetencyActivitiesComponent {
  /**
   * Rows are tracked by id, so ids must not repeat. An empty array is a valid value and leads to
   * the line that says there are none.
   */
  readonly activities = input.required<AddonCompetencyCourseModule[]>();
  /**
   * Goes only to the formatting of names; the links use the url of each activity.
   */
  readonly courseId = input<number>();
}
