import type { CoreFileUploaderFile } from '@/services/file-uploader';
import type { AddonModAssignAssign, AddonModAssignPlugin } from './assign-records';

// What the record of a plugin holds. Its site knows the plugin; the app must be able to show any.

/** All its texts. HTML. */
export function textOf({ editorfields = [] }: AddonModAssignPlugin): string {
  return editorfields.map(({ text }) => text).join('');
}

/** The files that stand beside its texts. Those that a text embeds are in the text. */
export function filesOf({ fileareas = [], editorfields }: AddonModAssignPlugin): CoreFileUploaderFile[] {
  return editorfields?.length ? [] : fileareas.flatMap(({ files }) => files ?? []);
}

/** The files that its text embeds. */
export function embeddedFilesOf({ fileareas = [] }: AddonModAssignPlugin): CoreFileUploaderFile[] {
  return fileareas.flatMap(({ files }) => files ?? []);
}

export function withText(plugin: AddonModAssignPlugin, name: string, text: string): AddonModAssignPlugin {
  return { ...plugin, editorfields: [{ name, text, format: 1 }] };
}

export function withFiles(
  plugin: AddonModAssignPlugin,
  area: string,
  files: readonly CoreFileUploaderFile[],
): AddonModAssignPlugin {
  return { ...plugin, fileareas: [{ area, files: [...files] }] };
}

export type AddonModAssignPluginKind = 'assignsubmission' | 'assignfeedback';

/** The settings of a plugin in an assignment, by their names. */
export function configsOf(
  { configs = [] }: Pick<AddonModAssignAssign, 'configs'>,
  kind: AddonModAssignPluginKind,
  type: string,
): Record<string, string> {
  const own = configs.filter(({ subtype, plugin }) => subtype === kind && plugin === type);
  return Object.fromEntries(own.map(({ name, value }) => [name, value]));
}

/** The types of the plugins that an assignment uses. */
export function enabledTypes({ configs = [] }: AddonModAssignAssign, kind: AddonModAssignPluginKind): string[] {
  return configs
    .filter(({ subtype, name, value }) => subtype === kind && name === 'enabled' && value === '1')
    .map(({ plugin }) => plugin);
}
