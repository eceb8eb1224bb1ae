import { Injectable } from '@angular/core';
import type { CoreFileUploaderFile } from '@/services/file-uploader';
import { submissionHandlers } from '../handlers/plugins';
import type { AddonModAssignPlugin } from './assign-records';
import { AddonModAssignPluginDelegate, AddonModAssignPluginHandler } from './plugin-delegate';

/** What the user has entered for one plugin. */
export interface AddonModAssignPluginInput {
  /** Its parts of what the site's function takes. They must survive as JSON. */
  plugindata?: Record<string, unknown>;
  /** Files, and the part that takes the number of their draft area. Only one plugin of an assignment can have some. */
  files?: CoreFileUploaderFile[];
  filesPart?: string;
  /** Why it can't be handed in like this. */
  problem?: string;
}

/** What a component offers that edits a plugin. */
export interface AddonModAssignSubmissionEditor {
  /** What is entered now. */
  getInput(): AddonModAssignPluginInput;
}

/** Shows and edits one kind of submission. */
export interface AddonModAssignSubmissionHandler extends AddonModAssignPluginHandler {
  /** Whether it can be edited here. Otherwise a submission with it can't be. */
  canEdit: boolean;
  /** The plugin as it is with this input; missing where there is nothing to enter. */
  applyInput?(plugin: AddonModAssignPlugin, input: AddonModAssignPluginInput): AddonModAssignPlugin;
}

/** The registry of the kinds of submissions. */
@Injectable({ providedIn: 'root' })
export class AddonModAssignSubmissionDelegate extends AddonModAssignPluginDelegate<AddonModAssignSubmissionHandler> {
  protected override readonly featurePrefix = 'AddonModAssignSubmissionDelegate_';

  constructor() {
    super('AddonModAssignSubmissionDelegate');
    submissionHandlers.forEach((handler) => this.registerHandler(handler));
  }

  async canEdit(type: string): Promise<boolean> {
    return !!(await this.findHandler(type))?.canEdit;
  }

  /** Plugins as they are with what the user has entered. */
  applyInput(plugins: readonly AddonModAssignPlugin[], input: AddonModAssignPluginInput): AddonModAssignPlugin[] {
    return plugins.map((plugin) => this.getHandler(plugin.type)?.applyInput?.(plugin, input) ?? plugin);
  }
}
