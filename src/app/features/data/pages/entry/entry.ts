/*
 * Shows one entry of a database and lets the user step to its neighbours, switch group, refresh,
 * or edit and discard their own version. The screen data holder runs the loader with the current
 * choice, and the signals for the template are derived from what it returns. The loader reads the
 * database and its groups first, then fields and access, and then looks the entry up by id, by
 * place in the list, or by both. A new choice goes through the holder and then scrolls up, while
 * events from syncing or changed entries only reload what is on screen.
 */
import { Component, OnInit, computed, input, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonList } from '@ionic/angular/ion-list';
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
import { isGone } from '@/services/utils/utils/ws-errors';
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
  AddonModDataEntry,
  AddonModDataEntryChangedData,
  AddonModDataField,
  AddonModDataRecord,
  AddonModDataSingleEntry,
} from '../../services/data-records';
import { AddonModDataSync, AddonModDataSyncProvider } from '../../services/data-sync';
import { openEditPage } from '../../services/open-pages';

/** An entry, its place in the list, or both: then one can walk on from it. */
interface Place {
  entryId?: number;
  /**
   * Counts through the whole list, not within a page. Values below 0 are accepted and looked up on
   * the first page.
   */
  offset?: number;
}

/** What the user looks for. */
interface Choice extends Place {
  group?: number;
}

/**
 * Everything is optional because an empty list gives an empty object: the page then has a database
 * but no entry.
 */
interface Found extends Partial<AddonModDataSingleEntry> {
  /** Its place, and its neighbours, where one can walk from entry to entry. */
  offset?: number;
  previous?: Place;
  next?: Place;
}

interface Shown extends Found {
  data: AddonModDataRecord;
  fieldsArray: AddonModDataField[];
  /**
   * Optional because its request goes through ignoreErrors: without it the entry is still shown.
   */
  access?: AddonModDataAccess;
  groupInfo: CoreActivityGroupsInfo;
  /**
   * The group after validation, which can differ from the one that was asked for.
   */
  selectedGroup: number;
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
    IonList,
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

  /**
   * The starting choice is a function because the inputs have no values yet while the fields of
   * the class are initialised.
   */
  private readonly reading = new CoreScreenData<Shown, Choice>(
    (options, wanted) => this.fetchEntryData(options, wanted),
    'core.course.errorgetmodule',
    () => ({ entryId: this.entryId(), offset: this.offset(), group: this.group() }),
  );
  protected readonly wanted = this.reading.wanted;
  protected readonly shown = this.reading.data;
  protected readonly failure = this.reading.failure;
  protected readonly isPullingToRefresh = signal(false);
  /** The number of the entry that stands there; from then on it stays. */
  protected readonly rendered = signal<number | undefined>(undefined);

  protected readonly entry = computed(() => this.shown()?.entry);
  /**
   * An id below 0 belongs to an entry that the site doesn't have, so there is nothing there to
   * comment on.
   */
  protected readonly showsComments = computed(
    () => !!this.shown()?.data.comments && (this.entry()?.id ?? 0) > 0 && this.commentsEnabled,
  );
  /**
   * Where the database asks for approval, an entry can be rated only once it is approved.
   */
  protected readonly canRate = computed(() => !this.shown()?.data.approval || !!this.entry()?.approved);
  /**
   * After a step from entry 12 to 13, the data already holds 13 while rendered may still be 12, so
   * the page counts as loading until both agree. Without an entry there is nothing to wait for,
   * and during a pull the old content stays visible.
   */
  protected readonly ready = computed(
    () =>
      this.reading.isLoaded() &&
      !this.reading.isPending() &&
      // Comments stand below: nobody waits for them.
      (this.isPullingToRefresh() || !this.entry() || this.rendered() === this.entry()!.id),
  );
  protected readonly moduleName = nounInSentence(Translate.instance.instant('core.mod_data'));

  /**
   * Declared after the computed that uses it, which works because a computed runs only when it is
   * first read. It is a plain value: a later change isn't noticed.
   */
  private readonly commentsEnabled = CoreComments.instance.areCommentsAvailable();
  private readonly content = viewChild(IonContent);

