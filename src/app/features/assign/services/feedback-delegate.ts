import { Injectable, Type } from '@angular/core';
import { CoreDelegate, CoreDelegateHandler } from '@/classes/delegate';
import { feedbackHandlers } from '../handlers/plugins';
import type { AddonModAssignPlugin } from './assign-records';

/** Fields of the site's grading form, by their names. */
export type AddonModAssignFeedbackData = Record<string, string>;

/** Shows, and perhaps edits, one kind of feedback. */
export interface AddonModAssignFeedbackHandler extends CoreDelegateHandler {
  /** The plugin's type: "comments", "file" ... */
  type: string;
  /** The key of the plugin's name, for work that has no feedback yet. */
  title?: string;
  /** The component that shows the plugin, or edits it; without one its text and files are shown. */
  getComponent?(plugin: AddonModAssignPlugin, edit: boolean): Promise<Type<unknown> | undefined>;
  /** The edited feedback, from the form in which its editor stands. */
  readForm?(plugin: AddonModAssignPlugin, form: HTMLFormElement): AddonModAssignFeedbackData;
  /** What the grading form needs of a plugin that wasn't edited. */
  getData?(plugin: AddonModAssignPlugin): AddonModAssignFeedbackData;
  /** The plugin as it is with edited feedback. */
  applyData?(plugin: AddonModAssignPlugin, data: AddonModAssignFeedbackData): AddonModAssignPlugin;
}

/** The registry of the kinds of feedback. */
@Injectable({ providedIn: 'root' })
export class AddonModAssignFeedbackDelegate extends CoreDelegate<AddonModAssignFeedbackHandler> {
  protected override readonly featurePrefix = 'AddonModAssignFeedbackDelegate_';
  protected override readonly handlerNameProperty = 'type';

  constructor() {
    super('AddonModAssignFeedbackDelegate');
    feedbackHandlers.forEach((handler) => this.registerHandler(handler));
  }

  /** The component for a plugin; nothing when the app can't show or edit it in its own way. */
  async getComponent(plugin: AddonModAssignPlugin, edit: boolean): Promise<Type<unknown> | undefined> {
    return (await this.findHandler(plugin.type))?.getComponent?.(plugin, edit);
  }

  async isSupported(type: string): Promise<boolean> {
    return !!(await this.findHandler(type));
  }

  readForm(plugin: AddonModAssignPlugin, form: HTMLFormElement): AddonModAssignFeedbackData {
    return this.getHandler(plugin.type, true)?.readForm?.(plugin, form) ?? {};
  }

  /** What the grading form needs of all plugins. */
  getData(plugins: readonly AddonModAssignPlugin[]): AddonModAssignFeedbackData {
    return Object.assign({}, ...plugins.map((plugin) => this.getHandler(plugin.type, true)?.getData?.(plugin)));
  }

  applyData(plugins: readonly AddonModAssignPlugin[], data: AddonModAssignFeedbackData): AddonModAssignPlugin[] {
    return plugins.map((plugin) => this.getHandler(plugin.type)?.applyData?.(plugin, data) ?? plugin);
  }
}
