import { CoreTimeUtils } from '@/singletons/companions';

/** Records of many kinds stand for a person; each names the same things in its own way. */
export interface CoreUserLike {
  id?: number;
  userid?: number;
  fullname?: string;
  userfullname?: string;
  profileimageurl?: string | null;
  profileimageurlsmall?: string | null;
  profileimage?: string | null;
  userpictureurl?: string | null;
  userprofileimageurl?: string | null;
  pictureurl?: string | null;
  picture?: unknown;
  urls?: { profileimage?: string };
  isonline?: boolean | null;
  /** In seconds. */
  lastaccess?: number;
}

/** In seconds: who did something within this time is online. */
const ONLINE_TIME = 300;

export function pictureOf(user: CoreUserLike | null | undefined): string {
  const candidates = [
    user?.profileimageurl,
    user?.userprofileimageurl,
    user?.userpictureurl,
    user?.pictureurl,
    user?.profileimage,
    user?.urls?.profileimage,
    user?.profileimageurlsmall,
    // Some records hold the number of a picture here.
    typeof user?.picture === 'string' && user.picture.includes('/') ? user.picture : undefined,
  ];
  return candidates.find((url) => !!url) ?? '';
}

/** Entries that a person wrote have ids of their own: theirs stands in `userid`. */
export function idOf(user: CoreUserLike | null | undefined): number | undefined {
  return user?.userid || user?.id;
}

export function nameOf(user: CoreUserLike | null | undefined): string {
  return user?.userfullname || user?.fullname || '';
}

export function isOnline(user: CoreUserLike | null | undefined): boolean {
  return typeof user?.isonline === 'boolean'
    ? user.isonline
    : !!user?.lastaccess && user.lastaccess > CoreTimeUtils.instance.timestamp() - ONLINE_TIME;
}
