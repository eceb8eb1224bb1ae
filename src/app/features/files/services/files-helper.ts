import { Injectable } from '@angular/core';
import { translatedError } from '@/classes/translated-error';
import { CoreFileUploaderHelper } from '@/services/file-uploader-helper';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { AddonFiles, AddonFilesPrivateInfo } from './files';

/** Uploads into the private files. */
@Injectable({ providedIn: 'root' })
export class AddonFilesHelperProvider {
  /**
   * Lets the user choose a file, which joins the private ones.
   *
   * @param info What is there already, where it is known: the new file must fit beside it.
   */
  async uploadPrivateFile(info?: AddonFilesPrivateInfo): Promise<void> {
    const siteId = CoreSites.instance.getCurrentSiteId();
    const quota = CoreSites.instance.getCurrentSite()?.getInfo()?.userquota;
    const room = quota && info ? quota - info.filesizewithoutreferences : undefined;
    if (room !== undefined && room <= 0) {
      throw translatedError('addon.files.errorquota');
    }
    await CoreFileUploaderHelper.instance.selectAndUploadFile(
      ({ itemid }) => AddonFiles.instance.addPrivateFiles(itemid, siteId),
      room,
    );
  }
}

export class AddonFilesHelper extends makeSingleton(AddonFilesHelperProvider) {}
