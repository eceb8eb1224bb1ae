/*
 * Shows what a learner has done in a package and opens the player for it. The content comes from
 * read, which adds the work unless the activity carries a warning; the signals derive attempts,
 * grade, contents and the ways in from that one content. Opening first brings the package onto the
 * device, following its progress through a status event, and then goes to the player unless the
 * learner has left in the meantime. After a download only the status in the content is changed,
 * without reading the rest again.
 */
import { Component, computed, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCardHeader } from '@ionic/angular/ion-card-header';
import { IonCardTitle } from '@ionic/angular/ion-card-title';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CoreOpenOutsideComponent } from '@/components/open-outside/open-outside';
import { CoreProgressBarComponent } from '@/components/progress-bar/progress-bar';
import { CoreCourseActivityFrameComponent } from '@/core/courses/frame/activity-frame';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import type { CoreActivityContent } from '@/core/courses/frame/resource-frame';
import { CoreCourseHelper } from '@/core/courses/services/course-helper';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreContentHost } from '@/services/content-host';
import { CoreFilepool } from '@/services/filepool';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreApp, CoreDomUtils, CoreNavigator, CoreSites, CoreTimeUtils } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import { AddonModScormUserData, MODE_BROWSE, MODE_NORMAL } from '../../run-time/contract';
import type { AddonModScormAttempt, AddonModScormRecord, AddonModScormSco } from '../../services/records';
import { AddonModScorm, AddonModScormProvider } from '../../services/scorm';
import { AddonModScormHelper } from '../../services/scorm-helper';
import { AddonModScormSync } from '../../services/scorm-sync';
import { flattenToc, isIncomplete, makeToc } from '../../services/toc';
import { AddonModScormTocListComponent } from '../toc-list/toc-list';

/** What was done in a package, and what can be. */
interface ScormWork {
  attempts: { online: AddonModScormAttempt[]; offline: AddonModScormAttempt[] };
  /** The number of the last attempt. */
  last: number;
  /**
   * False when there is no attempt yet, whatever the user data looks like.
   */
  isIncomplete: boolean;
  attemptsLeft: number;
  canViewScores: boolean;
  status: string;
  scoes: readonly AddonModScormSco[];
  userData: AddonModScormUserData;
  syncTime: string;
}

/**
 * An obstacle doesn't rule out work: a package that can't be played here can still show its
 * attempts and grade.
 */
interface ScormContent extends CoreActivityContent<AddonModScormRecord> {
  /** The key of why it can't be played here. */
  obstacle?: string;
  /** Missing while the package isn't open. */
  work?: ScormWork;
}

/**
 * Other statuses have no entry, so a package that is up to date gets no message.
 */
const STATUS_MESSAGES: Readonly<Record<string, string>> = {
  [CoreConstants.NOT_DOWNLOADED]: 'addon.mod_scorm.scormstatusnotdownloaded',
  [CoreConstants.OUTDATED]: 'addon.mod_scorm.scormstatusoutdated',
};

/** The screen of a package: what was done in it, and the ways in. */
@Component({
  selector: 'addon-mod-scorm-index',
  imports: [
    AddonModScormTocListComponent,
    CoreCourseModuleFrameComponent,
    CoreFormatTextDirective,
    CoreNoticeComponent,
    CoreOpenOutsideComponent,
    CoreProgressBarComponent,
    IonButton,
    IonCard,
    IonCardHeader,
    IonCardTitle,
    IonCheckbox,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonSelect,
    IonSelectOption,
    IonSpinner,
    TranslatePipe,
  ],
  templateUrl: './index.html',
  styles: `
    dd p {
      margin: 0;
      color: var(--core-muted-text);
      font-size: var(--core-text-note);
      font-weight: normal;
    }
  `,
})
export class AddonModScormIndexComponent extends CoreCourseActivityFrameComponent<ScormContent> {
  override readonly component = AddonModScormProvider.COMPONENT;
  protected override readonly viewed = ['mod_scorm_view_scorm', 'scormid'] as const;
  protected override readonly sync = AddonModScormSync.instance;

  /**
   * The signals below read the work through this one. Lists and numbers fall back to empty or 0
   * while it is missing, so the template needn't check for it.
   */
  private readonly work = computed(() => this.content()?.work);
  protected readonly syncTime = computed(() => this.work()?.syncTime);
  protected readonly errorMessage = computed(() => this.content()?.obstacle);
  protected readonly startNewAttempt = signal(false);
  /**
   * Set by the status event, not by the tap: the user may still be deciding about the size. While
   * it is set, open does nothing.
   */
  protected readonly downloading = signal(false);
  /** Above 100 while nobody knows. */
  protected readonly percentage = signal(101);

