/*
 * Shows or edits one submission plugin through the component that the submission delegate finds,
 * with the generic text and files as the fallback. The inputs go down to that component as one
 * object, and getInput() goes the other way: it asks the rendered instance for what was entered.
 */
import { Component, computed, inject, input, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreDynamicComponent } from '@/components/dynamic-component/dynamic-component';
import { configsOf } from '../../services/plugin-records';
import {
  AddonModAssignPluginInput,
  AddonModAssignSubmissionDelegate,
  AddonModAssignSubmissionEditor,
} from '../../services/submission-delegate';
import { AddonModAssignPluginComponent } from '../plugin-contents/plugin-component';
import { AddonModAssignPluginContentsComponent } from '../plugin-contents/plugin-contents';

/** Shows or edits one part of a submission, whatever its kind. */
@Component({
  selector: 'addon-mod-assign-submission-plugin',
  imports: [AddonModAssignPluginContentsComponent, CoreDynamicComponent, TranslatePipe],
  template: `
    <core-dynamic-component [component]="pluginComponent()" [data]="data()">
      @if (!pluginComponent()) {
        <addon-mod-assign-plugin-contents
          [assign]="assign()"
          [plugin]="plugin()"
          [loaded]="pluginLoaded()"
          [notSupported]="notSupported() ? ('addon.mod_assign.submissionnotsupported' | translate) : ''"
        />
      }
    </core-dynamic-component>
  `,
  host: { class: 'core-rows' },
  styles: `
    :host {
      display: block;
    }

    /* No frame without rows: some have nothing to show, and those of the site can be anything. */
    :host(:not(:has(ion-item))) {
      display: contents;
    }
  `,
})
export class AddonModAssignSubmissionPluginComponent extends AddonModAssignPluginComponent {
  readonly allowOffline = input(false);

  /**
   * The configs are narrowed to this plugin's type and the submission subtype, so a handler's
   * component needn't search those of the assignment itself.
   */
  protected readonly data = computed(() => ({
    assign: this.assign(),
    submission: this.submission(),
    plugin: this.plugin(),
    edit: this.edit(),
    allowOffline: this.allowOffline(),
    configs: configsOf(this.assign(), 'assignsubmission', this.plugin().type),
  }));

  /**
   * Required, so reading it before the view has been rendered throws. The template has this
   * element without a condition, so after that it is there.
   */
  private readonly host = viewChild.required(CoreDynamicComponent);
  protected readonly delegate = inject(AddonModAssignSubmissionDelegate);

  /** What the user has entered. */
  getInput(): AddonModAssignPluginInput {
    // The instance can be missing, as with the generic contents, and a component that only shows
    // has no getInput. Both give an empty object, so callers can merge the result without a check.
    return (this.host().instance as Partial<AddonModAssignSubmissionEditor> | undefined)?.getInput?.() ?? {};
  }
}
