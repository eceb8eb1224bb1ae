import { Component, OnInit, Type, computed, inject, input, signal, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreDynamicComponent } from '@/components/dynamic-component/dynamic-component';
import type {
  AddonModAssignAssign,
  AddonModAssignPlugin,
  AddonModAssignSubmission,
} from '../../services/assign-records';
import { configsOf } from '../../services/plugin-records';
import {
  AddonModAssignPluginInput,
  AddonModAssignSubmissionDelegate,
  AddonModAssignSubmissionEditor,
} from '../../services/submission-delegate';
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
})
export class AddonModAssignSubmissionPluginComponent implements OnInit {
  readonly assign = input.required<AddonModAssignAssign>();
  readonly submission = input<AddonModAssignSubmission>();
  readonly plugin = input.required<AddonModAssignPlugin>();
  readonly edit = input(false);
  readonly allowOffline = input(false);

  protected readonly pluginComponent = signal<Type<unknown> | undefined>(undefined);
  protected readonly pluginLoaded = signal(false);
  protected readonly notSupported = signal(false);
  protected readonly data = computed(() => ({
    assign: this.assign(),
    submission: this.submission(),
    plugin: this.plugin(),
    edit: this.edit(),
    allowOffline: this.allowOffline(),
    configs: configsOf(this.assign(), 'assignsubmission', this.plugin().type),
  }));

  private readonly host = viewChild.required(CoreDynamicComponent);
  private readonly delegate = inject(AddonModAssignSubmissionDelegate);

  async ngOnInit(): Promise<void> {
    const plugin = this.plugin();
    this.pluginComponent.set(await this.delegate.getComponent(plugin, this.edit()));
    this.notSupported.set(!(await this.delegate.isSupported(plugin.type)));
    this.pluginLoaded.set(true);
  }

  /** What the user has entered. */
  getInput(): AddonModAssignPluginInput {
    return (this.host().instance as Partial<AddonModAssignSubmissionEditor> | undefined)?.getInput?.() ?? {};
  }
}
