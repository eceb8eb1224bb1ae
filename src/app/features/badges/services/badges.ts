import { Injectable } from '@angular/core';
import { CoreReadOptions, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';

/** A badge as it was issued to somebody. Texts are plain, times in seconds; all but the hash may be missing. */
export interface AddonBadgesIssuedBadge {
  /** Tells this badge of this person from all others. */
  uniquehash: string;
  name?: string;
  description?: string;
  badgeurl?: string;
  dateissued?: number;
  /** 0 or missing: it never expires. */
  dateexpire?: number | null;
  issuername?: string;
  issuercontact?: string | null;
  version?: string;
  language?: string;
  imageauthorname?: string;
  imageauthoremail?: string;
  imageauthorurl?: string;
  imagecaption?: string;
  endorsement?: AddonBadgesEndorsement;
  relatedbadges?: AddonBadgesRelatedBadge[];
  alignment?: AddonBadgesAlignment[];
}

export interface AddonBadgesEndorsement {
  issuername?: string;
  issueremail?: string;
  issuerurl?: string;
  dateissued?: number;
  claimid?: string;
  claimcomment?: string;
}

export interface AddonBadgesRelatedBadge {
  name?: string;
}

export interface AddonBadgesAlignment {
  targetname?: string;
  targeturl?: string;
}

/** The badges of people. */
@Injectable({ providedIn: 'root' })
export class AddonBadgesProvider {
  /**
   * In the site's order.
   *
   * @param courseId 0 for those of the site as a whole.
   */
  async getUserBadges(
    courseId: number,
    userId: number,
    { siteId, readingStrategy }: CoreReadOptions = {},
  ): Promise<AddonBadgesIssuedBadge[]> {
    const site = await CoreSites.instance.getSite(siteId);
    const { badges } = await site.read<{ badges: AddonBadgesIssuedBadge[] }>(
      'core_badges_get_user_badges',
      { courseid: courseId, userid: userId },
      getReadingStrategyPreSets(readingStrategy),
    );
    return badges;
  }

  isExpired({ dateexpire }: AddonBadgesIssuedBadge, now: number): boolean {
    return !!dateexpire && now >= dateexpire;
  }
}

export class AddonBadges extends makeSingleton(AddonBadgesProvider) {}
