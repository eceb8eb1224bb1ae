import { Component, OnInit, input, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSearchBoxComponent } from '@/components/search-box/search-box';
import { CoreDomUtils, CoreNavigator, CoreUtils } from '@/singletons/companions';
import { numberParam } from '@/singletons/params';
import { CoreTag, CoreTagCloud, CoreTagCloudTag, CoreTagCollection, readTagUrl } from '../../services/tag';

/** The tags of the site, the more used the larger. */
@Component({
  selector: 'page-core-tag-search',
  imports: [
    CoreEmptyBoxComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CoreSearchBoxComponent,
    IonContent,
    IonRefresher,
    IonRefresherContent,
    IonSelect,
    IonSelectOption,
    TranslatePipe,
  ],
  templateUrl: 'search.html',
  styleUrl: 'search.css',
})
export class CoreTagSearchPage implements OnInit {
  /** What to begin with. */
  readonly startQuery = input('', { alias: 'query', transform: (value: string | undefined) => value ?? '' });
  readonly startCollectionId = input(undefined, { alias: 'collectionId', transform: numberParam });

  protected readonly query = signal('');
  /** 0 for all. */
  protected readonly collectionId = signal(0);
  protected readonly collections = signal<CoreTagCollection[]>([]);
  protected readonly cloud = signal<CoreTagCloud | undefined>(undefined);
  protected readonly loaded = signal(false);
  protected readonly searching = signal(false);

  /** Only the latest search may change the screen. */
  private searches = 0;

  ngOnInit(): void {
    this.query.set(this.startQuery());
    this.collectionId.set(this.startCollectionId() ?? 0);
    void this.fetchData();
  }

  protected async searchTags(text: string): Promise<void> {
    this.query.set(text);
    this.searching.set(true);
    await this.fetchTags();
    this.searching.set(false);
  }

  protected async chooseCollection(collectionId: number): Promise<void> {
    this.collectionId.set(collectionId);
    await this.searchTags(this.query());
  }

  protected async refreshData(refresher: RefresherCustomEvent): Promise<void> {
    await CoreUtils.instance.ignoreErrors(
      CoreUtils.instance.allPromises([
        CoreTag.instance.invalidateTagCollections(),
        CoreTag.instance.invalidateTagCloud(this.collectionId(), this.query()),
      ]),
    );
    await this.fetchData();
    void refresher.target.complete();
  }

  protected openTag({ viewurl, name }: CoreTagCloudTag): void {
    void CoreNavigator.instance.push('CoreTagIndexPage', { ...readTagUrl(viewurl), tagName: name });
  }

  private async fetchData(): Promise<void> {
    await Promise.all([this.fetchCollections(), this.fetchTags()]);
    this.loaded.set(true);
  }

  private async fetchCollections(): Promise<void> {
    try {
      this.collections.set(await CoreTag.instance.getTagCollections());
    } catch {
      // The tags of all collections are there without a choice.
    }
  }

  private async fetchTags(): Promise<void> {
    const search = ++this.searches;
    try {
      const cloud = await CoreTag.instance.getTagCloud(this.collectionId(), this.query());
      if (search === this.searches) {
        this.cloud.set(cloud);
      }
    } catch (error) {
      if (search === this.searches) {
        void CoreDomUtils.instance.showErrorModalDefault(error, 'core.tag.errorloadingtags', true);
      }
    }
  }
}
