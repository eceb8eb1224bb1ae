/*
 * Renders a field's name and text as a description list, for the components in show mode. It takes
 * the calling component itself and reads the name and the context for core-format-text from its
 * signals, so the callers pass only what differs between kinds.
 */
import { Component, input } from '@angular/core';
import { CoreFormatTextDirective } from '@/directives/format-text';
import type { ProfileFieldBase } from './profile-field-base';

/** How a profile shows a field, whatever its kind. */
@Component({
  selector: 'addon-user-profile-field-value',
  imports: [CoreFormatTextDirective],
  template: `
    <dl class="core-facts">
      <div [class.long]="isLong()">
        <dt>{{ of().field()?.name }}</dt>
        <dd>
          <core-format-text
            [text]="text()"
            [contextLevel]="of().contextLevel()"
            [contextInstanceId]="of().contextInstanceId()"
            [courseId]="of().courseId()"
          />
        </dd>
      </div>
    </dl>
  `,
  styles: `
    /* One below the other, they are one list. */
    dl {
      padding-block: 6px;
    }
  `,
})
export class ProfileFieldValueComponent {
  readonly of = input.required<ProfileFieldBase<unknown>>();
  readonly text = input<string>();
  /**
   * Puts the class 'long' on the entry; the textarea component turns it on.
   */
  readonly isLong = input(false);
}
