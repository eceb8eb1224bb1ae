import type { CoreSiteIdentityProvider, CoreSitePublicConfigRecord } from '@/classes/site/types';
import { CoreSites, CoreTextUtils, CoreUrlUtils } from '@/singletons/companions';
import type { CoreConfigSite } from '@/singletons/config';
import { CoreConstants } from '@/singletons/constants';
import { concatenatePaths } from '@/singletons/paths';
import { Translate } from '@/singletons/platform';
import { CoreUrl } from '@/singletons/url';

/** A site that the client offers: one of the fixed sites of the build, or found by the site finder. */
export type CoreLoginSiteInfo = CoreConfigSite;

function fixedAddresses(): string[] {
  const sites = getFixedSites();
  return typeof sites === 'string' ? [sites].filter(Boolean) : sites.map((site) => site.url);
}

/** Whether the build belongs to exactly one site. */
export function isFixedUrlSet(): boolean {
  return fixedAddresses().length === 1;
}

export function hasSeveralFixedSites(): boolean {
  return fixedAddresses().length > 1;
}

/** The fixed sites as configured: none (empty text), one address, or a list. */
export function getFixedSites(): string | CoreLoginSiteInfo[] {
  return CoreConstants.CONFIG.siteurl;
}

/** The address of the only site of this build. */
export function getFixedSiteUrl(): string | undefined {
  return isFixedUrlSet() ? fixedAddresses()[0] : undefined;
}

/** Whether this build may connect to a site. */
export async function isSiteUrlAllowed(siteUrl: string): Promise<boolean> {
  let allowed = fixedAddresses();
  if (!allowed.length) {
    const { multisitesdisplay, onlyallowlistedsites } = CoreConstants.CONFIG;
    if (multisitesdisplay !== 'sitefinder' || !onlyallowlistedsites) {
      return true;
    }
    // The finder knows names rather than addresses: "school" finds more than "https://school.org".
    const search = siteUrl.replace(/^https?:\/\//, '').replace(/\.\w{2,3}\/?$/, '');
    allowed = (await CoreSites.instance.findSites(search)).map((site) => site.url);
  }
  return allowed.some((url) => CoreUrl.sameDomainAndPath(siteUrl, url));
}

/** The features that a site switched off, as a list with commas. */
export function getDisabledFeatures(config?: CoreSitePublicConfigRecord): string {
  const features = config?.tool_mobile_disabledfeatures;
  return features ? CoreTextUtils.instance.treatDisabledFeatures(features) : '';
}

export function isFeatureDisabled(
  feature: string,
  config?: CoreSitePublicConfigRecord,
  disabledFeatures = getDisabledFeatures(config),
): boolean {
  return disabledFeatures.split(',').includes(feature);
}

export function isEmailSignupDisabled(config?: CoreSitePublicConfigRecord, disabledFeatures?: string): boolean {
  return isFeatureDisabled('CoreLoginEmailSignup', config, disabledFeatures);
}

export function isForgottenPasswordDisabled(config?: CoreSitePublicConfigRecord, disabledFeatures?: string): boolean {
  return isFeatureDisabled('NoDelegate_ForgottenPassword', config, disabledFeatures);
}

/** The identity providers that a site offers through its own sign-in, without those switched off. */
export function getValidIdentityProviders(
  siteConfig?: CoreSitePublicConfigRecord,
  disabledFeatures = getDisabledFeatures(siteConfig),
): CoreSiteIdentityProvider[] {
  if (!siteConfig || isFeatureDisabled('NoDelegate_IdentityProviders', siteConfig, disabledFeatures)) {
    return [];
  }

  const ownSignIn = [siteConfig.wwwroot, siteConfig.httpswwwroot]
    .filter((root) => !!root)
    .map((root) => concatenatePaths(root ?? '', 'auth/oauth2/'));

  return (siteConfig.identityproviders ?? []).filter(
    ({ url }) =>
      url &&
      ownSignIn.some((prefix) => url.includes(prefix)) &&
      !isFeatureDisabled(`NoDelegate_IdentityProvider_${getProviderId(url)}`, siteConfig, disabledFeatures),
  );
}

/** The id of an identity provider, from its address; empty when it has none. */
export function getProviderId(url: string): string {
  return CoreUrlUtils.instance.extractUrlParams(url).id ?? '';
}

/** The site's logo for the sign-in screens. */
export function getLogoUrl(config?: CoreSitePublicConfigRecord): string | undefined {
  return CoreConstants.CONFIG.forceLoginLogo ? undefined : config?.logourl || config?.compactlogourl || undefined;
}

/** The texts of a field's errors by the name of the error. Only the kinds with a key get one. */
export function getErrorMessages(
  requiredMsg?: string,
  emailMsg?: string,
  patternMsg?: string,
  urlMsg?: string,
  minlengthMsg?: string,
  maxlengthMsg?: string,
  minMsg?: string,
  maxMsg?: string,
): Record<string, string> {
  const keys = {
    required: requiredMsg,
    requiredTrue: requiredMsg,
    email: emailMsg,
    pattern: patternMsg,
    url: urlMsg,
    minlength: minlengthMsg,
    maxlength: maxlengthMsg,
    min: minMsg,
    max: maxMsg,
  };
  return Object.fromEntries(
    Object.entries(keys).flatMap(([error, key]) => (key ? [[error, Translate.instance.instant(key) as string]] : [])),
  );
}

/** What the grouping of sign-up fields needs of a profile field. */
export interface CoreLoginSignupField {
  signup?: boolean | number;
  categoryid?: number;
  categoryname?: string;
}

export interface CoreLoginSignupCategory<Field> {
  id: number;
  name: string;
  fields: Field[];
}

/** The profile fields that sign-up asks for, by category. */
export function formatProfileFieldsForSignup<Field extends CoreLoginSignupField>(
  profileFields: Field[] = [],
): CoreLoginSignupCategory<Field>[] {
  const categories = new Map<number, CoreLoginSignupCategory<Field>>();
  for (const field of profileFields) {
    const id = Number(field.categoryid);
    if (field.signup && id) {
      const category = categories.get(id) ?? { id, name: field.categoryname ?? '', fields: [] };
      category.fields.push(field);
      categories.set(id, category);
    }
  }
  return [...categories.values()].sort((first, second) => first.id - second.id);
}
