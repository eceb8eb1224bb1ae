/*
 * Loads and prepares the report on one group of students. A screen object runs the read method,
 * which fetches groups, overview and users one after the other, and the computed values derive
 * names and figures from its result. An effect starts the first load and later reloads. Two helper
 * functions turn the overview into figures, leaving out a value that isn't known while keeping its
 * heading.
 */
import { Component, computed, effect, input, untracked } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreGroupSelectorComponent } from '@/components/group-selector/group-selector';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreProgressBarComponent } from '@/components/progress-bar/progress-bar';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreUser } from '@/features/user';
import { plainName } from '@/pipes/plain-name';
import { CoreActivityGroupsInfo, CoreGroups } from '@/services/groups';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { formatFloat } from '@/services/utils/utils/values';
import { CoreNavigator, CoreTimeUtils } from '@/singletons/companions';
import { AddonModLesson } from '../../services/lesson';
import type { AddonModLessonLesson, AddonModLessonOverview } from '../../services/lesson-records';

/** One figure of the statistics. */
interface Figure {
  heading: string;
  /** Missing while nobody has got so far. */
  percent?: string;
  time?: string;
}

/** For teachers: how the students of a group did in a lesson. */
@Component({
  selector: 'addon-mod-lesson-reports',
  imports: [
    CoreEmptyBoxComponent,
    CoreGroupSelectorComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreProgressBarComponent,
    CoreUserAvatarComponent,
    IonAvatar,
    IonCard,
    IonItem,
    IonLabel,
    TranslatePipe,
  ],
  templateUrl: './reports.html',
  styleUrl: './reports.css',
})
export class AddonModLessonReportsComponent {
  readonly lesson = input.required<AddonModLessonLesson>();
  readonly courseId = input.required<number>();
  readonly firstGroup = input<number>();
  /** The reports are read again when this changes. */
  readonly asked = input<unknown>();

  /**
   * The group starts as the one given from outside, or as 0 when none is given. It is a wish at
   * this point: read validates it before use.
   */
  protected readonly screen = new CoreScreenData(
    (options, { group }) => this.read(options, group),
    'core.course.errorgetmodule',
    () => ({ group: this.firstGroup() ?? 0 }),
  );
  protected readonly groupInfo = computed(() => this.screen.data()?.groupInfo);
  protected readonly overview = computed(() => this.screen.data()?.overview);
  /** Empty where the report is about everybody. */
  protected readonly selectedGroupName = computed(() =>
    plainName(this.groupInfo()?.groups.find(({ id }) => id && id === this.screen.data()?.group)?.name),
  );
  /**
   * Scores come before times. For a lesson without scores the list holds the times alone.
   */
  protected readonly figures = computed(() => [...scoresOf(this.overview()), ...timesOf(this.overview())]);

  constructor() {
    // The effect runs once at the start and again whenever asked changes.
    effect(() => {
      // Read for its dependency alone; the value itself doesn't matter.
      this.asked();
      // Without untracked, the effect would also depend on the screen's data, and each finished
      // load could start the next one. While there is no data yet, a new request opens the screen
      // again instead of reloading it.
      untracked(() => void (this.screen.data() ? this.screen.reloadQuietly() : this.screen.open()));
    });
  }

  protected openStudent(userId: number): void {
    const params = { lessonId: this.lesson().id, courseId: this.courseId(), userId };
    void CoreNavigator.instance.push('AddonModLessonUserRetakePage', params);
  }

  /**
   * The steps depend on each other: the groups are needed to validate the choice, the valid group
   * to get the overview, and the overview to know which users to look up. A failure in any of them
   * rejects the whole read.
   */
  private async read(options: CoreReadOptions, chosen: number) {
    const lesson = this.lesson();
    const { coursemodule } = lesson;
    const groupInfo: CoreActivityGroupsInfo = await CoreGroups.instance.getActivityGroupInfo(coursemodule, options);
    // This may differ from the chosen group. It is returned with the data so that the group name
    // matches the report that is shown.
    const group = CoreGroups.instance.validateGroupId(chosen, groupInfo);
    const overview = await AddonModLesson.instance.getOverview(lesson, group, options);
    // Without an overview or students the list of ids is empty.
    const ids = (overview?.students ?? []).map(({ id }) => id);
    const users = await CoreUser.instance.findUsers(ids, this.courseId(), options);
    return { groupInfo, group, overview, users };
  }
}

/**
 * A plain truth test would drop 0, which is a real score or time here.
 */
const isSet = (value: number | null | undefined): value is number => value !== null && value !== undefined;

/** A score of 0 is one too. */
function scoresOf(overview?: AddonModLessonOverview): Figure[] {
  // Also covers the time before the first load, when there is no overview.
  if (!overview?.lessonscored) {
    return [];
  }
  const { avescore, highscore, lowscore, numofattempts } = overview;
  // Rounds to two decimals: 66.666 becomes 6666.6, then 6667, then 66.67. When the value isn't
  // set, the spread adds no percent at all.
  const figure = (heading: string, value: number | null): Figure => ({
    heading,
    ...(isSet(value) && { percent: formatFloat(Math.round(value * 100) / 100) }),
  });
  // The average counts only with at least one attempt; otherwise null is passed and the heading
  // stands alone. So the list has the same three headings for each scored lesson.
  return [
    figure('averagescore', numofattempts > 0 ? avescore : null),
    figure('highscore', highscore),
    figure('lowscore', lowscore),
  ];
}

/**
 * Unlike the scores, times don't depend on lessonscored.
 */
function timesOf(overview?: AddonModLessonOverview): Figure[] {
  if (!overview) {
    return [];
  }
  const { avetime, hightime, lowtime, numofattempts } = overview;
  // A time of 0 is still formatted; null or undefined leaves the field out.
  const figure = (heading: string, value: number | null): Figure => ({
    heading,
    ...(isSet(value) && { time: CoreTimeUtils.instance.formatTime(value) }),
  });
  // With 0 attempts the average is withheld, even if the overview carries a number for it.
  return [
    figure('averagetime', numofattempts ? avetime : null),
    figure('hightime', hightime),
    figure('lowtime', lowtime),
  ];
}
