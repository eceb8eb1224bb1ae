/*
 * Shows the entries of a database page by page, and answers taps on groups, searches, pages and
 * entries. Each change of group, search or page is handed to the base class as a new choice, and
 * `read` turns a choice into one content with everything that belongs together. Buttons and
 * notices are computed from that content alone. When an entry of this database changes elsewhere
 * in the app, an event leads either to another reading or back to the first page without a search.
 */
import { Component, computed, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreGroupSelectorComponent } from '@/components/group-selector/group-selector';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreNavbarButtonsComponent } from '@/components/navbar-buttons/navbar-buttons';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CoreCourseActivityFrameComponent } from '@/core/courses/frame/activity-frame';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import type { CoreActivityContent } from '@/core/courses/frame/resource-frame';
import { CoreFabDirective } from '@/directives/fab';
import { CoreRatingOffline, withRatings } from '@/features/rating';
import { CoreActivityGroupsInfo, CoreGroups } from '@/services/groups';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreSites, CoreTimeUtils } from '@/singletons/companions';
import { listenToSite } from '@/singletons/events';
import { openModal } from '@/singletons/modal';
import { idParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { AddonModData, AddonModDataProvider } from '../../services/data';
import { AddonModDataHelper } from '../../services/data-helper';
import { AddonModDataOffline } from '../../services/data-offline';
import type {
  AddonModDataAccess,
  AddonModDataEntry,
  AddonModDataEntryChangedData,
  AddonModDataField,
  AddonModDataRecord,
  AddonModDataSearch,
} from '../../services/data-records';
import { AddonModDataSync, ratingsOf } from '../../services/data-sync';
import { openEditPage, openEntryPage } from '../../services/open-pages';
import { AddonModDataPagerComponent } from '../pager/pager';
import { AddonModDataTemplateComponent } from '../template/template';

/**
 * All that one reading has found. Group and search are kept beside the entries, so it stays known
 * what these entries answer to.
 */
interface DataContent extends CoreActivityContent<AddonModDataRecord> {
  fields: AddonModDataField[];
  access: AddonModDataAccess;
  groupInfo: CoreActivityGroupsInfo;
  /** Whose entries these are. */
  group: number;
  search: AddonModDataSearch;
  entries: AddonModDataEntry[];
  /**
   * Were a page 25 entries long, 30 entries would give true on page 0, as 25 < 30, and false on
   * page 1, as 50 is not.
   */
  hasNextPage: boolean;
  /**
   * Only there when the site tells a maximum beside the number found.
   */
  foundRecordsData?: { num: number; max: number };
}

/**
 * What the user asks for. The group in the content can differ from this one, because it has been
 * checked against the groups of the activity.
 */
interface DataChoice {
  group: number;
  search: AddonModDataSearch;
}

/**
 * One object for every screen, so a search is changed by copying it, never by writing into it.
 */
const NO_SEARCH: AddonModDataSearch = {
  searching: false,
  searchingAdvanced: false,
  text: '',
  advanced: [],
  sortBy: '0',
  sortDirection: 'DESC',
  page: 0,
};

/** The screen of a database: its entries, page by page, as the teacher has laid them out. */
@Component({
  selector: 'addon-mod-data-index',
  imports: [
    AddonModDataPagerComponent,
    AddonModDataTemplateComponent,
    CoreContextMenuItemComponent,
    CoreCourseModuleFrameComponent,
    CoreEmptyBoxComponent,
    CoreFabDirective,
    CoreGroupSelectorComponent,
    CoreLoadingComponent,
    CoreNavbarButtonsComponent,
    CoreNoticeComponent,
    IonButton,
    IonCard,
    IonFab,
    IonFabButton,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    TranslatePipe,
  ],
  templateUrl: './index.html',
})
export class AddonModDataIndexComponent extends CoreCourseActivityFrameComponent<DataContent, DataChoice> {
  /** The group to show first. */
  readonly group = input(0, { transform: idParam });

  override readonly component = AddonModDataProvider.COMPONENT;
  override readonly prefetchPriority = 300;
  override readonly removePriority = 200;
  protected override readonly viewed = ['mod_data_view_database', 'databaseid'] as const;
  /**
   * The module is an input without a value while the fields of the class are set up, hence a
   * function that asks for it later.
   */
  protected override readonly sync = withRatings(AddonModDataSync.instance, () => ratingsOf(this.module().id));

  /**
   * Also true as long as nothing has been read.
   */
  protected readonly isEmpty = computed(() => !this.content()?.entries.length);
  protected readonly canAdd = computed(() => {
    const { timeavailable, canaddentry } = this.content()?.access ?? {};
    return !!timeavailable && !!canaddentry;
  });
  /**
   * A search without a result leaves the list empty, and the user must still be able to change it.
   */
  protected readonly canSearch = computed(() => !this.isEmpty() || !!this.content()?.search.searching);
  /** From which one can walk through all of them. */
  protected readonly firstEntry = computed(() =>
    this.content()?.search.searching ? undefined : this.content()?.entries[0],
  );
  /**
   * Needs a content, so it may be read only once there is one. The dates appear only while the
   * database isn't available, and a count of 0 or none gives no notice: with 2 entries left to add
   * and none left to view, there is one line.
   */
  protected readonly notices = computed(() => {
    const { access, activity } = this.content()!;
    const { timeavailable, entrieslefttoview, entrieslefttoadd: entriesleft } = access;
    const times: Partial<AddonModDataRecord> = timeavailable ? {} : activity;
    return [
      ...(times.timeavailablefrom ? [{ text: 'notopenyet', values: readable(times.timeavailablefrom) }] : []),
      ...(times.timeavailableto ? [{ text: 'expired', values: readable(times.timeavailableto) }] : []),
      ...(entrieslefttoview ? [{ text: 'entrieslefttoaddtoview', values: { entrieslefttoview } }] : []),
      ...(entriesleft ? [{ text: 'entrieslefttoadd', values: { entriesleft } }] : []),
    ];
  });

  constructor() {
    super();
    listenToSite<AddonModDataEntryChangedData>(AddonModDataProvider.ENTRY_CHANGED, ({ dataId, entryId, isGone }) => {
      // Before the first reading there is no activity, and the event is ignored.
      if (dataId === this.activity()?.id) {
        // A negative number belongs to an entry that waits on the device. Such entries stand only
        // on the first page without a search, so the list goes there to show it. Other changes are
        // read again where the user is.
        if (entryId < 0 && !isGone) {
          // Who doesn't find the new entry in the list adds it once more.
          void this.choose({ search: NO_SEARCH });
        } else {
          void this.reload();
        }
      }
    });
  }

  protected async showSearch(): Promise<void> {
    const { activity: database, fields } = this.content()!;
    const { AddonModDataSearchPage } = await import('../../pages/search/search');
    const search = await openModal<AddonModDataSearch>(
      AddonModDataSearchPage,
      { search: this.wanted().search, database, fields },
      Translate.instance.instant('addon.mod_data.search'),
    );
    // Nothing comes back when the user closes the search without an answer, and the list stays as
    // it is. A new search begins at page 0, as the former page number belongs to another result.
    if (search) {
      await this.choose({ search: { ...search, page: 0 } });
    }
  }

  /**
   * Keeps words, order and conditions of the search, and replaces only the page.
   */
  protected async searchEntries(page: number): Promise<void> {
    await this.choose({ search: { ...this.wanted().search, page } });
  }

  protected async searchReset(): Promise<void> {
    await this.choose({ search: NO_SEARCH });
  }

  /**
   * The search goes along into the other group, but from its first page: the new group may have
   * fewer pages.
   */
  protected async setGroup(group: number): Promise<void> {
    await this.choose({ group, search: { ...this.wanted().search, page: 0 } });
  }

  protected gotoAddEntries(): void {
    // Takes the group of the content, which has been checked, rather than the one that was asked
    // for.
    openEditPage(this.activity()!, { group: this.content()!.group });
  }

  /** From it one walks through all, the latest first, also where the list has another order. */
  protected gotoEntry({ id, offset = 0 }: AddonModDataEntry): void {
    openEntryPage(this.activity()!, { entryId: id, offset, group: this.content()!.group });
  }

  protected override firstChoice(): DataChoice {
    return { group: this.group(), search: NO_SEARCH };
  }

  /**
   * The steps follow what each one needs: the fields need the number of the database, while access
   * and entries need the checked group. What doesn't depend on each other is read at the same
   * time. If one reading in a step fails, the whole method fails, so no content is put together
   * from halves.
   */
  protected override async read(options: CoreReadOptions, { group: wanted, search }: DataChoice): Promise<DataContent> {
    const cmId = this.module().id;
    // Settled before the first wait, so groups and waiting changes are looked up for the same site
    // even if the user changes it meanwhile.
    const siteId = options.siteId ?? CoreSites.instance.getCurrentSiteId();
    const [activity, groupInfo] = await Promise.all([
      AddonModData.instance.getDatabase(this.courseId(), cmId, options),
      CoreGroups.instance.getActivityGroupInfo(cmId, { siteId, readingStrategy: options.readingStrategy }),
    ]);
    const group = Number(CoreGroups.instance.validateGroupId(wanted, groupInfo));
    const fields = await AddonModData.instance.getFields(activity.id, { cmId, ...options });
    const [access, list, hasEntries, hasRatings] = await Promise.all([
      AddonModData.instance.getAccessInformation(activity.id, { cmId, groupId: group, ...options }),
      AddonModDataHelper.instance.fetchEntries(activity, {
        ...options,
        groupId: group,
        sort: Number(search.sortBy),
        order: search.sortDirection,
        page: search.page,
        search,
      }),
      AddonModDataOffline.instance.hasOfflineData(activity.id, siteId),
      CoreRatingOffline.instance.hasRatings(ratingsOf(cmId), siteId),
    ]);
    // The site doesn't count the entries of the device in its pages. They are put before the first
    // page only, or they would show up again on each further one, and not into a search.
    const isFirst = !search.page && !search.searching;
    return {
      activity,
      hasOffline: hasEntries || hasRatings,
      fields,
      access,
      groupInfo,
      group,
      search,
      entries: [...(isFirst ? list.offlineEntries : []), ...list.entries],
      hasNextPage: (search.page + 1) * AddonModDataProvider.PER_PAGE < list.totalcount,
      foundRecordsData: list.maxcount === undefined ? undefined : { num: list.totalcount, max: list.maxcount },
    };
  }
}

/**
 * The site counts seconds and the date function milliseconds: 1798761600 becomes 1798761600000,
 * the beginning of 2027 in UTC.
 */
function readable(time: number): string {
  return CoreTimeUtils.instance.userDate(time * 1000);
}
