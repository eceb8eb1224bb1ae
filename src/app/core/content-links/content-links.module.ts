import { NgModule } from '@angular/core';
import { CoreWindow } from '@/services/window';

/** Lets links, wherever they are tapped, open the client's own screens. */
@NgModule()
export class CoreContentLinksModule {
  constructor() {
    CoreWindow.linkHandler = async (url) => {
      const { CoreContentLinksHelper } = await import('./services/helper');
      return CoreContentLinksHelper.instance.handleLink(url);
    };
  }
}
