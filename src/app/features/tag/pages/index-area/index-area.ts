import { Component, OnInit, Type, computed, inject, input, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreDynamicComponent } from '@/components/dynamic-component/dynamic-component';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreTagAreaDelegate } from '@/core/tag/services/tag-area-delegate';
import { CoreDomUtils, CoreNavigator, CoreUtils } from '@/singletons/companions';
import { idParam, numberParam, switchParam } from '@/singletons/params';
import { CoreTag, CoreTagIndexQuery } from '../../services/tag';

/** What has a tag in one area of the site, page by page. */
@Component({
  selector: 'page-core-tag-index-area',
  imports: [
    CoreDynamicComponent,
    CoreEmptyBoxComponent,
    CoreInfiniteLoadingComponent,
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
  readonly startCanLoadMore = input(undefined, { alias: 'canLoadMore', transform: switchParam });
  readonly startPage = input(undefined, { alias: 'nextPage', transform: numberParam });

  protected readonly items = signal<unknown[]>([]);
  protected readonly canLoadMore = signal(false);
  protected readonly loadMoreError = signal(false);
  protected readonly loaded = signal(false);
  protected readonly areaComponent = signal<Type<unknown> | undefined>(undefined);

  private readonly delegate = inject(CoreTagAreaDelegate);
  /** Page 0, which the list of areas has read already. */
  private readonly records = CoreNavigator.instance.getRecords<{ items: unknown[] }>();
  private readonly query = computed<CoreTagIndexQuery>(() => ({
    tagId: this.tagId(),
    tagName: this.tagName(),
    collectionId: this.collectionId(),
    fromContextId: this.fromContextId(),
    contextId: this.contextId(),
    recursive: this.recursive(),
  }));
  private nextPage = 0;
  /** Only the latest load may change the screen. */
  private loads = 0;

  ngOnInit(): void {
    void this.open();
  }

  protected async loadMore(done: () => void): Promise<void> {
    await this.fetchData();
    done();
  }

  protected async refreshData(refresher: RefresherCustomEvent): Promise<void> {
    await CoreUtils.instance.ignoreErrors(CoreTag.instance.invalidateTagIndexPerArea(this.query(), this.areaId()));
    await this.fetchData(true);
    void refresher.target.complete();
  }

  private async open(): Promise<void> {
    if (this.records.items) {
      this.items.set(this.records.items);
      this.canLoadMore.set(!!this.startCanLoadMore());
      this.nextPage = this.startPage() ?? 1;
    } else {
      // Opened by its address.
      await this.fetchData();
    }
    this.areaComponent.set(await this.delegate.getComponent(this.componentName(), this.itemType()));
    this.loaded.set(true);
  }

  /** The next page; on refresh the first again, in place of all that were there. */
  private async fetchData(refresh = false): Promise<void> {
    const load = ++this.loads;
    const page = refresh ? 0 : this.nextPage;
    try {
      const [area] = await CoreTag.instance.getTagIndexPerArea(this.query(), this.areaId(), page);
      if (load !== this.loads) {
        return;
      }
      const found = area?.items ?? [];
      this.items.update((items) => (refresh ? found : [...items, ...found]));
      this.canLoadMore.set(!!area?.canLoadMore);
      this.nextPage = page + 1;
      this.loadMoreError.set(false);
    } catch (error) {
      if (load === this.loads) {
        this.loadMoreError.set(!refresh);
        void CoreDomUtils.instance.showErrorModalDefault(error, 'core.tag.errorloadingtags', true);
      }
    }
  }
}
