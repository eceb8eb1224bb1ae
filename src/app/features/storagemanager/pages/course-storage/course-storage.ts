/*
 * Shows what the sections and activities of one course take on the device, and deletes the whole
 * course, a section or a single activity. The three ways meet in `delete`, which asks first, then
 * runs the deletion, and measures again afterwards. `sections` is the one source of the sizes: the
 * total is computed from it, so replacing it is enough to update the page.
 */
import { Component, OnInit, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourseHelper } from '@/core/courses/services/course-helper';
import { CoreCourses } from '@/core/courses/services/courses';
import { CoreCourseModulePrefetch } from '@/core/courses/services/module-prefetch-delegate';
import type { CoreCourseRecord } from '@/core/courses/services/records';
import { CoreModuleIconComponent } from '@/core/courses/components/module-icon/module-icon';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { FileSizePipe } from '@/pipes/file-size';
import { CorePlainNamePipe } from '@/pipes/plain-name';
import { CoreNavigatorProvider } from '@/services/navigator';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { idParam } from '@/singletons/params';
import { deleteAfterQuestion } from '../../delete-data';
import { MeasuredModule, MeasuredSection, measureSections, sumOfSizes } from '../../storage-sizes';
import { AddonStorageManagerStorageUsedComponent } from '../../components/storage-used';

/** What one course takes on the device, part by part, and the way to free it. */
@Component({
  selector: 'page-addon-storagemanager-course-storage',
  imports: [
    AddonStorageManagerStorageUsedComponent,
    CoreFormatTextDirective,
    CoreLoadingComponent,
    CoreModuleIconComponent,
    CorePageHeaderComponent,
    CorePlainNamePipe,
    FileSizePipe,
    IonButton,
    IonCard,
    IonContent,
    IonIcon,
    IonItem,
    IonLabel,
    TranslatePipe,
  ],
  templateUrl: './course-storage.html',
})
export class AddonStorageManagerCourseStoragePage implements OnInit {
  /**
   * Required inputs can't be read in the constructor, so loading starts in `ngOnInit`.
   */
  readonly courseId = input.required({ transform: idParam });

  /**
   * The page before may hand over the course record. It is used for display only; measuring and
   * deleting work with `courseId`.
   */
  protected readonly course = signal(inject(CoreNavigatorProvider).getRecords<{ course: CoreCourseRecord }>().course);
  protected readonly loaded = signal(false);
  protected readonly sections = signal<readonly MeasuredSection[]>([]);
  protected readonly totalSize = computed(() => sumOfSizes(this.sections()));

  /**
   * Sizes and course record load side by side. When the record can't be fetched, the error is
   * dropped and the sizes still appear.
   */
  ngOnInit(): void {
    void this.load();
    if (!this.course()) {
      void ignoreErrors(this.loadCourse());
    }
  }

  /** The texts and pictures of the course itself go too. */
  protected deleteForCourse(): Promise<void> {
    return this.delete(() => CoreCourseHelper.instance.deleteCourseFiles(this.courseId()));
  }

  /**
   * Hands over all activities of the section; those without data are sorted out in
   * `deleteModules`.
   */
  protected deleteForSection(section: MeasuredSection): Promise<void> {
    return this.deleteModules(section.modules);
  }

  protected deleteForModule(module: MeasuredModule): Promise<void> {
    return this.deleteModules([module]);
  }

  /**
   * Not awaited, so the caller goes on before the status is stored.
   */
  protected markCourseAsNotDownloaded(): void {
    void CoreCourse.instance.setCourseStatus(this.courseId(), CoreConstants.NOT_DOWNLOADED);
  }

  /**
   * Only activities that take up space are touched: of three with sizes 0, 2048 and 0, just the
   * second is deleted. The deletions run side by side, and the status of the course changes once
   * all have succeeded.
   */
  private deleteModules(modules: readonly MeasuredModule[]): Promise<void> {
    return this.delete(async () => {
      const stored = modules.filter((module) => module.totalSize > 0);
      await Promise.all(
        stored.map((module) => CoreCourseModulePrefetch.instance.deleteModuleData(module, this.courseId())),
      );
      // A course that lacks a part is no longer there as a whole.
      this.markCourseAsNotDownloaded();
    });
  }

  /**
   * `finally` waits for `load`, so the loading indicator stays until the new sizes are there.
   * `load` handles its own errors and therefore can't replace the error of a failed deletion,
   * which `deleteAfterQuestion` shows. If the question is declined, nothing is deleted or
   * measured.
   */
  private delete(deleteData: () => Promise<void>): Promise<void> {
    // Some parts may be gone even when others could not be deleted.
    return deleteAfterQuestion(() => deleteData().finally(() => this.load()));
  }

  /** After a reload only its number is known. */
  private async loadCourse(): Promise<void> {
    this.course.set(await CoreCourses.instance.getCourse(this.courseId()));
  }

  /**
   * A failure leaves the sections as they were and shows an error.
   */
  private async load(): Promise<void> {
    try {
      this.sections.set(await measureSections(this.courseId()));
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.unexpectederror', true);
    }
    // Set after a failure too; otherwise the page would go on loading forever.
    this.loaded.set(true);
  }
}
