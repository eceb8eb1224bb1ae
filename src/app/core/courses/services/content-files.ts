import type { CoreWSFileRecord } from '@/classes/ws-file';
import { translatedError } from '@/classes/translated-error';
import { CoreFileHelper } from '@/services/file-helper';
import { CoreFilepool } from '@/services/filepool';
import { CoreApp, CoreFile, CoreSites, CoreUrlUtils, CoreWS } from '@/singletons/companions';

/**
 * The text of a file that belongs to a module, such as a chapter of a book: from the device when a current copy is
 * there, else from the site, which is then kept for the next time.
 */
export async function readContentFile(file: CoreWSFileRecord, component: string, cmId: number): Promise<string> {
  const url = await CoreFilepool.instance.getUrlByUrl(
    CoreSites.instance.getCurrentSiteId(),
    CoreFileHelper.instance.getFileUrl(file),
    component,
    cmId,
    CoreFileHelper.instance.getFileTimemodified(file),
    false,
  );
  if (CoreUrlUtils.instance.isLocalFileUrl(url)) {
    return CoreFile.instance.readFile(url);
  }
  if (!CoreApp.instance.isOnline()) {
    throw translatedError('core.networkerrormsg');
  }
  return CoreWS.instance.getText(url);
}
