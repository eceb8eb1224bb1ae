import { Component, computed, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreCourse, CoreCourseStatusChangedData } from '@/core/courses/services/course';
import { CoreCourseHelper } from '@/core/courses/services/course-helper';
import { CoreCourses } from '@/core/courses/services/courses';
import type { CoreCourseRecord } from '@/core/courses/services/records';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { FileSizePipe } from '@/pipes/file-size';
import { plainName } from '@/pipes/plain-name';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents, listenToSite } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import { deleteAfterQuestion } from '../../delete-data';
import { measureKnownSections, measureSections, sumOfSizes } from '../../storage-sizes';
import { AddonStorageManagerStorageUsedComponent } from '../../components/storage-used';

/** A course with data on the device. */
export interface AddonStorageManagerDownloadedCourse extends CoreCourseRecord {
  totalSize: number;
  /** Whether all of it is there. Parts can be on the device alone. */
  isComplete: boolean;
  isDownloading: boolean;
  /** Without markup, for people who hear the page. */
  name: string;
}

/** What the user's courses take on the device, and the way to free it. */
@Component({
  selector: 'page-addon-storagemanager-courses-storage',
  imports: [
    AddonStorageManagerStorageUsedComponent,
    CoreEmptyBoxComponent,
    CoreFormatTextDirective,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    FileSizePipe,
    IonButton,
    IonContent,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    TranslatePipe,
  ],
  templateUrl: './courses-storage.html',
})
export class AddonStorageManagerCoursesStoragePage {
  protected readonly downloadedCourses = signal<readonly AddonStorageManagerDownloadedCourse[]>([]);
  protected readonly completelyDownloadedCourses = computed(() =>
    this.downloadedCourses().filter((course) => course.isComplete),
  );
  protected readonly totalSize = computed(() => sumOfSizes(this.downloadedCourses()));
  protected readonly loaded = signal(false);

  constructor() {
    listenToSite<CoreCourseStatusChangedData>(
      CoreEvents.COURSE_STATUS_CHANGED,
      // A download that ended or failed, or one that began elsewhere, changes sizes and buttons.
      ({ courseId, status }) => {
        const wasDownloading = this.downloadedCourses().some(
          ({ id, isDownloading }) => id === courseId && isDownloading,
        );
        if (status !== CoreConstants.NOT_DOWNLOADED || wasDownloading) {
          void this.load();
        }
      },
    );
  }

  /** The screens framework calls it each time the page appears: data may have been deleted elsewhere. */
  ionViewWillEnter(): void {
    void this.load();
  }

  protected async deleteCourse(course: AddonStorageManagerDownloadedCourse): Promise<void> {
    await this.deleteCourses(() => [course.id]);
  }

  protected async deleteCompletelyDownloadedCourses(): Promise<void> {
    await this.deleteCourses(() => this.completelyDownloadedCourses().map(({ id }) => id));
  }

  private deleteCourses(getIds: () => readonly number[]): Promise<void> {
    return deleteAfterQuestion(async () => {
      // Only now: a download may have begun while the question was open.
      const ids = getIds();
      await Promise.all(ids.map((id) => CoreCourseHelper.instance.deleteCourseFiles(id)));
      this.downloadedCourses.update((courses) => courses.filter(({ id }) => !ids.includes(id)));
    });
  }

  private async load(): Promise<void> {
    try {
      const [userCourses, stored] = await Promise.all([
        CoreCourses.instance.getUserCourses(),
        CoreCourse.instance.getStoredCourses(),
      ]);
      // What was downloaded stays when the user is no longer in a course: often after its end.
      const formerIds = Array.from(stored.keys()).filter((id) => !userCourses.some((course) => course.id === id));
      const former = await Promise.all(formerIds.map(getFormerCourse));
      const courses = await Promise.all(
        [...userCourses, ...former].map(async (course) => {
          const isStored = stored.has(course.id);
          const isDownloading = stored.get(course.id) === CoreConstants.DOWNLOADING;
          return {
            ...course,
            totalSize: sumOfSizes(await (isStored ? measureSections : measureKnownSections)(course.id)),
            isComplete: isStored && !isDownloading,
            isDownloading,
            name: plainName(course.displayname || course.fullname),
          };
        }),
      );
      this.downloadedCourses.set(courses.filter(({ id, totalSize }) => stored.has(id) || totalSize > 0));
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.unexpectederror', true);
    }
    this.loaded.set(true);
  }
}

/** The site may have deleted it. */
async function getFormerCourse(id: number): Promise<CoreCourseRecord> {
  const course = await ignoreErrors(CoreCourses.instance.getCourse(id));
  return course ?? { id, fullname: Translate.instance.instant('core.course') as string };
}