  constructor() {
    listenToSite<{ dataId: number }>(AddonModDataSyncProvider.AUTO_SYNCED, (data) => this.follow(data.dataId));
    listenToSite<AddonModDataEntryChangedData>(AddonModDataProvider.ENTRY_CHANGED, async (data) => {
      if (data.entryId !== this.entry()?.id) {
        return;
      }
      const isWaiting = await AddonModDataOffline.instance.getChange(data.dataId, data.entryId);
      // An entry that is gone from the site but still has a change waiting here stays open and is
      // reloaded. One with an id below 0 closes the page even if something waits.
      if (data.isGone && (!isWaiting || data.entryId < 0)) {
        await CoreNavigator.instance.back();
      } else {
        this.follow(data.dataId);
      }
    });
  }

  /**
   * Loading can't start in the constructor: required inputs throw when they are read before they
   * are set.
   */
  ngOnInit(): void {
    void this.load();
  }

  protected async load(): Promise<void> {
    await this.reading.tryAgain();
    this.logView();
  }

  /**
   * Needs loaded data. With the next entry at offset 6, a call with 6 goes there; any other number
   * leads to the previous one.
   */
  protected async gotoEntry(offset: number): Promise<void> {
    const { previous, next } = this.shown()!;
    await this.goOn({ entryId: undefined, ...(offset === next?.offset ? next : previous) });
  }

  /**
   * Entry and place belong to the old group's list, so both are cleared and the new group opens at
   * its first entry.
   */
  protected async setGroup(group: number): Promise<void> {
    await this.goOn({ entryId: undefined, offset: undefined, group });
  }

