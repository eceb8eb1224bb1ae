import type { CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';
import type { CoreCourseModulePrefetchHandler } from '@/core/courses/services/module-prefetch-delegate';

// There from the start of every session. What they do arrives when it is first asked for.

export const indexScreen = async () => (await import('./components/index/index')).AddonModChatIndexComponent;

/** A chat's row in its course. */
export const chatRow: CoreCourseModuleHandler = {
  name: 'AddonModChat',
  modName: 'chat',
  isEnabled: () => true,
  page: 'AddonModChatIndexPage',
  getMainComponent: indexScreen,
};

/** Keeps on the device what was said. */
export const chatDownload: CoreCourseModulePrefetchHandler = {
  name: 'AddonModChat',
  modName: 'chat',
  component: 'mod_chat',
  isEnabled: () => true,
  download: async ({ id }, courseId, options) =>
    (await import('./services/chat-download')).downloadChat(id, courseId, options),
};
