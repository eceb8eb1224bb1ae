/*
 * Shows the description of an activity as formatted text in a card, with an optional note at its
 * lower end. The description decides about the whole card: while it is empty or null nothing is
 * drawn, not even a note that was given. The inputs for component, context and course go unchanged
 * to `core-format-text`, and the height limit is worked out here from `showFull`.
 */
import { Component, computed, input } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonNote } from '@ionic/angular/ion-note';
import { CoreFormatTextDirective } from '@/directives/format-text';

/** In pixels: from here on a description is cut. */
const MAX_HEIGHT = 120;

/** What an activity is about, at the top of its screen. */
@Component({
  selector: 'core-course-module-description',
  imports: [CoreFormatTextDirective, IonCard, IonItem, IonLabel, IonNote],
  template: `
    @if (description()) {
      <ion-card>
        <ion-item class="ion-text-wrap" lines="none">
          <ion-label>
            <core-format-text
              fullOnClick="true"
              [text]="description()"
              [component]="component()"
              [componentId]="componentId()"
              [contextLevel]="contextLevel()"
              [contextInstanceId]="contextInstanceId()"
              [courseId]="courseId()"
              [maxHeight]="maxHeight()"
            />
          </ion-label>
        </ion-item>
        @if (note()) {
          <ion-item class="ion-text-wrap core-description-note" lines="none">
            <ion-note slot="end">{{ note() }}</ion-note>
          </ion-item>
        }
      </ion-card>
    }
  `,
  styles: `
    .core-description-note {
      --min-height: 0;
    }
    ion-note {
      margin: 0 0 var(--core-space-3);
      padding: 0;
      font-size: var(--core-text-note);
    }
  `,
})
export class CoreCourseModuleDescriptionComponent {
  /** HTML of the site. */
  readonly description = input<string | null>();
  /**
   * Plain text, unlike the description: it is interpolated, so markup in it would be seen as
   * characters.
   */
  readonly note = input<string>();
  readonly component = input<string>();
  readonly componentId = input<number>();
  /** Never cut; the text "false" counts as off. */
  readonly showFull = input<boolean | string>();
  readonly contextLevel = input<string>();
  readonly contextInstanceId = input<number>();
  readonly courseId = input<number>();

  /**
   * 0 stands for no limit. A `showFull` of true or "true" gives 0; false, "false" or no value
   * gives 120. The text needs its own check because "false" is a non-empty string and would
   * otherwise count as true.
   */
  protected readonly maxHeight = computed(() => (this.showFull() && this.showFull() !== 'false' ? 0 : MAX_HEIGHT));
}
