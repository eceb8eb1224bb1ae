import type { AddonMessagesMember } from './messages-records';

/** Whether the user may write to somebody, or what stands between the two. */
export type AddonMessagesStanding = 'open' | 'blocked' | 'requested' | 'stranger' | 'unable';

export function getStanding(other: AddonMessagesMember | undefined, me: number): AddonMessagesStanding {
  if (other?.isblocked) {
    return 'blocked';
  }
  // Unknown on old sites: they answer when one tries.
  if (!other || (other.canmessage ?? true)) {
    return 'open';
  }
  if (!other.requirescontact || other.iscontact) {
    return 'unable';
  }
  return hasRequestBy(other, me) ? 'requested' : 'stranger';
}

/** Whether somebody has asked to be a contact, and waits for the answer. */
export function hasRequestBy(other: AddonMessagesMember | undefined, userId: number | undefined): boolean {
  return !!other?.contactrequests?.some(({ userid }) => userid === userId);
}
