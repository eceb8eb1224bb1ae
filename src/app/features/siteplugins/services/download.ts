/*
 * Fetches each entry of `offlinefunctions` side by side, with the module as the component of the
 * requests. One that fails makes the whole download fail.
 */
import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { CoreCourseModuleRecord } from '@/core/courses/services/records';
import { CoreReadOptions, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { CoreSites } from '@/singletons/companions';
import { CoreSitePlugins, CoreSitePluginsServed } from './site-plugins';

/** Reads what the plugin says that its screens need. Gives the files that come with it. */
export async function downloadModule(
  { component, offlinefunctions = {} }: CoreSitePluginsServed,
  module: CoreCourseModuleRecord,
  courseId: number,
  options: Required<CoreReadOptions>,
): Promise<CoreWSFileRecord[]> {
  const site = await CoreSites.instance.getSite(options.siteId);
  const preSets = { component, componentId: module.id };
  const files = await Promise.all(
    Object.entries(offlinefunctions).map(async ([name, args]) => {
      // A name that the site offers as a function is called directly, with its own arguments only,
      // and adds no files. Any other name is taken as a method of the plugin.
      if (site.wsAvailable(name)) {
        await site.read(name, args, { ...preSets, ...getReadingStrategyPreSets(options.readingStrategy) });
        return [];
      }
      // Later keys win: module 7 in course 3 with `{ courseid: 5 }` asks for cmid 7 and courseid
      // 5.
      const allArgs = { ...moduleArguments(module, courseId), ...args };
      const content = await CoreSitePlugins.instance.getContent(component, name, allArgs, { ...options, preSets });
      return content.files;
    }),
  );
  return files.flat();
}

/** What every method of an activity's plugin is given. */
export function moduleArguments(module: CoreCourseModuleRecord, courseId: number): Record<string, unknown> {
  return { cmid: module.id, courseid: courseId };
}
