import { Component, DestroyRef, OnInit, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { translatedError } from '@/classes/translated-error';
import { CoreIframeComponent } from '@/components/iframe/iframe';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreNavigationBarComponent } from '@/components/navigation-bar/navigation-bar';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreCourse } from '@/core/courses/services/course';
import { askBeforeLeaving } from '@/services/leave-checks';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreSyncPageBlock } from '@/services/sync/page-block';
import { ignoreErrors, timeoutPromise } from '@/services/utils/utils/promises';
import { CoreApp, CoreDomUtils, CoreNavigator, CoreSites, CoreTimeUtils } from '@/singletons/companions';
import { CoreEvents, listenToSite } from '@/singletons/events';
import { openLateralModal } from '@/singletons/lateral-modal';
import { idParam, numberParam, switchParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import {
  AddonModScormMode,
  AddonModScormTrack,
  AddonModScormUserData,
  MODE_BROWSE,
  MODE_NORMAL,
  MODE_REVIEW,
} from '../../run-time/contract';
import { AddonModScormPackagePlayer } from '../../services/package-player';
import type { AddonModScormAccess, AddonModScormRecord, AddonModScormSco } from '../../services/records';
import { AddonModScorm, AddonModScormProvider } from '../../services/scorm';
import { AddonModScormHelper } from '../../services/scorm-helper';
import { AddonModScormOffline, AddonModScormPlace } from '../../services/scorm-offline';
import { AddonModScormSync } from '../../services/scorm-sync';
import { startFromSite } from '../../services/site-states';
import { AddonModScormTocEntry, applyTracks, flattenToc, makeFreshData, makeToc } from '../../services/toc';
import { AddonModScormTocPage } from '../toc/toc';

interface ScormEvent {
  scormId: number;
}

interface Records {
  /** The SCO that was shown before the page was loaded again. */
  playing: number;
}

function readMode(value: unknown): AddonModScormMode {
  return value === MODE_BROWSE || value === MODE_REVIEW ? value : MODE_NORMAL;
}

/** Whoever leaves doesn't wait longer for a slow network: the device has it all. */
const SEND_TIME_LIMIT = 1500;

/** Plays one attempt of a package, one SCO at a time. */
@Component({
  selector: 'page-addon-mod-scorm-player',
  imports: [
    CoreIframeComponent,
    CoreLoadFailureComponent,
    CoreNavigationBarComponent,
    CorePageHeaderComponent,
    IonButton,
    IonContent,
    IonIcon,
    IonItem,
    IonLabel,
    IonSpinner,
    TranslatePipe,
  ],
  templateUrl: './player.html',
  styles: `
    .player {
      display: flex;
      flex-direction: column;
      height: 100%;
    }
    core-navigation-bar:not(:empty) {
      margin: 8px;
    }
    core-iframe {
      flex: 1;
      min-height: 0;
    }
  `,
})
export class AddonModScormPlayerPage implements OnInit {
  readonly cmId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });
  readonly mode = input(MODE_NORMAL, { transform: readMode });
  readonly newAttempt = input(false, { transform: (value: unknown) => !!switchParam(value) });
  readonly organizationId = input<string>();
  readonly scoId = input(undefined, { transform: numberParam });

  private readonly records = CoreNavigator.instance.getRecords<Records>();
  protected readonly scorm = signal<AddonModScormRecord | undefined>(undefined);
  protected readonly loaded = signal(false);
  protected readonly loadingToc = computed(() => !this.loaded());
  protected readonly failure = signal<unknown>(undefined);
  protected readonly errorMessage = signal('');
  protected readonly src = signal('');

  private readonly scoes = signal<readonly AddonModScormSco[]>([]);
  private readonly userData = signal<AddonModScormUserData>({});
  private readonly currentId = signal(this.records.playing ?? 0);
  private accessInfo?: AddonModScormAccess;
  /** Its attempt can get another number while it is played. */
  private place?: AddonModScormPlace;
  private leavePlace?: () => void;
  private readonly playedMode = signal<AddonModScormMode>(MODE_NORMAL);
  private offline = false;

  protected readonly toc = computed(() =>
    flattenToc(makeToc(this.scoes(), this.userData(), this.organizationId() || undefined)),
  );
  protected readonly currentSco = computed(() => this.helper.getScoFromToc(this.toc(), this.currentId()));
  protected readonly previousSco = computed(() => this.helper.getPreviousScoFromToc(this.toc(), this.currentId()));
  protected readonly nextSco = computed(() => this.helper.getNextScoFromToc(this.toc(), this.currentId()));
  protected readonly title = computed(() => this.currentSco()?.title || this.scorm()?.name || '');
  protected readonly note = computed(() => this.helper.getModeNote(this.playedMode()));
  protected readonly showToc = computed(() => {
    const scorm = this.scorm();
    return !!scorm && AddonModScorm.instance.displayTocInPlayer(scorm);
  });
  // The sizes of a window of its own; small ones are percentages.
  protected readonly scormWidth = computed(() => {
    const { popup, width = 0 } = this.scorm() ?? {};
    return popup && width > 100 ? width : undefined;
  });
  protected readonly scormHeight = computed(() => {
    const { height = 0 } = this.scorm() ?? {};
    return this.scormWidth() && height > 100 ? height : undefined;
  });

  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  private readonly destroyRef = inject(DestroyRef);
  private readonly syncBlock = new CoreSyncPageBlock();
  private readonly helper = AddonModScormHelper.instance;
  private player?: AddonModScormPackagePlayer;
  /** One SCO ends before the next begins. */
  private changing: Promise<unknown> = Promise.resolve();
  private isTurning = false;
  private sending: Promise<unknown> = Promise.resolve();
  private hasSent = false;
  private isBeginningAgain = false;

  constructor() {
    // The SCO saves while it ends, so the page waits for it.
    askBeforeLeaving({ hasChanges: () => !!this.player, canLeave: () => this.close() });
    this.destroyRef.onDestroy(() => {
      void this.close();
      CoreEvents.trigger(CoreEvents.ACTIVITY_DATA_SENT, { module: 'scorm' });
    });
  }

  ngOnInit(): void {
    this.on(AddonModScormProvider.LAUNCH_NEXT_SCO_EVENT, () => this.choose(this.nextSco()));
    this.on(AddonModScormProvider.LAUNCH_PREV_SCO_EVENT, () => this.choose(this.previousSco()));
    this.on(AddonModScormProvider.GO_OFFLINE_EVENT, () => this.goOffline());
    void this.load();
  }

  protected async load(): Promise<void> {
    this.loaded.set(false);
    this.failure.set(undefined);
    this.errorMessage.set('');
    try {
      await this.close();
      this.player = new AddonModScormPackagePlayer((scoId, tracks) => this.tracksSaved(scoId, tracks));
      this.src.set(this.player.startAddress);
      const sco = await this.fetchData(this.player);
      await (sco ? this.loadSco(sco) : this.close());
    } catch (error) {
      // Without its data a SCO would begin anew, and write over what was there.
      this.failure.set(error);
      await this.close();
    }
    this.loaded.set(true);
  }

  /** For the buttons. A second tap while the page turns would end the SCO that comes before it was seen. */
  protected async turnTo(sco: unknown): Promise<void> {
    if (this.isTurning) {
      return;
    }
    this.isTurning = true;
    const isNext = sco === this.nextSco();
    await this.changing;
    await this.player?.endSco();
    // What the SCO has saved at its end may have opened the one behind it.
    this.choose(isNext ? (this.nextSco() ?? sco) : sco);
    await this.changing;
    this.isTurning = false;
  }

  protected choose(sco: unknown): void {
    if (sco) {
      void this.loadSco(sco as AddonModScormTocEntry).catch((error: unknown) => this.failure.set(error));
    }
  }

  protected async openToc(): Promise<void> {
    const sco = await openLateralModal<AddonModScormTocEntry>(
      AddonModScormTocPage,
      {
        toc: this.toc(),
        mode: this.playedMode(),
        selected: this.currentSco()?.id,
        moduleId: this.cmId(),
        courseId: this.courseId(),
        accessInfo: this.accessInfo,
      },
      Translate.instance.instant('addon.mod_scorm.toc'),
    );
    this.choose(sco);
  }

  /** Reads all that is needed to play. Gives the SCO to begin with. */
  private async fetchData(player: AddonModScormPackagePlayer): Promise<AddonModScormTocEntry | undefined> {
    const cmId = this.cmId();
    // The learner may have gone on elsewhere: an old answer would be written over what was done there. The teacher may
    // have replaced the package too.
    const current = { cmId, readingStrategy: ReadingStrategy.PreferNetwork };
    const newest = AddonModScorm.instance.getScorm(this.courseId(), cmId, current);
    newest.catch(() => undefined);
    const known = await AddonModScorm.instance.getScorm(this.courseId(), cmId, {
      readingStrategy: ReadingStrategy.PreferCache,
    });
    const { id } = known;
    this.scorm.update((shown) => shown ?? known);
    await this.syncBlock.take(AddonModScormProvider.COMPONENT, id);
    await AddonModScormSync.instance.collectLeftBehind(id, this.siteId);
    const counting = AddonModScorm.instance.getAttemptCount(id, current);
    counting.catch(() => undefined);
    const scorm = await newest;
    this.scorm.set(scorm);

    const stored = AddonModScorm.instance.getStoredPackage(scorm, this.siteId);
    stored.catch(() => undefined);
    const contents = Promise.all([
      AddonModScorm.instance.getScoes(scorm.id, current),
      AddonModScorm.instance.getAccessInformation(scorm.id, { cmId }),
    ]);
    contents.catch(() => undefined);
    const counts = await counting;
    const incomplete =
      counts.last > 0 && (await AddonModScorm.instance.isAttemptIncomplete(scorm.id, counts.last, current));
    // Loaded again, the page goes on with what it has begun. It must not use up another attempt.
    const playing = this.currentId();
    const plan = this.helper.determineAttemptAndMode(
      playing ? { ...scorm, forcenewattempt: 0 } : scorm,
      counts,
      incomplete,
      this.mode(),
      this.newAttempt() && !playing,
    );
    const place = { scorm, attempt: plan.attempt, siteId: this.siteId };
    this.playedMode.set(plan.mode);
    // What waits must be sent in its order.
    this.offline = !CoreApp.instance.isOnline() || counts.offline.length > 0;

    const userData = await AddonModScorm.instance.getScormUserData(scorm.id, plan.attempt, {
      ...current,
      offline: this.offline,
    });
    const isOnSite = !plan.isNew && plan.attempt <= counts.online;
    const asRead = { cmId, readingStrategy: ReadingStrategy.PreferCache };
    const onSite =
      isOnSite && (await ignoreErrors(AddonModScorm.instance.readUserData(scorm.id, plan.attempt, asRead)));
    await startFromSite(place, onSite || {});
    const [scoes, accessInfo] = await contents;
    this.accessInfo = accessInfo;
    const isTaken = plan.isNew && Object.values(userData).some(({ userdata }) => Object.keys(userdata).length > 0);
    // The site has just got an attempt of that number from elsewhere. This one will get another number.
    this.userData.set(isTaken ? makeFreshData(userData) : userData);
    this.scoes.set(scoes);

    const wanted = playing || (plan.isNew && this.newAttempt() ? scorm.launch : this.scoId());
    const sco =
      this.helper.getScoFromToc(this.toc(), wanted ?? 0) ?? this.helper.getFirstSco(this.toc(), this.playedMode());
    if (!sco) {
      this.errorMessage.set('addon.mod_scorm.errornovalidsco');
      return undefined;
    }
    await player.open(await stored, place);
    if (this.player !== player || this.destroyRef.destroyed) {
      // Who has left before anything was shown hasn't begun an attempt.
      return undefined;
    }
    this.place = place;
    this.leavePlace = AddonModScormOffline.instance.enter(place);
    if (plan.isNew) {
      // What is stored keeps its order, so the SCO needn't wait.
      this.beginAttempt(place, sco.id).catch(() =>
        this.failure.set(translatedError('addon.mod_scorm.errorcreateofflineattempt')),
      );
    }
    return sco;
  }

  private async beginAttempt(place: AddonModScormPlace, scoId: number): Promise<void> {
    const started = AddonModScormOffline.instance.startAttempt(place);
    const tracks = [{ element: 'x.start.time', value: CoreTimeUtils.instance.timestamp() }];
    await Promise.all([started, this.saveTracks(scoId, tracks)]);
  }

  /** The SCO that is shown ends first: what it saves while it goes is its own. */
  private loadSco(sco: AddonModScormTocEntry): Promise<void> {
    const change = this.changing.then(async () => {
      const [scorm, player, place] = [this.scorm(), this.player, this.place];
      await player?.endSco();
      if (!scorm || !player || !place || this.destroyRef.destroyed) {
        return;
      }
      this.currentId.set(sco.id);
      CoreNavigator.instance.addRecords({ playing: sco.id });
      const data = this.userData()[sco.id] ?? { userdata: {}, defaultdata: {} };
      const { id, auto, autocommit } = scorm;
      this.src.set(
        await player.play({
          scorm: { id, auto, autocommit },
          scoId: sco.id,
          attempt: place.attempt,
          userData: { [sco.id]: data },
          mode: this.playedMode(),
          offline: this.offline,
          src: AddonModScorm.instance.getScoSrc(sco),
        }),
      );
      if (sco.scormtype === 'asset' && sco.status !== 'completed' && this.playedMode() !== MODE_REVIEW) {
        // It can't tell so itself.
        await this.saveTracks(sco.id, [{ element: 'cmi.core.lesson_status', value: 'completed' }]);
      }
      if (!this.offline) {
        void ignoreErrors(AddonModScorm.instance.logLaunchSco(id, sco.id, this.siteId));
      }
    });
    this.changing = ignoreErrors(change);
    return change;
  }

  private async saveTracks(scoId: number, tracks: AddonModScormTrack[]): Promise<void> {
    if (this.place && this.playedMode() === MODE_NORMAL) {
      await AddonModScormOffline.instance.saveTracks(this.place, scoId, tracks);
    }
    this.tracksSaved(scoId, tracks);
  }

  /** The device has them, unless it is a preview. The contents show them at once, and the site gets them if it can. */
  private tracksSaved(scoId: number, tracks: AddonModScormTrack[]): void {
    this.userData.update((data) => ({ ...data, [scoId]: applyTracks(data[scoId], tracks) }));
    this.sending = this.sending.then(() => this.send());
  }

  private async send(): Promise<void> {
    const scorm = this.scorm();
    if (!scorm || this.offline) {
      return;
    }
    try {
      const { conflicts, isOutdated } = await AddonModScormSync.instance.sendSaves(scorm.id, this.siteId);
      this.hasSent = true;
      if (conflicts.length && !this.isBeginningAgain) {
        void CoreDomUtils.instance.showAlert(undefined, conflicts[0]);
      }
      if (isOutdated && this.player && !this.isBeginningAgain) {
        void this.beginAgain();
      }
    } catch {
      this.goOffline();
    }
  }

  /** The learner has got further elsewhere, or the package is another one: it goes on from there. */
  private async beginAgain(): Promise<void> {
    this.isBeginningAgain = true;
    this.loaded.set(false);
    await this.close();
    // What the SCO saved at its end is as outdated, and must not be taken for something new.
    await this.sending;
    this.isBeginningAgain = false;
    if (!this.destroyRef.destroyed) {
      await this.load();
    }
  }

  /** From now on until it is closed: what was done is sent then. */
  private goOffline(): void {
    this.offline = true;
    this.player?.setOffline(true);
  }

  private async close(): Promise<void> {
    const { player } = this;
    this.player = undefined;
    if (!player) {
      return;
    }
    await this.changing;
    await player.close();
    this.leavePlace?.();
    const sent = this.sending.then(async () => {
      if (this.hasSent) {
        await CoreCourse.instance.moduleMayBeDone(this.courseId(), this.cmId(), this.siteId);
      }
    });
    await ignoreErrors(timeoutPromise(sent, SEND_TIME_LIMIT));
  }

  private on(name: string, react: () => void): void {
    listenToSite<ScormEvent>(
      name,
      ({ scormId }) => {
        if (scormId === this.scorm()?.id) {
          react();
        }
      },
      this.destroyRef,
    );
  }
}
