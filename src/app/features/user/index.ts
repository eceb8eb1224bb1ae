export { CoreUser, CoreUserNotEnrolledError, CoreUserProvider } from './services/user';
export type { CoreUserPreferences } from './services/user';
export { CoreUserHelper, CoreUserHelperProvider } from './services/user-helper';
export type { CoreUserParticipantsBatch, CoreUserProfile, CoreUserRole } from '@/core/user/services/user-records';
