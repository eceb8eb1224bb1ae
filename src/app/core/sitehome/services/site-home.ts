import { Injectable } from '@angular/core';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';

/** The front page of a site. */
@Injectable({ providedIn: 'root' })
export class CoreSiteHomeProvider {
  async isAvailable(siteId?: string): Promise<boolean> {
    return !(await CoreSites.instance.isFeatureDisabled('CoreMainMenuDelegate_CoreSiteHome', siteId));
  }
}

export class CoreSiteHome extends makeSingleton(CoreSiteHomeProvider) {}
