import { Component, OnInit, computed, input, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreGroupSelectorComponent } from '@/components/group-selector/group-selector';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreComments, CoreCommentsComponent } from '@/features/comments';
import { CoreRatingAggregateComponent, CoreRatingRateComponent } from '@/features/rating';
import { CoreActivityGroupsInfo, CoreGroups } from '@/services/groups';
import { nounInSentence } from '@/services/lang/nouns';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { ignoreErrors, promiseWorks } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { listenToSite } from '@/singletons/events';
import { idParam, numberParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { AddonModDataPagerComponent } from '../../components/pager/pager';
import { AddonModDataTemplateComponent } from '../../components/template/template';
import { AddonModData, AddonModDataProvider } from '../../services/data';
import { AddonModDataHelper } from '../../services/data-helper';
import { AddonModDataOffline } from '../../services/data-offline';
import type {
  AddonModDataAccess,
  AddonModDataEntryChangedData,
  AddonModDataField,
  AddonModDataRecord,
  AddonModDataSingleEntry,
} from '../../services/data-records';
import { AddonModDataSync, AddonModDataSyncProvider } from '../../services/data-sync';
import { openEditPage } from '../../services/open-pages';

interface Shown extends Partial<AddonModDataSingleEntry> {
  data: AddonModDataRecord;
  fieldsArray: AddonModDataField[];
  access?: AddonModDataAccess;
  groupInfo: CoreActivityGroupsInfo;
  selectedGroup: number;
  /** The places of the neighbours, where one can walk from entry to entry. */
  previousOffset?: number;
  nextOffset?: number;
}

/** One entry, as the teacher has laid it out, with what people think of it. The others are one step away. */
@Component({
  selector: 'page-addon-mod-data-entry',
  imports: [
    AddonModDataPagerComponent,
    AddonModDataTemplateComponent,
    CoreCommentsComponent,
    CoreEmptyBoxComponent,
    CoreGroupSelectorComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreNoticeComponent,
    CorePageHeaderComponent,
    CoreRatingAggregateComponent,
    CoreRatingRateComponent,
    IonButton,
    IonContent,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './entry.html',
  styleUrl: './entry.css',
})
export class AddonModDataEntryPage implements OnInit {
  readonly cmId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });
  /** The entry to open, or its place in the list. With both one can walk on from it. */
  readonly entryId = input(undefined, { transform: numberParam });
  readonly offset = input(undefined, { transform: numberParam });
  readonly group = input(undefined, { transform: numberParam });

  private readonly reading = new CoreScreenData<Shown>(
    (options) => this.fetchEntryData(options),
    'core.course.errorgetmodule',
  );
  protected readonly shown = this.reading.data;
  protected readonly failure = this.reading.failure;
  protected readonly isPullingToRefresh = signal(false);
  /** Of what is shown now; from then on it stays. */
  protected readonly renderingEntry = signal(true);

  protected readonly entry = computed(() => this.shown()?.entry);
  protected readonly showsComments = computed(
    () => !!this.shown()?.data.comments && (this.entry()?.id ?? 0) > 0 && this.commentsEnabled,
  );
  protected readonly canRate = computed(() => !this.shown()?.data.approval || !!this.entry()?.approved);
  protected readonly ready = computed(
    () =>
      this.reading.isLoaded() &&
      // Comments stand below: nobody waits for them.
      (this.isPullingToRefresh() || !this.entry() || !this.renderingEntry()),
  );
  protected readonly moduleName = nounInSentence(Translate.instance.instant('core.mod_data'));

  /** What the user looks for: first what the page was opened with. */
  private wanted: { entryId?: number; offset?: number; group?: number } = {};
  private readonly commentsEnabled = CoreComments.instance.areCommentsAvailable();
  private readonly content = viewChild(IonContent);

  constructor() {
    listenToSite<{ dataId: number }>(AddonModDataSyncProvider.AUTO_SYNCED, (data) => this.follow(data.dataId));
    listenToSite<AddonModDataEntryChangedData>(AddonModDataProvider.ENTRY_CHANGED, async (data) => {
      if (data.entryId !== this.entry()?.id) {
        return;
      }
      const isWaiting = await AddonModDataOffline.instance.getChange(data.dataId, data.entryId);
      if (data.isGone && !isWaiting) {
        await CoreNavigator.instance.back();
      } else {
        this.follow(data.dataId);
      }
    });
  }

  ngOnInit(): void {
    this.wanted = { entryId: this.entryId(), offset: this.offset(), group: this.group() };
    void this.load();
  }

  protected async load(): Promise<void> {
    await this.reading.tryAgain();
    this.logView();
  }

  protected async gotoEntry(offset: number): Promise<void> {
    await this.goOn({ offset, group: this.shown()?.selectedGroup });
  }

  protected async setGroup(group: number): Promise<void> {
    await this.goOn({ group });
  }

  protected async refreshDatabase(refresher: Event): Promise<void> {
    if (this.reading.isLoaded()) {
      this.isPullingToRefresh.set(true);
      await this.reading.refresh();
      this.isPullingToRefresh.set(false);
    }
    (refresher.target as HTMLIonRefresherElement).complete();
  }

  protected editOwn(): void {
    openEditPage(this.shown()!.data, { entryId: this.entry()!.id });
  }

  /** The user gives up changes that the site didn't take. */
  protected async discardOwn(): Promise<void> {
    if (await promiseWorks(CoreDomUtils.instance.showDeleteConfirm('addon.mod_data.confirmdiscard'))) {
      await AddonModDataOffline.instance.discard(this.shown()!.data.id, this.entry()!.id);
      await this.reading.reload();
    }
  }

  private async goOn(wanted: typeof this.wanted): Promise<void> {
    this.wanted = wanted;
    this.renderingEntry.set(true);
    this.reading.clear();
    await this.reading.open();
    this.logView();
    void this.content()?.scrollToTop();
  }

  private follow(dataId: number): void {
    if (dataId === this.shown()?.data.id) {
      void this.reading.reload();
    }
  }

  private logView(): void {
    const { id } = this.shown()?.data ?? {};
    if (id) {
      void ignoreErrors(AddonModData.instance.logView(id));
    }
  }

  private async fetchEntryData(options: CoreReadOptions): Promise<Shown> {
    const cmId = this.cmId();
    const siteId = options.siteId ?? CoreSites.instance.getCurrentSiteId();
    const [data, groupInfo] = await Promise.all([
      AddonModData.instance.getDatabase(this.courseId(), cmId, options),
      CoreGroups.instance.getActivityGroupInfo(cmId, true, undefined, siteId, false, options.readingStrategy),
    ]);
    const selectedGroup = Number(CoreGroups.instance.validateGroupId(this.wanted.group ?? 0, groupInfo));
    const where = { cmId, groupId: selectedGroup, ...options };
    const [fieldsArray, access] = await Promise.all([
      AddonModData.instance.getFields(data.id, where),
      ignoreErrors(AddonModData.instance.getAccessInformation(data.id, where)),
    ]);
    const found = await this.setEntryFromOffset(data, selectedGroup, options);
    return { data, fieldsArray, access, groupInfo, selectedGroup, ...found };
  }

  private async setEntryFromOffset(
    data: AddonModDataRecord,
    groupId: number,
    options: CoreReadOptions,
    { entryId, offset } = this.wanted,
  ): Promise<Partial<Shown>> {
    const helper = AddonModDataHelper.instance;
    if (offset === undefined && entryId) {
      return helper.fetchEntry(data, entryId, options);
    }
    const perPage = AddonModDataProvider.PER_PAGE;
    const page = Math.floor(Math.max(offset ?? 0, 0) / perPage);
    const order = { sort: 0, order: 'DESC', page, perPage } as const;
    const { entries, offlineEntries, totalcount } = await helper.fetchEntries(data, { ...options, ...order, groupId });
    const list = [...offlineEntries, ...entries];
    // It may have been sent since it was opened.
    const currentId = entryId && AddonModDataSync.instance.getCurrentId(entryId, options.siteId);
    const found = list.find((one) => (currentId ? one.id === currentId : one.offset === offset));
    if (entryId && !found) {
      // Others have come or gone since the list was read.
      return helper.fetchEntry(data, entryId, options);
    }
    const entry = found ?? list.at(0);
    if (!entry) {
      return page ? this.setEntryFromOffset(data, groupId, options, {}) : {};
    }
    const isFirst = entry === list[0] && !page;
    const isLast = entry === list.at(-1) && (page + 1) * perPage >= totalcount;
    return {
      // The list doesn't tell how an entry is rated.
      ...(await helper.fetchEntry(data, entry.id, options)),
      previousOffset: isFirst ? undefined : entry.offset! - 1,
      nextOffset: isLast ? undefined : entry.offset! + 1,
    };
  }
}
