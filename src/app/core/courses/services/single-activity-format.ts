/*
 * Describes the format for courses of one activity: its component is imported only when getParts
 * runs, and neither section selector nor blocks are displayed.
 */
import type { CoreCourseFormatHandler } from './format-delegate';

/** Courses that consist of one activity. */
export const singleActivityFormat: CoreCourseFormatHandler = {
  name: 'CoreCourseFormatSingleActivity',
  format: 'singleactivity',
  isEnabled: () => true,
  getParts: async () => ({
    courseFormatComponent: (await import('../components/single-activity/single-activity'))
      .CoreCourseFormatSingleActivityComponent,
    displaySectionSelector: false,
    displayBlocks: false,
  }),
};
