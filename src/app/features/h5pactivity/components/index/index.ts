/*
 * Decides when the package of an activity may play and which address, options and tracking the
 * frame gets. `read` gathers the activity, the access rights, the file and the unsent attempts
 * into one content object, and the computed signals derive from it. Once content is there,
 * `playWhenReady` either starts the package or says why it needs a download; downloading,
 * prefetching and removing files come back to the same signals. Attempts made in the site's own
 * player are unknown to the app, so they are assumed when the user leaves or opens the list of
 * attempts.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, effect, signal, untracked } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CoreProgressBarComponent } from '@/components/progress-bar/progress-bar';
import { CoreActivitySync, CoreCourseActivityFrameComponent } from '@/core/courses/frame/activity-frame';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import type { CoreActivityContent } from '@/core/courses/frame/resource-frame';
import { nameOfType } from '@/core/courses/services/contents';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreContentHost } from '@/services/content-host';
import { CoreFilepool } from '@/services/filepool';
import { askBeforeLeaving } from '@/services/leave-checks';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { Translate } from '@/singletons/platform';
import { getActivityPackage } from '../../services/activity-package';
import {
  ATTEMPTS_OUTBOX,
  AddonModH5PActivityReports,
  AddonModH5PActivityReportsProvider,
} from '../../services/attempt-reports';
import { CoreH5P } from '../../services/h5p';
import { AddonModH5PActivity } from '../../services/h5pactivity';
import type { AddonModH5PActivityAccess, AddonModH5PActivityRecord } from '../../services/records';
import { CoreH5PIframeComponent } from '../h5p-iframe/h5p-iframe';

/** Why a package can't play yet, by the state of its file. */
const STATE_MESSAGES: Readonly<Record<string, string | undefined>> = {
  [CoreConstants.NOT_DOWNLOADED]: 'addon.mod_h5pactivity.filestatenotdownloaded',
  [CoreConstants.OUTDATED]: 'addon.mod_h5pactivity.filestateoutdated',
  [CoreConstants.DOWNLOADING]: 'core.downloading',
};

interface H5PActivityContent extends CoreActivityContent<AddonModH5PActivityRecord> {
  access: AddonModH5PActivityAccess;
  /** The package that plays. */
  file?: CoreWSFileRecord;
  /**
   * True when the package may be kept and the device can also play a copy; see `read`.
   */
  canDownload: boolean;
}

