/*
 * Draws the title, content and footer that the site sent for a block. The delegate chooses this
 * component when no handler knows the type and there is a content or a footer. All three texts go
 * through `core-format-text` with the block as their context, and each part is left out when it is
 * empty, so no bare heading or row remains.
 */
import { Component, computed, input } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFormatTextDirective } from '@/directives/format-text';
import type { CoreCourseBlock } from '../services/block-delegate';
import { CoreBlockTitleComponent } from './block-title';

/** A block as the site has drawn it. */
@Component({
  selector: 'core-block-pre-rendered',
  imports: [CoreBlockTitleComponent, CoreFormatTextDirective, IonItem, IonLabel, TranslatePipe],
  template: `
    @if (title(); as title) {
      <core-block-title>
        <core-format-text
          [text]="title | translate"
          contextLevel="block"
          [contextInstanceId]="block().instanceid"
          [courseId]="courseId()"
        />
      </core-block-title>
    }
    @let contents = block().contents;
    @if (contents?.content || contents?.footer) {
      <div class="core-rows">
        @if (contents?.content; as content) {
          <ion-item lines="none" class="core-block-content">
            <ion-label class="ion-text-wrap">
              <core-format-text
                [text]="content"
                contextLevel="block"
                [contextInstanceId]="block().instanceid"
                [courseId]="courseId()"
              />
            </ion-label>
          </ion-item>
        }
        @if (contents?.footer; as footer) {
          <ion-item lines="none" class="core-block-footer">
            <ion-label class="ion-text-wrap">
              <core-format-text
                [text]="footer"
                contextLevel="block"
                [contextInstanceId]="block().instanceid"
                [courseId]="courseId()"
              />
            </ion-label>
          </ion-item>
        }
      </div>
    }
  `,
})
export class CoreBlockPreRenderedComponent {
  /**
   * Comes from the block's own `contents`, not from a handler. It is normally a finished text,
   * which the translate pipe gives back unchanged when it knows no such key; an empty one leaves
   * out the heading.
   */
  readonly title = input<string>();
  /**
   * `contents` is optional, hence the guarded reads in the template.
   */
  readonly block = input.required<CoreCourseBlock>();
  readonly contextLevel = input<string>();
  /**
   * The id of a course or of a user, depending on `contextLevel`; it means nothing without it.
   */
  readonly instanceId = input<number>();

  /**
   * With `'course'` and 5 the texts get course 5. With `'user'` and 5 they get no course, since 5
   * is then a person and would otherwise be taken for a course that has nothing to do with the
   * block.
   */
  protected readonly courseId = computed(() => (this.contextLevel() === 'course' ? this.instanceId() : undefined));
}
