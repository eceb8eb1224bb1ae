/*
 * Lists what has a tag in one area and lets the component of that area draw the items. When the
 * page is opened from the list of areas, the first items come along with the navigation and are
 * shown without a request; when it is opened by its address, they are read from the site. Further
 * pages go through the same reading function, with the query built from the inputs. The page
 * counts as loaded only when both the items and the answer about the component are there.
 */
import { Component, OnInit, Type, computed, inject, input, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreDynamicComponent } from '@/components/dynamic-component/dynamic-component';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreTagAreaDelegate } from '@/core/tag/services/tag-area-delegate';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreListPage, CoreScreenList } from '@/services/sites/screen-list';
import { CoreNavigator } from '@/singletons/companions';
import { idParam, numberParam, switchParam } from '@/singletons/params';
import { CoreTag, CoreTagIndexQuery } from '../../services/tag';

/** What has a tag in one area of the site, page by page. */
@Component({
  selector: 'page-core-tag-index-area',
  imports: [
    CoreDynamicComponent,
    CoreEmptyBoxComponent,
    CoreInfiniteLoadingComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    IonContent,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: 'index-area.html',
})
export class CoreTagIndexAreaPage implements OnInit {
  readonly tagId = input(undefined, { transform: numberParam });
  readonly tagName = input('', { transform: (value: string | undefined) => value ?? '' });
  readonly collectionId = input(undefined, { transform: numberParam });
  readonly fromContextId = input(undefined, { transform: numberParam });
  readonly contextId = input(undefined, { transform: numberParam });
  readonly recursive = input(undefined, { transform: switchParam });
  readonly areaId = input.required({ transform: idParam });
  readonly areaNameKey = input('');
  readonly componentName = input('');
  readonly itemType = input('');
  /**
   * The aliases are the names of the parameters in the address. Both tell how to go on after the
   * items that were handed over, and mean nothing without them.
   */
  readonly startCanLoadMore = input(undefined, { alias: 'canLoadMore', transform: switchParam });
  readonly startPage = input(undefined, { alias: 'nextPage', transform: numberParam });

  /**
   * The items are of unknown shape and have no id to rely on, so their whole content serves as the
   * key: two with equal content have the same one.
   */
  protected readonly list = new CoreScreenList(
    (page, options) => this.readPage(page, options),
    'core.tag.errorloadingtags',
    (item) => JSON.stringify(item),
  );
  /** Null where nobody here can show the area; undefined until that is known. */
  protected readonly areaComponent = signal<Type<unknown> | null | undefined>(undefined);
  /**
   * Compares with undefined only: null is an answer too, and must end the loading.
   */
  protected readonly loaded = computed(() => this.list.isLoaded() && this.areaComponent() !== undefined);

  private readonly delegate = inject(CoreTagAreaDelegate);
  /** Page 0, which the list of areas has read already. */
  private readonly records = CoreNavigator.instance.getRecords<{ items: unknown[] }>();
  /**
   * Without the area, which is passed separately when a page is read.
   */
  private readonly query = computed<CoreTagIndexQuery>(() => ({
    tagId: this.tagId(),
    tagName: this.tagName(),
    collectionId: this.collectionId(),
    fromContextId: this.fromContextId(),
    contextId: this.contextId(),
    recursive: this.recursive(),
  }));

  /**
   * The inputs are set by now. In the constructor, reading the required area id would throw.
   */
  ngOnInit(): void {
    void this.open();
  }

  private async open(): Promise<void> {
    const { items } = this.records;
    if (items) {
      // Continues at the page after the handed-over one, so that page isn't fetched twice.
      this.list.show({ items, canLoadMore: !!this.startCanLoadMore() }, this.startPage());
    } else {
      // Opened by its address.
      await this.list.open();
    }
    // An undefined result becomes null; left as it is, the page would go on loading for ever.
    this.areaComponent.set((await this.delegate.getComponent(this.componentName(), this.itemType())) ?? null);
  }

  private async readPage(page: number, options: CoreReadOptions): Promise<CoreListPage<unknown>> {
    // One area is asked for, so the first entry is the whole answer. If there is none, the list is
    // empty and ends here.
    const [area] = await CoreTag.instance.getTagIndexPerArea(this.query(), this.areaId(), page, options);
    return { items: area?.items ?? [], canLoadMore: !!area?.canLoadMore };
  }
}