/** The screen of an H5P activity: its package plays in it. */
@Component({
  selector: 'addon-mod-h5pactivity-index',
  imports: [
    CoreContextMenuItemComponent,
    CoreCourseModuleFrameComponent,
    CoreH5PIframeComponent,
    CoreNoticeComponent,
    CoreProgressBarComponent,
    IonButton,
    IonCard,
    IonIcon,
    IonItem,
    IonLabel,
    IonSpinner,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  templateUrl: './index.html',
})
export class AddonModH5PActivityIndexComponent extends CoreCourseActivityFrameComponent<H5PActivityContent> {
  override readonly component = AddonModH5PActivity.instance.COMPONENT;
  protected override readonly viewed = ['mod_h5pactivity_view_h5pactivity', 'h5pactivityid'] as const;
  /**
   * Made while the fields are set up, before an activity is loaded. That works because its
   * functions look up the activity when they are called.
   */
  protected override readonly sync = this.makeSync();

  // Its name begins with an abbreviation.
  override readonly moduleName = computed(() => nameOfType(this.module().modname));

  protected readonly accessInfo = computed(() => this.content()?.access);
  protected readonly deployedFile = computed(() => this.content()?.file);
  protected readonly siteCanDownload = signal(CoreH5P.instance.canDownload());

  protected readonly fileUrl = computed(() => this.deployedFile()?.fileurl ?? '');
  protected readonly displayOptions = computed(() =>
    CoreH5P.instance.readDisplayOptions(this.activity()?.displayoptions),
  );
  /**
   * Undefined unless the activity tracks and the user may submit. The frame then reports nothing,
   * and the address of the online player carries no component.
   */
  protected readonly trackComponent = computed(() =>
    this.activity()?.enabletracking && this.accessInfo()?.cansubmit ? this.component : undefined,
  );
  protected readonly onlinePlayerUrl = computed(() => {
    const siteUrl = CoreSites.instance.getCurrentSite()?.getURL() ?? '';
    // The package of the activity comes first; the deployed file's address is the substitute.
    const url = this.activity()?.package?.[0]?.fileurl ?? this.fileUrl();
    return CoreH5P.instance.getOnlinePlayerUrl(siteUrl, url, this.displayOptions(), this.trackComponent());
  });
  /**
   * For those who can't review the attempts of others. While the access rights are unknown, `??
   * true` keeps this false, so the entry doesn't flash up for a reviewer.
   */
  protected readonly canViewOwnAttempts = computed(
    () => !!this.activity()?.enabletracking && !(this.accessInfo()?.canreviewattempts ?? true),
  );

  /**
   * Once true, `playWhenReady` leaves everything as it is until `removeFiles` resets it.
   */
  protected readonly playing = signal(false);
  protected readonly stateMessage = signal<string | undefined>(undefined);
  protected readonly needsDownload = signal(false);
  protected readonly downloading = signal(false);
  protected readonly progressMessage = signal<string | undefined>(undefined);
  /**
   * Undefined when the total size isn't known.
   */
  protected readonly percentage = signal<number | undefined>(undefined);

  private readonly canDownload = computed(() => !!this.content()?.canDownload);
  private readonly siteId = CoreSites.instance.getCurrentSiteId();

  constructor() {
    super();
    // Nobody but the package knows what the user has done in it.
    askBeforeLeaving({
      // Playing alone counts as a change, so leaving asks even if nothing was done.
      hasChanges: () => this.playing(),
      canLeave: () => {
        const question: string = Translate.instance.instant('core.confirmleaveunknownchanges');
        return CoreDomUtils.instance.showConfirm(question);
      },
    });
    // Leaving the screen is the last chance to note that attempts may exist on the site.
    this.destroyRef.onDestroy(() => void this.expectOnlineAttempts());
    // Runs again when the content or the asking state changes. `untracked` keeps out the signals
    // that `playWhenReady` reads: otherwise each change of `playing` or `downloading` would start
    // it once more.
    effect(() => {
      // An old package would begin to play, and go on.
      if (this.content() && !this.isAsking()) {
        untracked(() => void this.playWhenReady());
      }
    });
  }

  protected async viewMyAttempts(): Promise<void> {
    // Awaited before the list opens, so that the list isn't read before the possible change is
    // noted.
    await this.expectOnlineAttempts();
    const h5pActivityId = this.activity()!.id;
    void CoreNavigator.instance.push('AddonModH5PActivityUserAttemptsPage', {
      courseId: this.courseId(),
      h5pActivityId,
    });
  }

  /**
   * Plays once both the package and the content host are there. An error in between is shown and
   * `playing` stays as it was; the progress is cleared either way.
   */
  protected async downloadAndPlay(event?: Event): Promise<void> {
    event?.preventDefault();
    const { fileurl = '', filesize = 0, timemodified } = this.deployedFile()!;
    try {
      await CoreDomUtils.instance.confirmDownloadSize({ size: filesize, total: filesize > 0 });
      this.downloading.set(true);
      this.progressMessage.set('core.downloading');
      await CoreFilepool.instance.downloadUrl(
        this.siteId,
        fileurl,
        false,
        this.component,
        this.module().id,
        timemodified,
        ({ loaded, total }) => this.percentage.set(total ? (100 * loaded) / total : undefined),
      );
      await CoreContentHost.instance.install();
      this.playing.set(true);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errordownloading', true);
    } finally {
      this.downloading.set(false);
      this.progressMessage.set(undefined);
      this.percentage.set(undefined);
    }
  }

  override async prefetch(done?: () => void): Promise<void> {
    await super.prefetch(done);
    // The package may have just arrived, which can remove the reason for waiting.
    await this.playWhenReady();
  }

  override async removeFiles(done?: () => void): Promise<void> {
    await super.removeFiles(done);
    // Some size left means that files remain, and then playing goes on.
    if (!this.size()) {
      // Has to come before the next call, which returns at once while `playing` is true.
      this.playing.set(false);
      await this.playWhenReady();
    }
  }

  /**
   * Refreshes the notes on unsent attempts without reading the activity again. Without an activity
   * there is nothing to spread, and the content keeps its values.
   */
  protected async showUnsent(): Promise<void> {
    const activity = this.activity();
    const unsent = activity && (await this.readUnsent(activity));
    this.change((content) => ({ ...content, ...unsent }));
  }

  protected override async read(options: CoreReadOptions): Promise<H5PActivityContent> {
    const cmId = this.module().id;
    // Goes first because the other three reads need its id, its package or its context. They don't
    // depend on each other and run together.
    const activity = await AddonModH5PActivity.instance.getH5PActivity(this.courseId(), cmId, options);
    const [access, { file, canDownload }, unsent] = await Promise.all([
      AddonModH5PActivity.instance.getAccessInformation(activity.id, { ...options, cmId }),
      getActivityPackage(activity, options),
      this.readUnsent(activity),
    ]);
    return { activity, access, file, canDownload: canDownload && CoreContentHost.instance.isAvailable(), ...unsent };
  }

  /** What the site doesn't have, and why. */
  private async readUnsent({
    context,
  }: AddonModH5PActivityRecord): Promise<Pick<H5PActivityContent, 'hasOffline' | 'warning'>> {
    const [hasOffline, warnings] = await Promise.all([
      ATTEMPTS_OUTBOX.has(context, this.siteId),
      AddonModH5PActivityReports.instance.getSyncWarnings(context, this.siteId),
    ]);
    // No warnings give an empty string; several are joined as HTML lines.
    return { hasOffline, warning: warnings.join('<br>') };
  }

  /** What plays already isn't disturbed, not even by a newer package. */
  private async playWhenReady(): Promise<void> {
    const file = this.deployedFile();
    if (!file || this.playing() || this.downloading()) {
      return;
    }
    // Where no copy can be kept there is nothing to wait for, so the state is taken as downloaded
    // and the frame turns to the site's player.
    const state = this.canDownload()
      ? await CoreFilepool.instance.getFileStateByUrl(this.siteId, file.fileurl ?? '', file.timemodified ?? undefined)
      : CoreConstants.DOWNLOADED;
    // An outdated copy waits for a download while online: the message is set, `needsDownload` is
    // true and `playing` false. Offline the same copy plays, as no newer one can be had. States
    // without an entry in `STATE_MESSAGES` play too.
    const message = this.isOnline() || state !== CoreConstants.OUTDATED ? STATE_MESSAGES[state] : undefined;
    this.stateMessage.set(message);
    this.needsDownload.set(!!message);
    this.playing.set(!message);
  }

  /** The site's own player reports by itself, and the app doesn't hear of it. */
  private async expectOnlineAttempts(): Promise<void> {
    // All three must hold: something plays, attempts count, and it isn't a copy on the device,
    // whose attempts the frame reports itself.
    if (this.playing() && this.trackComponent() && !this.canDownload()) {
      const cmId = this.module().id;
      // Uses the site id kept from the start, because this also runs while the screen is being
      // destroyed.
      (await CoreSites.instance.getSite(this.siteId)).noteChange();
      // Nobody waits for the outcome there, so an error is dropped and doesn't stop the way to the
      // attempts.
      await ignoreErrors(CoreCourse.instance.moduleMayBeDone(this.courseId(), cmId, this.siteId));
    }
  }

  /** Attempts wait under the context of the activity. */
  private makeSync(): CoreActivitySync {
    const reports = AddonModH5PActivityReports.instance;
    // Read at each call, since the activity arrives later; 0 stands for none yet.
    const context = (): number => this.activity()?.context ?? 0;
    return {
      autoSynced: AddonModH5PActivityReportsProvider.AUTO_SYNCED,
      sync: () => reports.sync(context()),
      syncNow: () => reports.syncNow(context()),
      syncIfNeeded: () => reports.syncIfNeeded(context()),
    };
  }
}
