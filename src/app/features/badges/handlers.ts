/*
 * Offers badges on profiles and opens links to them in the app. Both ways depend on canSee, and
 * links also on the profile entry not being disabled; they end at the pages registered under the
 * pushed names.
 */
import type { CoreContentLinksHandler } from '@/core/content-links/services/delegate';
import type { CoreUserProfileHandler } from '@/core/user/services/user-delegate';
import { CoreNavigator, CoreSites } from '@/singletons/companions';

/**
 * Needs both: badges switched on at the site, and the function that lists them available to the
 * app.
 */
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
    // Without a course the list is that of the whole site, which 0 stands for.
    action: (_event, { id }, courseId) =>
      CoreNavigator.instance.push('AddonBadgesUserBadgesPage', { courseId: courseId ?? 0, userId: id }),
  }),
};

/**
 * Checks the feature name of the profile entry, so disabling that entry also stops the app from
 * opening links.
 */
const areLinksOpened = async (siteId: string): Promise<boolean> =>
  (await canSee(siteId)) && !(await CoreSites.instance.isFeatureDisabled('CoreUserDelegate_AddonBadges', siteId));

/** A single badge. Those of others only the site shows. */
export const badgeLink: CoreContentLinksHandler = {
  name: 'AddonBadgesBadge',
  handles: (url) => /\/badges\/badge\.php/.test(url),
  isEnabled: async (siteId, _url, { hash }) => {
    // The hash is checked first, as it costs no request.
    if (!hash || !(await areLinksOpened(siteId))) {
      return false;
    }
    const { AddonBadges } = await import('./services/badges');
    const userId = (await CoreSites.instance.getSite(siteId)).getUserId();
    // Looks through the user's own badges of the whole site; a hash that isn't among them makes
    // this handler decline the link.
    return (await AddonBadges.instance.getUserBadges(0, userId, { siteId })).some(
      ({ uniquehash }) => uniquehash === hash,
    );
  },
  getActions: (_siteIds, _url, { hash }) => [
    {
      action: async (siteId, pages) => {
        // The user id belongs to the site that the link is opened for, which need not be the
        // current one.
        const userId = (await CoreSites.instance.getSite(siteId)).getUserId();
        await pages.push('AddonBadgesIssuedBadgePage', { courseId: 0, userId, badgeHash: hash });
      },
    },
  ],
};

/** The list of the user's own badges on the site. */
export const badgeLinks: CoreContentLinksHandler = {
  name: 'AddonBadges',
  handles: (url) => /\/badges\/mybadges\.php/.test(url),
  isEnabled: areLinksOpened,
  getActions: () => [
    {
      action: async (siteId, pages) => {
        const userId = (await CoreSites.instance.getSite(siteId)).getUserId();
        await pages.push('AddonBadgesUserBadgesPage', { courseId: 0, userId });
      },
    },
  ],
};
