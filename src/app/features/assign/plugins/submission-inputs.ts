import type { CoreWSFileRecord } from '@/classes/ws-file';
import { replacePluginfileUrls, restorePluginfileUrls } from '@/services/utils/text/plugin-files';
import type { AddonModAssignPlugin } from '../services/assign-records';
import { embeddedFilesOf, withFiles, withText } from '../services/plugin-records';
import type { AddonModAssignPluginInput } from '../services/submission-delegate';

// What the site's function takes of texts and files, and the way back from it.

export const FILES_PART = 'files_filemanager';

interface OnlineText {
  text: string;
  format: number;
  itemid: number;
}

export function onlineTextInput(plugin: AddonModAssignPlugin, html: string): AddonModAssignPluginInput {
  const text = restorePluginfileUrls(html, embeddedFilesOf(plugin) as CoreWSFileRecord[]);
  // Without a draft area the files that the text embeds stay as they are.
  return { plugindata: { onlinetext_editor: { text, format: 1, itemid: 0 } satisfies OnlineText } };
}

export function applyOnlineText(
  plugin: AddonModAssignPlugin,
  { plugindata }: AddonModAssignPluginInput,
): AddonModAssignPlugin {
  const written = plugindata?.['onlinetext_editor'] as OnlineText | undefined;
  return written
    ? withText(plugin, 'onlinetext', replacePluginfileUrls(written.text, embeddedFilesOf(plugin) as CoreWSFileRecord[]))
    : plugin;
}

export function applyFiles(
  plugin: AddonModAssignPlugin,
  { files, filesPart }: AddonModAssignPluginInput,
): AddonModAssignPlugin {
  return files && filesPart === FILES_PART ? withFiles(plugin, 'submission_files', files) : plugin;
}
