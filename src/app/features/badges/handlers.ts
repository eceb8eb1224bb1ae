import type { CoreContentLinksHandler } from '@/core/content-links/services/delegate';
import type { CoreUserProfileHandler } from '@/core/user/services/user-delegate';
import { CoreNavigator, CoreSites } from '@/singletons/companions';

const canSee = (siteId?: string): Promise<boolean> =>
  CoreSites.instance
    .getSite(siteId)
    .then((site) => site.canUseAdvancedFeature('enablebadges') && site.wsAvailable('core_badges_get_user_badges'));

/** The badges of a person, on their profile. */
export const badgesOfPerson: CoreUserProfileHandler = {
  name: 'AddonBadges',
  group: 'newpage',
  priority: 50,
  isEnabled: () => canSee(),
  appliesTo: () => true,
  getDisplayData: () => ({
    title: 'addon.badges.badges',
    icon: 'trophy',
    class: 'addon-badges-handler',
    action: (_event, { id }, courseId) =>
      CoreNavigator.instance.push('AddonBadgesUserBadgesPage', { courseId: courseId ?? 0, userId: id }),
  }),
};

/** The list of the user's own badges on the site. */
export const badgeLinks: CoreContentLinksHandler = {
  name: 'AddonBadges',
  handles: (url) => /\/badges\/mybadges\.php/.test(url),
  isEnabled: async (siteId) =>
    (await canSee(siteId)) && !(await CoreSites.instance.isFeatureDisabled('CoreUserDelegate_AddonBadges', siteId)),
  getActions: () => [
    {
      action: async (siteId, pages) => {
        const userId = (await CoreSites.instance.getSite(siteId)).getUserId();
        await pages.push('AddonBadgesUserBadgesPage', { courseId: 0, userId });
      },
    },
  ],
};
