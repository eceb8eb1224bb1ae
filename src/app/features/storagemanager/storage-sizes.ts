import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourseHelper } from '@/core/courses/services/course-helper';
import { CoreCourseModulePrefetch } from '@/core/courses/services/module-prefetch-delegate';
import type { CoreCourseModuleRecord, CoreCourseSectionRecord } from '@/core/courses/services/records';

export type MeasuredModule = CoreCourseModuleRecord & { totalSize: number };
export type MeasuredSection = Omit<CoreCourseSectionRecord, 'modules'> & {
  totalSize: number;
  modules: MeasuredModule[];
};

/** The sections of a course with what they take on the device, in bytes. */
export async function measureSections(courseId: number): Promise<MeasuredSection[]> {
  return measure(courseId, await CoreCourseHelper.instance.getSectionsToShow(courseId));
}

/** The same without asking the site: a course that the device doesn't know has nothing on it. */
export async function measureKnownSections(courseId: number): Promise<MeasuredSection[]> {
  return measure(courseId, await CoreCourse.instance.getKnownSections(courseId));
}

function measure(courseId: number, sections: readonly CoreCourseSectionRecord[]): Promise<MeasuredSection[]> {
  return Promise.all(
    sections.map(async (section) => {
      const modules = await Promise.all(section.modules.map((module) => measureModule(module, courseId)));
      return { ...section, modules, totalSize: sumOfSizes(modules) };
    }),
  );
}

export function sumOfSizes(parts: readonly { totalSize: number }[]): number {
  return parts.reduce((sum, { totalSize }) => sum + totalSize, 0);
}

async function measureModule(module: CoreCourseModuleRecord, courseId: number): Promise<MeasuredModule> {
  const size = await CoreCourseModulePrefetch.instance.getModuleStoredSize(module, courseId);
  // A handler that cannot tell must not spoil the sum.
  return { ...module, totalSize: size || 0 };
}
