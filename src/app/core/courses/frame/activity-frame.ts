import { Directive, OnInit, computed, effect, signal, untracked } from '@angular/core';
import { nounInSentence } from '@/services/lang/nouns';
import { onReturnToPage } from '@/services/page-returns';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import type { CoreSyncResult } from '@/services/sync/feature-sync';
import { refusals } from '@/services/sync/outbox';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreApp, CoreDomUtils } from '@/singletons/companions';
import { CoreEvents, listenToSite } from '@/singletons/events';
import { Network } from '@/singletons/platform';
import { nameOfType } from '../services/contents';
import { CoreActivityContent, CoreCourseResourceFrameComponent } from './resource-frame';

/** What a screen needs to synchronise its activity, by the activity's own number. */
export interface CoreActivitySync {
  /** The events after which the screen has to read again. */
  readonly autoSynced: string | string[];
  sync(activityId: number): Promise<CoreSyncResult>;
  syncNow(activityId: number): Promise<CoreSyncResult>;
  syncIfNeeded(activityId: number): Promise<CoreSyncResult | undefined>;
}

/** The base of the screen of every activity in which people write: what they wrote without a network is sent from it. */
@Directive()
export abstract class CoreCourseActivityFrameComponent<
  Content extends CoreActivityContent = CoreActivityContent,
  Choice extends object = object,
>
  extends CoreCourseResourceFrameComponent<Content, Choice>
  implements OnInit
{
  readonly isOnline = signal(CoreApp.instance.isOnline());
  /** Something waits on the device. */
  readonly hasOffline = computed(() => !!this.content()?.hasOffline);
  readonly syncIcon = signal('sync');
  /** The type, as in "This forum has changes ...". */
  readonly moduleName = computed(() => nounInSentence(nameOfType(this.module().modname)));

  readonly syncPriority: number = 600;
  override readonly prefetchPriority: number = 500;
  override readonly removePriority: number = 400;
  override readonly canRefresh = computed(() => this.loaded() && this.isOnline() && !this.hasOffline());
  readonly canSynchronize = computed(() => this.loaded() && this.isOnline() && this.hasOffline());

  /** Sends what waits on the device, by the activity's own number. */
  protected readonly sync?: CoreActivitySync;

  constructor() {
    super();
    // Back from where people write, perhaps.
    onReturnToPage(() => void this.sendWaiting());
    effect(() => {
      refusals();
      // What the site refused can be given up anywhere: then it doesn't wait any more.
      untracked(() => this.hasOffline() && void this.reload());
    });
  }

  override ngOnInit(): void {
    const changes = Network.instance.onChange().subscribe(() => this.isOnline.set(CoreApp.instance.isOnline()));
    this.destroyRef.onDestroy(() => changes.unsubscribe());
    if (this.sync) {
      listenToSite(this.sync.autoSynced, () => void this.reload(), this.destroyRef);
    }
    listenToSite<{ cmId: number }>(
      CoreEvents.MODULE_CHANGED,
      ({ cmId }) => cmId === this.module().id && void this.reload(),
      this.destroyRef,
    );
    super.ngOnInit();
  }

  override async load(): Promise<void> {
    await super.load();
    await this.sendWaiting();
  }

  /** What waits on the device is there at once, and nobody has to wait for a slow site. */
  override async reload(): Promise<void> {
    const known = await ignoreErrors(this.read({ readingStrategy: ReadingStrategy.OnlyCache }, this.wanted()));
    const isNew = super.reload();
    if (known?.hasOffline) {
      this.change(() => known);
    } else {
      await isNew;
    }
  }

  protected override async refreshContent(showErrors: boolean): Promise<void> {
    await this.synchronize(showErrors);
    await super.refreshContent(showErrors);
  }

  protected override setBusy(busy: boolean): void {
    super.setBusy(busy);
    this.syncIcon.set(busy ? 'spinner' : 'sync');
  }

  /** The user needn't wait for it: what isn't sent yet is there, marked. */
  private async sendWaiting(): Promise<void> {
    const item = this.module().instance;
    if (this.sync && item && this.isOnline()) {
      // What was sent, or refused, shows by the event that follows.
      await ignoreErrors(this.sync.syncIfNeeded(item));
    }
  }

  private async synchronize(showErrors: boolean): Promise<void> {
    const item = this.module().instance;
    if (!this.sync || !item || !this.isOnline()) {
      return;
    }
    try {
      const { warnings } = await (showErrors ? this.sync.syncNow(item) : this.sync.sync(item));
      if (showErrors && warnings.length) {
        void CoreDomUtils.instance.showErrorModal(warnings[0]);
      }
    } catch (error) {
      if (showErrors) {
        void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errorsync', true);
      }
    }
  }
}
