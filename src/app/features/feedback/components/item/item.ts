/*
 * Draws the frame around one question: its number and name, the mark for a required one, and a
 * message when its answer is missing. What the parent puts between the tags lands below the
 * heading and above that message. A page break becomes a line instead, and content given for it
 * isn't shown.
 */
import { Component, computed, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreMarkRequiredComponent } from '@/components/mark-required/mark-required';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CorePlainNamePipe } from '@/pipes/plain-name';
import type { AddonModFeedbackFormItem } from '../../services/feedback-items';

/** An item of a feedback: its question. The answer, or the field for it, stands between the tags. */
@Component({
  selector: 'addon-mod-feedback-item',
  imports: [CoreFormatTextDirective, CoreMarkRequiredComponent, CorePlainNamePipe, TranslatePipe],
  template: `
    @let one = item();
    @if (one.typ === 'pagebreak') {
      <hr />
    } @else {
      <div class="item" [class.depends]="one.dependitem > 0" [class.core-danger-item]="one.isEmpty || one.hasError">
        @if (one.name) {
          <h2 [id]="'addon-mod-feedback-' + one.id">
            <!-- Its name is needed before the text has been formatted. -->
            <span
              [core-mark-required]="one.required"
              [attr.aria-label]="one.required ? number() + (one.name | corePlainName) : null"
            >
              {{ number() }}
              <core-format-text
                component="mod_feedback"
                contextLevel="module"
                [text]="one.name"
                [componentId]="cmId()"
                [contextInstanceId]="cmId()"
                [courseId]="courseId()"
                [wsNotFiltered]="wsNotFiltered()"
              />
            </span>
            @if (one.postfix) {
              <small>{{ one.postfix }}</small>
            }
          </h2>
        }
        <ng-content />
        @if (one.isEmpty) {
          <p class="text-danger" role="alert">{{ 'core.required' | translate }}</p>
        }
      </div>
    }
  `,
  styleUrl: './item.css',
})
export class AddonModFeedbackItemComponent {
  readonly item = input.required<AddonModFeedbackFormItem>();
  /**
   * Only whether it is truthy counts, so numbers and booleans both do.
   */
  readonly autonumbering = input<unknown>();
  readonly cmId = input.required<number>();
  readonly courseId = input.required<number>();
  /**
   * Handed on unchanged to the directive that formats the name.
   */
  readonly wsNotFiltered = input(false);

  /**
   * With numbering on, item number 3 gives "3. "; a number that is null or 0 gives nothing. The
   * space at the end separates it from the name, in the heading as well as in the label for screen
   * readers, where the two are simply joined.
   */
  protected readonly number = computed(() => {
    const { itemnumber } = this.item();
    return this.autonumbering() && itemnumber ? `${itemnumber}. ` : '';
  });
}
