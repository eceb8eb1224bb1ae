import { Injectable } from '@angular/core';
import { feedbackHandlers } from '../handlers/plugins';
import type { AddonModAssignPlugin } from './assign-records';
import { AddonModAssignPluginDelegate, AddonModAssignPluginHandler } from './plugin-delegate';

/** Fields of the site's grading form, by their names. */
export type AddonModAssignFeedbackData = Record<string, string>;

/** Shows, and perhaps edits, one kind of feedback. */
export interface AddonModAssignFeedbackHandler extends AddonModAssignPluginHandler {
  /** The edited feedback, from the form in which its editor stands. */
  readForm?(plugin: AddonModAssignPlugin, form: HTMLFormElement): AddonModAssignFeedbackData;
  /** What the grading form needs of a plugin that wasn't edited. */
  getData?(plugin: AddonModAssignPlugin): AddonModAssignFeedbackData;
  /** The plugin as it is with edited feedback. */
  applyData?(plugin: AddonModAssignPlugin, data: AddonModAssignFeedbackData): AddonModAssignPlugin;
}

/** The registry of the kinds of feedback. */
@Injectable({ providedIn: 'root' })
export class AddonModAssignFeedbackDelegate extends AddonModAssignPluginDelegate<AddonModAssignFeedbackHandler> {
  protected override readonly featurePrefix = 'AddonModAssignFeedbackDelegate_';

  constructor() {
    super('AddonModAssignFeedbackDelegate');
    feedbackHandlers.forEach((handler) => this.registerHandler(handler));
  }

  readForm(plugin: AddonModAssignPlugin, form: HTMLFormElement): AddonModAssignFeedbackData {
    return this.getHandler(plugin.type, true)?.readForm?.(plugin, form) ?? {};
  }

  /** What the grading form needs of all plugins. Those that are switched off here keep what they have on the site. */
  getData(plugins: readonly AddonModAssignPlugin[]): AddonModAssignFeedbackData {
    return Object.assign({}, ...plugins.map((plugin) => this.getHandler(plugin.type)?.getData?.(plugin)));
  }

  applyData(plugins: readonly AddonModAssignPlugin[], data: AddonModAssignFeedbackData): AddonModAssignPlugin[] {
    return plugins.map((plugin) => this.getHandler(plugin.type)?.applyData?.(plugin, data) ?? plugin);
  }
}
