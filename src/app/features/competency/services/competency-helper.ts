import { Injectable } from '@angular/core';
import { CoreUser, CoreUserProfile } from '@/features/user';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';

/** What the screens about one person have in common. */
@Injectable({ providedIn: 'root' })
export class AddonCompetencyHelperProvider {
  /** Whose competencies a screen shows. Nobody needs to be told that they are their own. */
  async getProfile(userId?: number, options: CoreReadOptions = {}): Promise<CoreUserProfile | undefined> {
    const site = await CoreSites.instance.getSite(options.siteId);
    return userId && userId !== site.getUserId() ? CoreUser.instance.findUser(userId, undefined, options) : undefined;
  }
}

export class AddonCompetencyHelper extends makeSingleton(AddonCompetencyHelperProvider) {}
