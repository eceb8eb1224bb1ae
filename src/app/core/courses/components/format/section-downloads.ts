import { Signal, effect, untracked } from '@angular/core';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils } from '@/singletons/companions';
import { followChanges } from '@/singletons/follow-changes';
import { CoreCourseProvider } from '../../services/course';
import { stateOfModules } from '../../services/course-downloads';
import { CoreCourseHelper } from '../../services/course-helper';
import { CoreCourseModuleStates } from '../../services/module-states';
import type { CoreCourseSectionRecord } from '../../services/records';

const FIELDS = ['downloadStatus', 'isDownloading', 'isCalculating', 'canCheckUpdates', 'count', 'total'] as const;

/** Lets the screen follow the download of a section. That goes on while the contents of the course are read again. */
export function followDownload(
  section: CoreCourseSectionRecord,
  former: CoreCourseSectionRecord | undefined,
): CoreCourseSectionRecord {
  if (former && former !== section) {
    Object.assign(section, Object.fromEntries(FIELDS.map((field) => [field, former[field]])));
  }
  return followChanges(section, FIELDS);
}

/**
 * What the sections of a course have on the device; it stands in their records. The first section of the list means all
 * others. To be made with the screen that shows them.
 */
export class SectionDownloads {
  constructor(
    private readonly courseId: Signal<number>,
    private readonly sections: Signal<readonly CoreCourseSectionRecord[]>,
    enabled: Signal<boolean>,
  ) {
    effect(() => {
      if (enabled()) {
        const shown = sections();
        untracked(() => void this.load(shown));
      }
    });
    // A section is on the device when its modules are, wherever they were downloaded.
    effect(() => {
      if (enabled()) {
        const [all, ...own] = sections();
        const states = new Map(
          own
            .flatMap(({ modules }) => modules)
            .flatMap((module) => {
              const state = CoreCourseModuleStates.instance.of(module)();
              return state ? [[module.id, state] as const] : [];
            }),
        );
        untracked(() => {
          const update = (section: CoreCourseSectionRecord, modules = section.modules): void => {
            const { status, canCheckUpdates } = stateOfModules(modules, states);
            Object.assign(section, { downloadStatus: status, canCheckUpdates });
          };
          own.forEach((section) => update(section));
          update(
            all,
            own.flatMap(({ modules }) => modules),
          );
        });
      }
    });
  }

  /**
   * Downloads what a section lacks, or the whole course. Shows what went wrong.
   *
   * @param refresh There is a copy already.
   */
  async download({ id, modules }: CoreCourseSectionRecord, refresh: boolean): Promise<void> {
    const update = (change: Partial<CoreCourseSectionRecord>): void => {
      Object.assign(this.sections().find((section) => section.id === id) ?? {}, change);
    };
    const isAll = id === CoreCourseProvider.ALL_SECTIONS_ID;
    update({ isDownloading: true });
    try {
      await (isAll
        ? CoreCourseHelper.instance.downloadCourse(this.courseId(), update, refresh)
        : CoreCourseHelper.instance.downloadModules(modules, this.courseId(), update, refresh));
    } catch (error) {
      const unknown = isAll ? 'core.course.errordownloadingcourse' : 'core.course.errordownloadingsection';
      void CoreDomUtils.instance.showErrorModalDefault(error, unknown, true);
    } finally {
      update({ isDownloading: false, count: undefined, total: undefined });
    }
  }

  private async load([all, ...own]: readonly CoreCourseSectionRecord[]): Promise<void> {
    const isFirst = !all.downloadStatus;
    const setCalculating = (isCalculating: boolean): void =>
      [all, ...own].forEach((section) => (section.isCalculating = isCalculating));
    setCalculating(isFirst);
    const states = await ignoreErrors(CoreCourseHelper.instance.getDownloadStates(own, this.courseId()));
    if (states) {
      CoreCourseModuleStates.instance.take(
        own.flatMap(({ modules }) => modules),
        states.modules,
      );
    }
    setCalculating(false);
  }
}
