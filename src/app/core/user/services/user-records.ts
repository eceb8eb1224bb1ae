import type { CoreUserProfileField } from '@/core/profile-fields';

/** A person as a site tells about them. Texts are plain unless they say otherwise, and may be empty. */
export interface CoreUserProfile {
  id: number;
  fullname: string;
  profileimageurl?: string;
  profileimageurlsmall?: string;
  email?: string;
  phone1?: string;
  phone2?: string;
  address?: string;
  city?: string;
  /** The code of the country, in two letters. */
  country?: string;
  url?: string;
  interests?: string;
  /** HTML */
  description?: string;
  customfields?: CoreUserProfileField[];
  /** In the course that was asked about. */
  roles?: CoreUserRole[];
  /** In seconds; 0 for never. */
  lastaccess?: number;
  /** The same for the course, where the site tells it. */
  lastcourseaccess?: number | null;
}

export interface CoreUserRole {
  roleid: number;
  /** What the course calls it; empty when it has the usual name. */
  name: string;
  shortname: string;
}

export interface CoreUserParticipantsBatch {
  participants: CoreUserProfile[];
  canLoadMore: boolean;
}

/** What `CoreUserProvider.PROFILE_REFRESHED` carries. */
export interface CoreUserProfileRefreshedData {
  userId: number;
  courseId?: number;
  user: CoreUserProfile;
}
