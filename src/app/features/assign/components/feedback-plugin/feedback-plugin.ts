/*
 * Shows one feedback plugin through the component that the feedback delegate finds for it, or
 * through the generic text and files when it finds none. The inherited ngOnInit fills the three
 * signals that the template reads, and data() bundles the inputs into the one object bound to
 * core-dynamic-component.
 */
import { Component, computed, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreDynamicComponent } from '@/components/dynamic-component/dynamic-component';
import { AddonModAssignFeedbackDelegate } from '../../services/feedback-delegate';
import { AddonModAssignPluginComponent } from '../plugin-contents/plugin-component';
import { AddonModAssignPluginContentsComponent } from '../plugin-contents/plugin-contents';

/** Shows or edits one part of the feedback, whatever its kind. */
@Component({
  selector: 'addon-mod-assign-feedback-plugin',
  imports: [AddonModAssignPluginContentsComponent, CoreDynamicComponent, TranslatePipe],
  template: `
    <core-dynamic-component [component]="pluginComponent()" [data]="data()">
      @if (!pluginComponent()) {
        <addon-mod-assign-plugin-contents
          [assign]="assign()"
          [plugin]="plugin()"
          [loaded]="pluginLoaded()"
          [notSupported]="notSupported() ? ('addon.mod_assign.feedbacknotsupported' | translate) : ''"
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
export class AddonModAssignFeedbackPluginComponent extends AddonModAssignPluginComponent {
  readonly userId = input<number>();
  readonly canEdit = input(false);

  /**
   * Computed, so the binding keeps the same object until one of these inputs changes, and then
   * gets a new one.
   */
  protected readonly data = computed(() => ({
    assign: this.assign(),
    submission: this.submission(),
    plugin: this.plugin(),
    userId: this.userId(),
    canEdit: this.canEdit(),
    edit: this.edit(),
  }));

  /**
   * Fills the abstract field of the base class. It is set at construction, so it is there when the
   * inherited ngOnInit asks it for the component.
   */
  protected readonly delegate = inject(AddonModAssignFeedbackDelegate);
}
