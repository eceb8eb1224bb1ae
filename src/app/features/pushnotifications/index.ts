export { AddonPushNotificationsDelegate } from './services/push-delegate';
export { AddonPushNotifications, AddonPushNotificationsProvider } from './services/push-notifications';
export { AddonUnreadBadge } from './services/unread-badge';
