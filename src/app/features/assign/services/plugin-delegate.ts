import { Type } from '@angular/core';
import { CoreDelegate, CoreDelegateHandler } from '@/classes/delegate';
import type { AddonModAssignPlugin } from './assign-records';

/** Shows, and perhaps edits, one kind of plugin of assignments. */
export interface AddonModAssignPluginHandler extends CoreDelegateHandler {
  /** The plugin's type: "file", "comments" ... */
  type: string;
  /** The key of the plugin's name, for work that the site has no record of yet. */
  title?: string;
  /** The component that shows the plugin, or edits it; without one its text and files are shown. */
  getComponent?(plugin: AddonModAssignPlugin, edit: boolean): Promise<Type<unknown> | undefined>;
}

/** What the registries of submissions and of feedback have in common. */
export abstract class AddonModAssignPluginDelegate<
  Handler extends AddonModAssignPluginHandler,
> extends CoreDelegate<Handler> {
  protected override readonly handlerNameProperty = 'type';

  /** The component for a plugin; nothing when the app can't show or edit it in its own way. */
  async getComponent(plugin: AddonModAssignPlugin, edit: boolean): Promise<Type<unknown> | undefined> {
    return (await this.findHandler(plugin.type))?.getComponent?.(plugin, edit);
  }

  async isSupported(type: string): Promise<boolean> {
    return !!(await this.findHandler(type));
  }
}
