import { Injectable } from '@angular/core';
import { CoreCanceledError } from '@/classes/errors';
import type { DeviceFileEntry } from '@/device/file';
import type { DeviceSharedFile } from '@/device/shared-files';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { openModal } from '@/singletons/modal';
import { SharedFiles, Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { CoreSharedFiles } from './shared-files';

/** Leads the user through what happens to shared files. */
@Injectable({ providedIn: 'root' })
export class CoreSharedFilesHelperProvider {
  private receiving?: Promise<void>;

  /** Asks for which account each waiting file is. */
  receiveFiles(): Promise<void> {
    this.receiving ??= this.receiveAll().finally(() => (this.receiving = undefined));
    return this.receiving;
  }

  /** Stores a file for an account. Fails with a `CoreCanceledError` when the user gave up. */
  async storeFile(file: DeviceSharedFile, siteId: string): Promise<void> {
    const { own, free } = await CoreSharedFiles.instance.getNames(file.name, siteId);
    const name = own === free ? own : await this.chooseName(own, free);
    const loading = await CoreDomUtils.instance.showModalLoading();
    try {
      await CoreSharedFiles.instance.storeFileInSite(await file.getContent(), name, siteId);
    } finally {
      void loading.dismiss();
    }
  }

  /** Lets the user choose one of the current account's shared files. */
  async pickFile(mimetypes: readonly string[] = []): Promise<DeviceFileEntry> {
    const { CoreSharedFilesListPage } = await import('../pages/list/list');
    const title = Translate.instance.instant('core.sharedfiles.sharedfiles');
    const inputs = { isModal: true, pick: true, mimetypes };
    const file = await openModal<DeviceFileEntry>(CoreSharedFilesListPage, inputs, title);
    if (!file) {
      throw new CoreCanceledError();
    }
    return file;
  }

  private async receiveAll(): Promise<void> {
    const files = await SharedFiles.instance.getFiles();
    if (!files.length) {
      return;
    }
    if (!(await CoreSites.instance.getSitesIds()).length) {
      await Promise.all(files.map((file) => file.forget()));
      void CoreDomUtils.instance.showErrorModal('core.sharedfiles.errorreceivefilenosites', true);
      return;
    }
    const { CoreSharedFilesChooseSitePage } = await import('../pages/choose-site/choose-site');
    const title = Translate.instance.instant('core.sharedfiles.sharedfiles');
    for (const file of files) {
      // Also where there is one account only: any web page could send something here.
      const isStored = await openModal<boolean>(CoreSharedFilesChooseSitePage, { file }, title);
      await file.forget();
      if (isStored) {
        void CoreDomUtils.instance.showToast('core.sharedfiles.successstorefile', true, 5000);
      }
    }
  }

  /** The name is taken: replaces the file that has it, or takes another one. */
  private async chooseName(own: string, free: string): Promise<string> {
    const translate = (key: string, params?: object): string => Translate.instance.instant(key, params);
    const alert = await CoreDomUtils.instance.showAlertWithOptions({
      message: translate('core.sharedfiles.chooseactionrepeatedfile', { $a: free }),
      buttons: [
        { text: translate('core.sharedfiles.replace'), role: 'replace' },
        { text: translate('core.sharedfiles.rename'), role: 'rename' },
      ],
    });
    const { role } = await alert.onWillDismiss();
    if (role !== 'replace' && role !== 'rename') {
      throw new CoreCanceledError();
    }
    return role === 'replace' ? own : free;
  }
}

export class CoreSharedFilesHelper extends makeSingleton(CoreSharedFilesHelperProvider) {}
