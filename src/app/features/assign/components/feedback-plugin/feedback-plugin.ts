import { Component, OnInit, Type, computed, inject, input, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreDynamicComponent } from '@/components/dynamic-component/dynamic-component';
import type {
  AddonModAssignAssign,
  AddonModAssignPlugin,
  AddonModAssignSubmission,
} from '../../services/assign-records';
import { AddonModAssignFeedbackDelegate } from '../../services/feedback-delegate';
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
})
export class AddonModAssignFeedbackPluginComponent implements OnInit {
  readonly assign = input.required<AddonModAssignAssign>();
  readonly submission = input<AddonModAssignSubmission>();
  readonly plugin = input.required<AddonModAssignPlugin>();
  readonly userId = input<number>();
  readonly canEdit = input(false);
  readonly edit = input(false);

  protected readonly pluginComponent = signal<Type<unknown> | undefined>(undefined);
  protected readonly pluginLoaded = signal(false);
  protected readonly notSupported = signal(false);
  protected readonly data = computed(() => ({
    assign: this.assign(),
    submission: this.submission(),
    plugin: this.plugin(),
    userId: this.userId(),
    canEdit: this.canEdit(),
    edit: this.edit(),
  }));

  private readonly delegate = inject(AddonModAssignFeedbackDelegate);

  async ngOnInit(): Promise<void> {
    const plugin = this.plugin();
    this.pluginComponent.set(await this.delegate.getComponent(plugin, this.edit()));
    this.notSupported.set(!(await this.delegate.isSupported(plugin.type)));
    this.pluginLoaded.set(true);
  }
}
