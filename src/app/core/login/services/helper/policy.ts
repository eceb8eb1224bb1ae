import { CoreError, CoreWSError } from '@/classes/errors';
import { CoreApp, CoreNavigator, CoreSites, CoreWS } from '@/singletons/companions';
import type { StatusReply } from './notices';

/** The address of a site's policy. */
export async function getSitePolicy(siteId?: string): Promise<string> {
  const site = await CoreSites.instance.getSite(siteId);
  let policy: string | undefined;
  try {
    // Not from the cache: the policy may have changed just now.
    policy = await site.getConfig('sitepolicy', true);
  } catch {
    const settings = await CoreWS.instance.callAjax<{ sitepolicy?: string }>(
      'auth_email_get_signup_settings',
      {},
      { siteUrl: site.getURL() },
    );
    policy = settings.sitepolicy;
  }

  if (!policy) {
    throw new CoreError('Cannot retrieve site policy');
  }
  return policy;
}

/** Accepts it for the site's user. */
export async function acceptSitePolicy(siteId?: string): Promise<void> {
  const site = await CoreSites.instance.getSite(siteId);
  const { status, warnings = [] } = await site.write<StatusReply>('core_user_agree_site_policy', {});
  if (status || warnings.some(({ warningcode }) => warningcode === 'alreadyagreed')) {
    return;
  }
  throw warnings.length ? new CoreWSError(warnings[0]) : new CoreError('Cannot agree site policy');
}

/** The site refuses its user until the policy is accepted: opens the screen for it. */
export function sitePolicyNotAgreed(siteId = CoreSites.instance.getCurrentSiteId()): void {
  if (
    siteId &&
    siteId === CoreSites.instance.getCurrentSiteId() &&
    CoreSites.instance.wsAvailableInCurrentSite('core_user_agree_site_policy') &&
    CoreApp.instance.getCurrentPage() !== '/login/sitepolicy'
  ) {
    void CoreNavigator.instance.openRoot('/login/sitepolicy', { siteId });
  }
}

/** The site refuses its user until the password is changed: opens the screen for it. */
export async function passwordChangeForced(siteId: string): Promise<void> {
  if (
    siteId &&
    siteId === CoreSites.instance.getCurrentSiteId() &&
    CoreApp.instance.getCurrentPage() !== '/login/changepassword'
  ) {
    await CoreNavigator.instance.openRoot('/login/changepassword', { siteId });
  }
}
