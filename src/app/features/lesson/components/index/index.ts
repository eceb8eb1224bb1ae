import { Component, computed, effect, input, linkedSignal, signal, untracked } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { translatedError } from '@/classes/translated-error';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CoreTabComponent } from '@/components/tabs/tab';
import { CoreTabsComponent } from '@/components/tabs/tabs';
import { CoreRefusedWorkComponent } from '@/components/refused-work/refused-work';
import { CoreCourseActivityFrameComponent } from '@/core/courses/frame/activity-frame';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import { CoreCourseModuleIntroComponent } from '@/core/courses/frame/module-intro';
import type { CoreActivityContent } from '@/core/courses/frame/resource-frame';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourseViews } from '@/core/courses/services/module-views';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreNavigator } from '@/singletons/companions';
import { numberParam } from '@/singletons/params';
import { AddonModLesson, AddonModLessonProvider } from '../../services/lesson';
import { AddonModLessonOffline } from '../../services/lesson-offline';
import type { AddonModLessonAccess, AddonModLessonLesson } from '../../services/lesson-records';
import { AddonModLessonRetakeToReview, AddonModLessonSync } from '../../services/lesson-sync';
import { AddonModLessonPasswordFieldComponent } from '../password-modal/password-field';
import { AddonModLessonReportsComponent } from '../reports/reports';
import { AddonModLessonTextComponent } from '../text';

interface LessonContent extends CoreActivityContent<AddonModLessonLesson> {
  access: AddonModLessonAccess;
  /** With all of its record. Missing as long as its password isn't known. */
  lesson?: AddonModLessonLesson;
  retakeToReview?: AddonModLessonRetakeToReview;
  /** The user left the current retake before its end. */
  leftDuringTimed: boolean;
  /** It came to its end on the device, and waits to be sent. */
  finishedOffline: boolean;
}

const NEEDS_PASSWORD = 'passwordprotectedlesson';

/** The screen of a lesson: the ways into it, and for teachers what became of those who went in. */
@Component({
  selector: 'addon-mod-lesson-index',
  imports: [
    AddonModLessonPasswordFieldComponent,
    AddonModLessonReportsComponent,
    AddonModLessonTextComponent,
    CoreCourseModuleFrameComponent,
    CoreCourseModuleIntroComponent,
    CoreNoticeComponent,
    CoreRefusedWorkComponent,
    CoreTabComponent,
    CoreTabsComponent,
    IonButton,
    IonCard,
    IonIcon,
    IonSpinner,
    TranslatePipe,
  ],
  templateUrl: './index.html',
  styleUrl: './index.css',
})
export class AddonModLessonIndexComponent extends CoreCourseActivityFrameComponent<LessonContent> {
  /** The group to select first in the reports. */
  readonly group = input(undefined, { transform: numberParam });
  /** As whoever opens the lesson gives it. */
  readonly action = input<unknown>();

  override readonly component = AddonModLessonProvider.COMPONENT;
  protected override readonly sync = AddonModLessonSync.instance;

  protected readonly lesson = computed(() => this.content()?.lesson);
  protected readonly canManage = computed(() => !!this.content()?.access.canmanage);
  protected readonly canViewReports = computed(() => !!this.content()?.access.canviewreports);
  private readonly reasons = computed(() => this.content()?.access.preventaccessreasons ?? []);
  protected readonly preventMessage = computed(
    () => this.reasons().find(({ reason }) => reason !== NEEDS_PASSWORD)?.message,
  );
  protected readonly askPassword = computed(
    () => !this.lesson() && this.reasons().some(({ reason }) => reason === NEEDS_PASSWORD),
  );
  protected readonly isOpening = signal(false);
  /** Until it is known what became of the last retake, a button would offer what isn't so. */
  protected readonly showSpinner = computed(() => this.isOpening() || this.isAsking());
  /** Rises when the reports must be read again. */
  protected readonly reportsAsked = linkedSignal({ source: this.content, computation: () => ({}) });

  private viewWasTold = false;

  constructor() {
    super();
    effect(() => {
      const lesson = this.lesson();
      if (lesson && !this.viewWasTold) {
        this.viewWasTold = true;
        untracked(() => void this.tellVisit(lesson));
      }
    });
  }

  /** @param continueLast Goes on where the user left, instead of at the first page. */
  protected start(continueLast: boolean): Promise<void> {
    return this.play({ continueLast });
  }

  protected review({ pageId }: AddonModLessonRetakeToReview): Promise<void> {
    return this.play({ reviewPage: pageId });
  }

  protected async submitPassword(event: Event, password: string): Promise<void> {
    event.preventDefault();
    event.stopPropagation();
    if (this.isOpening()) {
      return;
    }
    this.isOpening.set(true);
    try {
      if (!(await AddonModLesson.instance.tryPassword(this.activity()!, password))) {
        throw translatedError('addon.mod_lesson.wrongpassword');
      }
      // What waits for the password can be sent now.
      await ignoreErrors(this.sync.syncIfNeeded(this.activity()!.id));
      await this.reload();
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.course.errorgetmodule', true);
    }
    this.isOpening.set(false);
  }

  protected override async read(options: CoreReadOptions): Promise<LessonContent> {
    const activity = await AddonModLesson.instance.getLesson(this.courseId(), this.module().id, options);
    const [access, started, lesson, waiting, hasOffline, retakeToReview] = await Promise.all([
      AddonModLesson.instance.getAccessInformation(activity, options),
      ignoreErrors(AddonModLesson.instance.getStartTime(activity, options)),
      AddonModLesson.instance.openLesson(activity, options),
      AddonModLessonOffline.instance.getRetake(activity.id),
      // Also what the site refused: it can be sent again.
      AddonModLessonOffline.instance.outbox.has(activity.id),
      AddonModLessonSync.instance.getRetakeToReview(activity.id),
    ]);
    // Without a network, what the site said is older than what was done here since.
    const known =
      !this.isOnline() && (await AddonModLessonOffline.instance.recallCurrent(activity.id, access, started));
    return {
      activity,
      access,
      lesson,
      retakeToReview,
      hasOffline,
      leftDuringTimed: access.leftduringtimedsession || (waiting ? !waiting.finished : !!(known && known.next)),
      finishedOffline: !!waiting?.finished,
    };
  }

  private async play(how: { continueLast: boolean } | { reviewPage: number }): Promise<void> {
    const params = { lessonId: this.activity()!.id, courseId: this.courseId(), ...how };
    await CoreNavigator.instance.push('AddonModLessonPlayerPage', params);
  }

  private async tellVisit(lesson: AddonModLessonLesson): Promise<void> {
    const isProtected = this.reasons().some(({ reason }) => reason === NEEDS_PASSWORD);
    if (isProtected) {
      // It needs the password, which must not wait on the device.
      await ignoreErrors(AddonModLesson.instance.tellVisit(lesson));
      await ignoreErrors(CoreCourse.instance.moduleMayBeDone(this.courseId(), this.module().id));
    } else {
      const args = { lessonid: lesson.id };
      await CoreCourseViews.instance.logModuleView('mod_lesson_view_lesson', args, this.module(), this.courseId());
    }
  }
}