  protected readonly attempts = computed(() => this.work()?.attempts ?? { online: [], offline: [] });
  protected readonly numAttempts = computed(() => this.work()?.last ?? 0);
  protected readonly attemptsLeft = computed(() => this.work()?.attemptsLeft ?? 0);
  protected readonly canViewScores = computed(() => !!this.work()?.canViewScores);
  private readonly scoes = computed(() => this.work()?.scoes ?? []);

  protected readonly statusMessage = computed(() => STATUS_MESSAGES[this.work()?.status ?? '']);
  /** The attempt whose data the contents show. */
  protected readonly attemptToContinue = this.numAttempts;
  protected readonly gradeMethod = computed(() => AddonModScormHelper.instance.getGradeMethod(this.activity()!));
  protected readonly grade = computed(() => {
    const { online, offline } = this.attempts();
    // The spread makes a new array, so sorting leaves the lists in the signal as they are. Online
    // attempts 1 and 3 with offline 2 become 1, 2, 3.
    const all = [...online, ...offline].sort((a, b) => a.number - b.number);
    return AddonModScormHelper.instance.getGrade(this.activity()!, all);
  });
  /**
   * Running out of attempts blocks the package only when lastattemptlock is set. With 0 left and
   * no lock it can still be opened.
   */
  protected readonly canPlay = computed(
    () => !this.errorMessage() && (!this.activity()?.lastattemptlock || this.attemptsLeft() > 0),
  );
  /**
   * An unfinished attempt has to be finished first, and the very first one needs no choice. With
   * forcenewattempt set this is false as well. Two attempts, the last one finished, with one left
   * give true.
   */
  protected readonly canBeginAnew = computed(
    () =>
      !this.activity()?.forcenewattempt &&
      this.numAttempts() > 0 &&
      !this.work()?.isIncomplete &&
      this.attemptsLeft() > 0,
  );

  /** The learner has turned to something else while the package was on its way. */
  private hasLeft = false;

  protected readonly organizationId = signal<string | undefined>(undefined);
  protected readonly organizations = computed(() => this.scoes().filter(({ parent }) => parent === '/'));
  /**
   * The learner's choice wins, then the organization of the first SCO that can be launched. When
   * that identifier is not among the top-level ones, the first of them is taken; without any the
   * result is undefined.
   */
  protected readonly currentOrganization = computed(() => {
    const first = this.scoes().find(({ launch }) => launch)?.organization;
    const wanted = this.organizationId() ?? first;
    return this.organizations().find(({ identifier }) => identifier === wanted) ?? this.organizations()[0];
  });
  protected readonly toc = computed(() =>
    flattenToc(makeToc(this.scoes(), this.work()?.userData ?? {}, this.currentOrganization()?.identifier)),
  );

  override pageLeft(): void {
    this.hasLeft = true;
  }

  /**
   * A negative grade stands for one that can't be calculated. Others are rounded to two decimals
   * at most: 66.666 becomes 66.67 and 50 stays 50.
   */
  protected textOfGrade(grade: number): string {
    return grade < 0
      ? Translate.instance.instant('addon.mod_scorm.cannotcalculategrade')
      : String(Math.round(grade * 100) / 100);
  }

  /** Opens the player, for which the package must be on the device. */
  protected async open(browse: boolean, scoId?: number): Promise<void> {
    const scorm = this.activity();
    if (!scorm || this.downloading()) {
      return;
    }
    // Forgets an earlier departure; otherwise a learner who has once left could download the
    // package but not get to the player.
    this.hasLeft = false;
    try {
      await this.download(scorm);
    } catch (error) {
      const name = scorm.name;
      const message: string = Translate.instance.instant('addon.mod_scorm.errordownloadscorm', { name });
      void CoreDomUtils.instance.showErrorModalDefault(error, message);
      return;
    } finally {
      // Runs after the return above too, so a failed download doesn't leave open locked.
      this.downloading.set(false);
    }
    // The download may end long after the learner has moved on, and the player must not cover the
    // other page then.
    if (this.hasLeft) {
      return;
    }
    await CoreNavigator.instance.push('AddonModScormPlayerPage', {
      cmId: this.module().id,
      courseId: this.courseId(),
      mode: browse ? MODE_BROWSE : MODE_NORMAL,
      newAttempt: this.startNewAttempt(),
      organizationId: this.currentOrganization()?.identifier,
      scoId,
    });
    // The next tap goes on with the attempt instead of using up another.
    this.startNewAttempt.set(false);
  }