  protected async refreshDatabase(refresher: Event): Promise<void> {
    if (this.reading.isLoaded()) {
      this.isPullingToRefresh.set(true);
      await this.reading.refresh();
      this.isPullingToRefresh.set(false);
    }
    // Also reached when nothing was loaded yet, or the refresher would keep spinning.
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

  private async goOn(wanted: Choice): Promise<void> {
    await this.reading.choose(wanted);
    this.logView();
    void this.content()?.scrollToTop();
  }

  /**
   * Events name a database, so those about others are ignored, as are all that come before
   * anything is shown.
   */
  private follow(dataId: number): void {
    if (dataId === this.shown()?.data.id) {
      void this.reading.reload();
    }
  }

  /**
   * Logs a view of the database, not of the entry. Nobody waits for it and a failure is dropped;
   * without data it does nothing.
   */
  private logView(): void {
    const { data } = this.shown() ?? {};
    if (data) {
      void ignoreErrors(AddonModData.instance.logView(data));
    }
  }

  private async fetchEntryData(options: CoreReadOptions, wanted: Choice): Promise<Shown> {
    // Read before the first await, since the state may change while requests run. True means the
    // user has chosen something else, false that the same entry is read again.
    const isOther = this.reading.isPending();
    // Others come and go meanwhile: what the user reads, and judges, stays the same entry wherever it stands by now.
    const place = isOther || !this.entry() ? wanted : { entryId: this.entry()!.id, offset: this.shown()!.offset };
    const cmId = this.cmId();
    const siteId = options.siteId ?? CoreSites.instance.getCurrentSiteId();
    const [data, groupInfo] = await Promise.all([
      AddonModData.instance.getDatabase(this.courseId(), cmId, options),
      CoreGroups.instance.getActivityGroupInfo(cmId, { siteId, readingStrategy: options.readingStrategy }),
    ]);
    // Taken from the choice and not from the place, so a reload that sticks to the entry still
    // keeps the group.
    const selectedGroup = Number(CoreGroups.instance.validateGroupId(wanted.group ?? 0, groupInfo));
    const where = { cmId, groupId: selectedGroup, ...options };
    const [fieldsArray, access] = await Promise.all([
      AddonModData.instance.getFields(data.id, where),
      ignoreErrors(AddonModData.instance.getAccessInformation(data.id, where)),
    ]);
    const found = await this.findEntry(data, selectedGroup, options, place).catch((error: unknown) => {
      // Who goes on from entry to entry wants the next one, whichever that is by now.
      if (isOther && isGone(error) && place.offset !== undefined) {
        // If the choice was entry 57 at offset 12 and 57 is deleted, whatever stands at 12 now is
        // opened. A mere reload rethrows instead, so an entry isn't swapped under the reader.
        return this.findEntry(data, selectedGroup, options, { offset: place.offset });
      }
      throw error;
    });
    return { data, fieldsArray, access, groupInfo, selectedGroup, ...found };
  }

  private async findEntry(
    data: AddonModDataRecord,
    groupId: number,
    options: CoreReadOptions,
    { entryId, offset }: Place,
  ): Promise<Found> {
    // With 25 entries to a page, offset 53 is on page 2, counted from 0. A missing or negative
    // offset gives page 0.
    const page = Math.floor(Math.max(offset ?? 0, 0) / AddonModDataProvider.PER_PAGE);
    const where = { ...options, groupId, page };
    if (!entryId) {
      // The test fits both the first entry and the one at the offset. As the last match wins, the
      // exact place is preferred and the first entry is the fallback.
      const first = await this.findOnPage(data, where, (one, index) => one.offset === offset || !index);
      // A later page may have become empty, so the search starts again without a place. That call
      // is for page 0, where an empty list ends it.
      return first ?? (page ? this.findEntry(data, groupId, options, {}) : {});
    }
    if (offset !== undefined) {
      // It may have been sent since it was opened.
      const currentId = AddonModDataSync.instance.getCurrentId(entryId, options.siteId);
      const isIt = ({ id }: AddonModDataEntry): boolean => id === currentId;
      // An error on the expected page is passed on, but one on the page after it only means that
      // the entry wasn't found.
      const found =
        (await this.findOnPage(data, where, isIt)) ??
        // New ones may have moved it over the end of its page.
        (await ignoreErrors(this.findOnPage(data, { ...where, page: page + 1 }, isIt)));
      if (found) {
        return found;
      }
    }
    // Reached without an offset, or when neither page has the entry. The result carries no place
    // or neighbours, so one can't walk on from it.
    return AddonModDataHelper.instance.fetchEntry(data, entryId, options);
  }

  /** Gives the last that fits. */
  private async findOnPage(
    data: AddonModDataRecord,
    options: CoreReadOptions & { groupId: number; page: number },
    isIt: (entry: AddonModDataEntry, index: number) => boolean,
  ): Promise<Found | undefined> {
    const perPage = AddonModDataProvider.PER_PAGE;
    // Offsets mean something only within one order, so sorting and page size are fixed here for
    // all lookups.
    const order = { sort: 0, order: 'DESC', perPage } as const;
    const list = await AddonModDataHelper.instance.fetchEntries(data, { ...options, ...order });
    // Entries from the device come before those of the site, so the first match by index may be
    // one of them.
    const all = [...list.offlineEntries, ...list.entries];
    const entry = all.findLast(isIt);
    if (!entry) {
      return undefined;
    }
    // A neighbour's id is known only if it is in this list. With 25 to a page, the entry at 24
    // gets a next place with offset 25 and no id, which is then found by offset.
    const placeAt = (offset: number): Place => ({ offset, entryId: all.find((one) => one.offset === offset)?.id });
    const isFirst = entry === all[0] && !options.page;
    // With 60 entries and 25 to a page, page 1 reaches 50 and more follow; page 2 reaches 75, so
    // its last entry ends the list.
    const isLast = entry === all.at(-1) && (options.page + 1) * perPage >= list.totalcount;
    return {
      // The list doesn't tell how an entry is rated.
      ...(await AddonModDataHelper.instance.fetchEntry(data, entry.id, options)),
      offset: entry.offset,
      previous: isFirst ? undefined : placeAt(entry.offset! - 1),
      next: isLast ? undefined : placeAt(entry.offset! + 1),
    };
  }
}
