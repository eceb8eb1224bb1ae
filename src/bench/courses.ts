/*
 * Measures how long the app takes to tell the download states of all modules of a course, as a
 * multiple of one uncached request to the site about the same modules. Each type of module gets a
 * download handler and each module is marked as downloaded before the clock starts.
 */
import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourseModulePrefetch } from '@/core/courses/services/module-prefetch-delegate';
import { CoreFilepool } from '@/services/filepool';
import { CoreSites } from '@/singletons/companions';
import { Benchmark, compare } from './benchmark';

const LIBRARY = 90;

export const benchmarks: Benchmark[] = [
  {
    name: 'checking 600 downloaded modules of a course for changes, against one request',
    atMost: 1.5,
    measure: async ({ site: url }) => {
      const { token, privateToken } = await CoreSites.instance.getUserToken(url, 'archivist', 'school');
      const site = await CoreSites.instance.getSite(await CoreSites.instance.newSite(url, token, privateToken));
      const modules = (await CoreCourse.instance.getSections(LIBRARY)).flatMap((section) => section.modules);
      const downloads = CoreCourseModulePrefetch.instance;
      for (const modName of new Set(modules.map(({ modname }) => modname))) {
        downloads.registerHandler({ name: modName, modName, component: `mod_${modName}`, isEnabled: () => true });
      }
      await downloads.updateHandlers();
      for (const { id, modname } of modules) {
        // Can't be missing: the loop above has registered a handler for the type of each of these
        // modules.
        const component = downloads.getHandler(modname)!.component;
        await CoreFilepool.instance.storePackageStatus(site.getId(), 'downloading', component, id);
        await CoreFilepool.instance.storePackageStatus(site.getId(), 'downloaded', component, id);
      }

      // In whole seconds, as the site counts time, while `Date.now()` gives milliseconds.
      const since = Math.floor(Date.now() / 1000);
      const tocheck = modules.map(({ id }) => ({ contextlevel: 'module', id, since }));
      // The known updates are dropped before each work, or later rounds would find the answer of
      // an earlier one. The request goes past the cache for the same reason.
      return compare(
        () => downloads.getModulesDownloadStates(modules, LIBRARY),
        () => site.read('core_course_check_updates', { courseid: LIBRARY, tocheck }, { getFromCache: false }),
        30,
        () => downloads.invalidateCourseUpdates(LIBRARY),
      );
    },
  },
];
