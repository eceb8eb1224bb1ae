import type { CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';
import type { CoreCourseModulePrefetchHandler } from '@/core/courses/services/module-prefetch-delegate';
import type { CoreTextElementHandler } from '@/services/text-elements';
import { CoreSites } from '@/singletons/companions';

// There from the start of every session. What they do arrives when it is first asked for.

export const indexScreen = async () => (await import('./components/index/index')).AddonModH5PActivityIndexComponent;

/** An H5P activity's row in its course. */
export const h5pActivityRow: CoreCourseModuleHandler = {
  name: 'AddonModH5PActivity',
  modName: 'h5pactivity',
  isEnabled: () => true,
  page: 'AddonModH5PActivityIndexPage',
  getMainComponent: indexScreen,
};

const download = () => import('./services/activity-download');

/** Keeps a package on the device, with the user's attempts. */
export const h5pActivityDownload: CoreCourseModulePrefetchHandler = {
  name: 'AddonModH5PActivity',
  modName: 'h5pactivity',
  component: 'mod_h5pactivity',
  isEnabled: () => true,
  isDownloadable: async () => (await download()).canDownload(),
  getDownloadSize: async ({ id }, courseId) => (await download()).getDownloadSize(id, courseId),
  download: async ({ id }, courseId, options) => (await download()).downloadActivity(id, courseId, options),
};

/** Plays H5P content that stands in a text of the site. */
export const h5pInTexts: CoreTextElementHandler = {
  name: 'CoreH5P',
  selector: 'iframe[src*="/h5p/embed.php"]',
  isEnabled: () => true,
  getComponent: async () => (await import('./components/h5p-player/h5p-player')).CoreH5PPlayerComponent,
  getInputs: (element, { component, componentId }) => {
    const src = element.getAttribute('src') ?? '';
    // Any site may call a page so.
    return CoreSites.instance.getCurrentSite()?.containsUrl(src) ? { src, component, componentId } : undefined;
  },
};
