/*
 * Lists the sections of a course in a modal and hands the chosen one back to whoever opened it. On
 * start it decides from the course record whether progress is of use here, and if so writes a
 * percentage into each section that has tracked modules. The list itself is a filtered view of the
 * same records, so the progress shows there without a copy. A choice dismisses the modal with the
 * section, closing it dismisses with nothing.
 */
import { Component, OnInit, computed, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { CoreProgressBarComponent } from '@/components/progress-bar/progress-bar';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { ModalController } from '@/singletons/platform';
import { CoreCourseProvider } from '../../services/course';
import type { CoreCourseRecord, CoreCourseSectionRecord } from '../../services/records';

/** The sections of a course, to choose one from. Closes with the chosen one. */
@Component({
  selector: 'page-core-course-section-selector',
  imports: [
    CoreFormatTextDirective,
    CoreModalHeaderComponent,
    CoreProgressBarComponent,
    IonContent,
    IonIcon,
    TranslatePipe,
  ],
  templateUrl: './section-selector.html',
  styleUrl: './section-selector.css',
})
export class CoreCourseSectionSelectorPage implements OnInit {
  readonly sections = input.required<readonly CoreCourseSectionRecord[]>();
  readonly selected = input.required<CoreCourseSectionRecord>();
  readonly course = input<CoreCourseRecord>();

  protected readonly courseId = computed(() => this.course()?.id);
  protected readonly listed = computed(() =>
    this.sections().filter(
      ({ id, hiddenbynumsections }) => !hiddenbynumsections && id !== CoreCourseProvider.STEALTH_MODULES_SECTION_ID,
    ),
  );

  /**
   * Inputs can't be read in the constructor yet. Without a course no progress is added.
   */
  ngOnInit(): void {
    if (showsProgress(this.course())) {
      this.sections().forEach(addProgress);
    }
  }

  protected selectSection(section: CoreCourseSectionRecord): void {
    // Only an explicit false blocks the choice; a section whose `uservisible` is absent can be
    // chosen. A blocked one stays in the list, and a tap on it leaves the modal open.
    if (section.uservisible !== false) {
      void ModalController.instance.dismiss(section);
    }
  }

  protected closeModal(): void {
    void ModalController.instance.dismiss();
  }
}

/** Only where a course shows one section at a time: elsewhere the progress of the whole course stands above all. */
function showsProgress(course?: CoreCourseRecord): boolean {
  // The format option may come as '1' or 1, hence the conversion. An absent option becomes NaN and
  // fails the comparison, while an absent `completionusertracked` counts as tracked.
  return (
    !!course?.enablecompletion &&
    Number(course.courseformatoptions?.['coursedisplay']) === 1 &&
    course.completionusertracked !== false
  );
}

/**
 * Changes the record it is given. A module counts if it is visible to the user and its completion
 * is tracked.
 */
function addProgress(section: CoreCourseSectionRecord): void {
  const { COMPLETION_TRACKING_NONE, COMPLETION_COMPLETE, COMPLETION_COMPLETE_PASS } = CoreCourseProvider;
  const states = (section.modules ?? []).flatMap(({ uservisible, completiondata }) =>
    uservisible === true && completiondata && completiondata.tracking > COMPLETION_TRACKING_NONE
      ? [completiondata.state]
      : [],
  );
  // Without tracked modules the progress stays as it was, rather than becoming 0 / 0.
  if (states.length) {
    const done = states.filter((state) => [COMPLETION_COMPLETE, COMPLETION_COMPLETE_PASS].includes(state));
    section.progress = (done.length / states.length) * 100;
  }
}