  protected override async read(options: CoreReadOptions): Promise<ScormContent> {
    const cmId = this.module().id;
    const activity = await AddonModScorm.instance.getScorm(this.courseId(), cmId, options);
    const obstacle = AddonModScorm.instance.whyUnplayable(activity);
    if (!obstacle) {
      // The player starts faster when it was opened before.
      void CoreContentHost.instance.install();
    }
    // Spreading false adds nothing, so with a warning message the work stays undefined and the
    // signals use their defaults.
    return {
      activity,
      obstacle,
      ...(!activity.warningMessage && (await this.readWork(activity, { ...options, cmId }))),
    };
  }

  /**
   * Reads in two rounds: the second needs the counts and the SCOs of the first. One failing
   * request rejects the whole, so there is no half-filled work.
   */
  private async readWork(
    scorm: AddonModScormRecord,
    options: CoreReadOptions & { cmId: number },
  ): Promise<Partial<ScormContent>> {
    await AddonModScormSync.instance.collectLeftBehind(scorm.id, CoreSites.instance.getCurrentSiteId());
    const [counts, scoes, access, status, syncTime, syncWarnings] = await Promise.all([
      AddonModScorm.instance.getAttemptCount(scorm.id, options),
      AddonModScorm.instance.getScoes(scorm.id, options),
      AddonModScorm.instance.getAccessInformation(scorm.id, options),
      AddonModScorm.instance.getDownloadStatus(scorm),
      AddonModScormSync.instance.getSyncTime(scorm.id),
      AddonModScormSync.instance.getSyncWarnings(scorm.id),
    ]);
    // Without an attempt the last number is 0, and the data are read as for attempt 1.
    const attempt = Math.max(1, counts.last);
    // A last attempt beyond those on the site exists on the device only: with 2 online and last 3,
    // attempt 3 is read offline. With 3 online and last 3 it isn't.
    const isUnknown = counts.last > counts.online;
    const [userData, attempts] = await Promise.all([
      AddonModScorm.instance.getScormUserData(scorm.id, attempt, { ...options, offline: isUnknown }),
      AddonModScormHelper.instance.getAttempts(scorm, counts, scoes, options),
    ]);
    const incomplete = counts.last > 0 && isIncomplete(scoes, userData);
    return {
      hasOffline: counts.offline.length > 0,
      warning: syncWarnings.join('<br>'),
      work: {
        attempts,
        last: counts.last,
        isIncomplete: incomplete,
        attemptsLeft: AddonModScormHelper.instance.getAttemptsLeft(scorm, counts, incomplete),
        canViewScores: access.canviewscores,
        status,
        scoes,
        userData,
        syncTime: syncTime ? CoreTimeUtils.instance.userDate(syncTime, 'core.strftimedatetimeshort') : '',
      },
    };
  }

  /** Fetches the package when it is missing. Without a network an old copy will do. */
  private async download(scorm: AddonModScormRecord): Promise<void> {
    const status = await AddonModScorm.instance.getDownloadStatus(scorm);
    if (status === CoreConstants.DOWNLOADED || (status === CoreConstants.OUTDATED && !CoreApp.instance.isOnline())) {
      return;
    }
    // It begins when the user has agreed to its size.
    const observer = CoreEvents.on<{ componentId: number; status: string }>(
      CoreEvents.PACKAGE_STATUS_CHANGED,
      ({ componentId, status: now }) => {
        if (componentId === scorm.coursemodule && now === CoreConstants.DOWNLOADING) {
          this.downloading.set(true);
          void this.followDownload(scorm);
        }
      },
      CoreSites.instance.getCurrentSiteId(),
    );
    // The observer is in place before the download begins, so its first status isn't missed.
    try {
      await CoreCourseHelper.instance.downloadModule(this.module(), this.courseId());
      this.change(({ work, ...content }) => ({
        ...content,
        work: work && { ...work, status: CoreConstants.DOWNLOADED },
      }));
    } finally {
      // Also after a failure: an observer left behind would follow the next download a second
      // time.
      observer.off();
    }
  }

  /**
   * Queues the package file with a progress callback and ignores the outcome, since open reports a
   * failure of downloadModule.
   */
  private async followDownload(scorm: AddonModScormRecord): Promise<void> {
    const { fileurl = '', filesize } = AddonModScorm.instance.getPackageFile(scorm);
    const siteId = CoreSites.instance.getCurrentSiteId();
    // Without a known size the percentage is 101. With a size of 2000 and 500 loaded it is 25.
    await ignoreErrors(
      CoreFilepool.instance.addToQueueByUrl(
        siteId,
        fileurl,
        this.component,
        scorm.coursemodule,
        0,
        undefined,
        ({ loaded = 0 }) => this.percentage.set(filesize ? (100 * loaded) / filesize : 101),
      ),
    );
  }
}
