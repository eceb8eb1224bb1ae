/*
 * Shows one student's report for a lesson, one retake at a time. Opening the screen runs read(),
 * which finds the student in the lesson's overview and loads a first retake; its result becomes
 * data, and shown and selectedRetake follow from that. changeRetake() then replaces only shown, so
 * lesson and student are not read again. Both ways get their report through readRetake().
 */
import { Component, OnInit, computed, input, linkedSignal, signal } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';
import { translatedError } from '@/classes/translated-error';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreProgressBarComponent } from '@/components/progress-bar/progress-bar';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreUserLinkDirective } from '@/directives/user-link';
import { CoreUser, CoreUserProfile } from '@/features/user';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { CorePlainNamePipe } from '@/pipes/plain-name';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { CoreDomUtils, CoreSites, CoreTimeUtils, CoreUtils } from '@/singletons/companions';
import { idParam, numberParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { AddonModLessonTextComponent } from '../../components/text';
import { AddonModLesson } from '../../services/lesson';
import { AddonModLessonHelper } from '../../services/lesson-helper';
import type { AddonModLessonLesson, AddonModLessonStudent } from '../../services/lesson-records';
import type { AddonModLessonShownRetake } from '../../services/retake-report';

/**
 * The number stays with its report, so the selection can be put back to what is really on the
 * screen.
 */
interface ShownRetake {
  number: number;
  report: AddonModLessonShownRetake;
}

interface Report {
  lesson: AddonModLessonLesson;
  student: AddonModLessonStudent;
  /** With their picture. */
  user: Partial<CoreUserProfile>;
  /** Missing while there is none. */
  shown?: ShownRetake;
}

/** What one student did in a lesson, retake by retake and page by page. */
@Component({
  selector: 'page-addon-mod-lesson-user-retake',
  imports: [
    AddonModLessonTextComponent,
    CoreFormatDatePipe,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CorePlainNamePipe,
    CoreProgressBarComponent,
    CoreUserAvatarComponent,
    CoreUserLinkDirective,
    FormsModule,
    IonAvatar,
    IonBadge,
    IonButton,
    IonCard,
    IonCheckbox,
    IonContent,
    IonItem,
    IonLabel,
    IonList,
    IonRefresher,
    IonRefresherContent,
    IonSelect,
    IonSelectOption,
    TranslatePipe,
  ],
  templateUrl: './user-retake.html',
  styleUrl: './user-retake.css',
})
export class AddonModLessonUserRetakePage implements OnInit {
  readonly lessonId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });
  /** The user of this device when absent. */
  readonly userId = input(undefined, { transform: numberParam });
  /** The retake to show first; the first one when absent. */
  readonly retake = input(undefined, { transform: numberParam });

  protected readonly screen = new CoreScreenData<Report>(
    (options) => this.read(options),
    'addon.mod_lesson.errorgetting',
  );
  protected readonly data = this.screen.data;
  /**
   * Follows the loaded data but can be overwritten: changeRetake() puts another retake here, which
   * stays until data changes.
   */
  protected readonly shown = linkedSignal<ShownRetake | undefined>(() => this.data()?.shown);
  /**
   * Runs ahead of shown while a retake is being read, and falls in line with it whenever shown
   * changes.
   */
  protected readonly selectedRetake = linkedSignal(() => this.shown()?.number);
  protected readonly isChanging = signal(false);
  /**
   * Switching retakes counts as loading too, although the screen's own data stays in place
   * meanwhile.
   */
  protected readonly loaded = computed(() => this.screen.isLoaded() && !this.isChanging());

  protected readonly attempts = computed(() =>
    (this.data()?.student.attempts ?? []).map((attempt) => ({ try: attempt.try, label: labelOf(attempt) })),
  );

  /**
   * Required inputs can't be read in the constructor; read() needs them, so loading starts here.
   */
  ngOnInit(): void {
    void this.screen.open();
  }

  /**
   * Needs loaded data, as lesson and student are taken from it. A failure is shown to the user and
   * not passed on to the caller.
   */
  protected async changeRetake(number: number): Promise<void> {
    const { lesson, student } = this.data()!;
    this.selectedRetake.set(number);
    this.isChanging.set(true);
    try {
      this.shown.set(await this.readRetake(lesson, student.id, number));
    } catch (error) {
      // shown has not changed after a failure, so the linked signal would not reset itself. With
      // retake 0 on the screen and 2 failing to load, the selection goes from 2 back to 0.
      this.selectedRetake.set(this.shown()?.number);
      const text: string = Translate.instance.instant('addon.mod_lesson.errorgetting');
      void CoreDomUtils.instance.showErrorModal(CoreUtils.instance.addDataNotDownloadedError(error, text));
    }
    // Reached after success and failure alike, because the catch block doesn't throw again.
    this.isChanging.set(false);
  }

  private async read(options: CoreReadOptions): Promise<Report> {
    const lesson = await AddonModLesson.instance.getLessonById(this.courseId(), this.lessonId(), options);
    // An id of 0 also falls back to the current user, not only a missing one.
    const userId = this.userId() || CoreSites.instance.getCurrentSiteUserId();
    const [overview, user] = await Promise.all([
      AddonModLesson.instance.getOverview(lesson, 0, options),
      CoreUser.instance.findUser(userId, this.courseId(), options),
    ]);
    // No overview, no list of students and a student who isn't in it all end in the same error.
    const student = overview?.students?.find(({ id }) => id === userId);
    if (!student) {
      throw translatedError('addon.mod_lesson.nolessonattempts');
    }
    // A retake already shown comes first, so reading again doesn't throw the user back to the
    // initial one. Retakes count from 0, hence ?? and the check for undefined: 0 must not pass for
    // missing. With nothing shown or asked for and attempts starting at try 0, number is 0; with
    // no attempts it stays undefined and no report is read.
    const number = this.shown()?.number ?? this.retake() ?? student.attempts[0]?.try;
    const shown = number === undefined ? undefined : await this.readRetake(lesson, userId, number, options);
    // The student is spread last, so its fields win over those of the same name in the profile.
    return { lesson, student, user: { ...user, ...student }, shown };
  }

  private async readRetake(
    lesson: AddonModLessonLesson,
    userId: number,
    number: number,
    options?: CoreReadOptions,
  ): Promise<ShownRetake> {
    const retake = await AddonModLesson.instance.getUserRetake(lesson, userId, number, options);
    return { number, report: AddonModLessonHelper.instance.prepareRetake(retake) };
  }
}

function labelOf({ try: number, grade, timestart, end }: AddonModLessonStudent['attempts'][number]): string {
  const translate = (key: string, value?: unknown): string => Translate.instance.instant(key, { $a: value }) as string;
  // Needs both an end and a grade. A grade of 0 is still a result, while null is not: 66.67 gives
  // 67, and an end of 0 gives the text for not completed.
  const result =
    end && grade !== null
      ? translate('core.percentagenumber', Math.round(grade))
      : translate('addon.mod_lesson.notcompleted');
  // Without an end the start is used. Times are in seconds and are turned into milliseconds here.
  const date = CoreTimeUtils.instance.userDate((end || timestart) * 1000, 'core.strftimedatetimeshort');
  // Users see retakes counted from 1, so try 0 is labelled as attempt 1.
  return [translate('addon.mod_lesson.attempt', number + 1), result, date].join(' · ');
}
