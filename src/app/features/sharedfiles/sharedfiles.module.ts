import { NgModule, inject } from '@angular/core';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreFileSource, fileSources } from '@/services/file-sources';
import { CoreInitDelegate } from '@/services/init';
import { CoreNavigatorProvider } from '@/services/navigator';
import { CoreSites } from '@/singletons/companions';
import { Platform, SharedFiles } from '@/singletons/platform';

const loadComponent = () => import('./pages/list/list').then((m) => m.CoreSharedFilesListPage);

/** They can be attached wherever files can. */
const source: CoreFileSource = {
  title: 'core.sharedfiles.sharedfiles',
  icon: 'share-social',
  hasFiles: async (mimetypes) => {
    const { CoreSharedFiles } = await import('./services/shared-files');
    // Also those that wait for another account of the user: the list has them all.
    const siteIds = await CoreSites.instance.getSitesIds();
    const lists = siteIds.map((siteId) => CoreSharedFiles.instance.getSiteSharedFiles(siteId, '', mimetypes));
    return (await Promise.all(lists)).some(({ length }) => length);
  },
  pickFile: async (mimetypes) => {
    const { CoreSharedFilesHelper } = await import('./services/shared-files-helper');
    return CoreSharedFilesHelper.instance.pickFile(mimetypes);
  },
};

/** Files that other apps hand over: they wait for an account, until the user attaches them somewhere. */
@NgModule({ imports: [CoreMainMenuRoutingModule.forChild([{ path: 'sharedfiles', loadComponent }])] })
export class CoreSharedFilesModule {
  constructor() {
    inject(CoreNavigatorProvider).registerPages({ CoreSharedFilesListPage: 'sharedfiles' });
    fileSources.set('sharedfiles', source);
    void inject(CoreInitDelegate).firstScreenShown.then(() => {
      void receiveFiles();
      Platform.instance.resume.subscribe(() => void receiveFiles());
    });
  }
}

async function receiveFiles(): Promise<void> {
  if ((await SharedFiles.instance.getFiles()).length) {
    await (await import('./services/shared-files-helper')).CoreSharedFilesHelper.instance.receiveFiles();
  }
}
