export { CoreUserProfileFieldComponent } from './components/profile-field';
export { CoreUserProfileFieldDelegate, CoreUserProfileFields } from './services/delegate';
export type { CoreUserProfileFieldHandler } from './services/delegate';
export { modelNameOf } from './services/profile-field';
export type { CoreUserProfileField, CoreUserProfileFieldData } from './services/profile-field';
