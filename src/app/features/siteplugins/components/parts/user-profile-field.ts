/*
 * Shows a profile field through the plugin that serves its kind. The kind is worked out from the
 * field's record and leads the inner part to the plugin; the inputs go along as fields of the
 * template, the form among them.
 */
import { Component, computed, input } from '@angular/core';
import type { FormGroup } from '@angular/forms';
import type { CoreUserProfileField } from '@/core/profile-fields';
import { CoreSitePluginsPartComponent } from './part';

/** A profile field of a kind that a plugin of the site brings. */
@Component({
  selector: 'core-site-plugins-user-profile-field',
  imports: [CoreSitePluginsPartComponent],
  template: ` <core-site-plugins-part registry="CoreUserProfileFieldDelegate" [type]="type()" [data]="jsData()" /> `,
})
export class CoreSitePluginsUserProfileFieldComponent {
  readonly field = input.required<CoreUserProfileField>();
  readonly edit = input<unknown>(false);
  readonly form = input<FormGroup>();
  readonly contextLevel = input<string>();
  readonly contextInstanceId = input<number>();
  readonly courseId = input<number>();

  /**
   * `datatype` goes before `type`: a field with `menu` and `text` in them counts as `menu`. `type`
   * is used only when `datatype` is null or undefined.
   */
  protected readonly type = computed(() => this.field().datatype ?? this.field().type ?? '');
  protected readonly jsData = computed(() => ({
    field: this.field(),
    edit: this.edit(),
    form: this.form(),
    contextLevel: this.contextLevel(),
    contextInstanceId: this.contextInstanceId(),
    courseId: this.courseId(),
  }));
}
