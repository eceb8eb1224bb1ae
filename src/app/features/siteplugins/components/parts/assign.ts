/*
 * Puts a plugin's kind of submission or feedback into the assignment screens. Both components work
 * alike: the type of the assignment plugin, together with the name of a registry, lets the inner
 * part find the record, and the inputs are gathered into one record of fields for the template.
 */
import { Component, computed, input } from '@angular/core';
import type { AddonModAssignPlugin } from '@/features/assign';
import { CoreSitePluginsPartComponent } from './part';

/** A kind of submission that a plugin of the site brings. */
@Component({
  selector: 'core-site-plugins-assign-submission',
  imports: [CoreSitePluginsPartComponent],
  template: `
    <core-site-plugins-part registry="AddonModAssignSubmissionDelegate" [type]="plugin().type" [data]="jsData()" />
  `,
})
export class CoreSitePluginsAssignSubmissionComponent {
  readonly assign = input<unknown>();
  readonly submission = input<unknown>();
  readonly plugin = input.required<AddonModAssignPlugin>();
  readonly edit = input(false);
  readonly allowOffline = input(false);
  readonly configs = input<Record<string, string>>({});

  /**
   * These keys are the names that the plugin's template uses, so renaming one breaks templates.
   * The answer of the site is laid over them: if its data has an `edit` too, that one wins.
   */
  protected readonly jsData = computed(() => ({
    assign: this.assign(),
    submission: this.submission(),
    plugin: this.plugin(),
    edit: this.edit(),
    allowOffline: this.allowOffline(),
    configs: this.configs(),
  }));
}

/** A kind of feedback that a plugin of the site brings. */
@Component({
  selector: 'core-site-plugins-assign-feedback',
  imports: [CoreSitePluginsPartComponent],
  template: `
    <core-site-plugins-part registry="AddonModAssignFeedbackDelegate" [type]="plugin().type" [data]="jsData()" />
  `,
})
export class CoreSitePluginsAssignFeedbackComponent {
  readonly assign = input<unknown>();
  readonly submission = input<unknown>();
  readonly plugin = input.required<AddonModAssignPlugin>();
  readonly userId = input<number>();
  readonly canEdit = input(false);
  readonly edit = input(false);

  /**
   * None of this goes along as arguments of the request. When `edit` changes, the template gets
   * the new value and the site isn't asked again.
   */
  protected readonly jsData = computed(() => ({
    assign: this.assign(),
    submission: this.submission(),
    plugin: this.plugin(),
    userId: this.userId(),
    canEdit: this.canEdit(),
    edit: this.edit(),
  }));
}
