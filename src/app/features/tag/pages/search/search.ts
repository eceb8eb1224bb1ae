/*
 * Shows the tag cloud of the site, narrowed by a collection and a search text, and opens the page
 * of a tag. The cloud and the collections are read independently: the cloud is the content, the
 * collections only offer a choice. A chosen tag is turned from its address on the site into the
 * parameters of the app's own page.
 */
import { Component, OnInit, input, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSearchBoxComponent } from '@/components/search-box/search-box';
import { CoreScreenData } from '@/services/sites/screen-data';
import { CoreNavigator } from '@/singletons/companions';
import { numberParam } from '@/singletons/params';
import { CoreTag, CoreTagCloudTag, CoreTagCollection, readTagUrl } from '../../services/tag';

/**
 * Both parts travel as one value, so a reading never mixes the collection of one search with the
 * text of another.
 */
interface Search {
  /** 0 for all. */
  collectionId: number;
  query: string;
}

/** The tags of the site, the more used the larger. */
@Component({
  selector: 'page-core-tag-search',
  imports: [
    CoreEmptyBoxComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CoreSearchBoxComponent,
    IonCard,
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

  protected readonly collections = signal<CoreTagCollection[]>([]);
  /**
   * The starting search is a function because the inputs have no values yet when the fields are
   * set up. A missing collection becomes 0, so the first cloud covers all collections.
   */
  protected readonly found = new CoreScreenData(
    (options, { collectionId, query }: Search) => CoreTag.instance.getTagCloud(collectionId, query, options),
    'core.tag.errorloadingtags',
    () => ({ collectionId: this.startCollectionId() ?? 0, query: this.startQuery() }),
  );
  protected readonly cloud = this.found.data;
  protected readonly wanted = this.found.wanted;

  ngOnInit(): void {
    // Neither reading waits for the other, so slow collections don't hold up the cloud.
    void this.fetchCollections();
    void this.found.open();
  }

  protected async refreshData(refresher: RefresherCustomEvent): Promise<void> {
    await this.found.refresh();
    // A failure in here is swallowed, so it can't keep the refresher from completing.
    await this.fetchCollections();
    void refresher.target.complete();
  }

  protected openTag({ viewurl, name }: CoreTagCloudTag): void {
    // The name comes after the spread and so wins over the one in the address. From
    // ?tc=1&tag=crabs the address gives collection 1, while numbers that are missing or 0 become
    // undefined.
    void CoreNavigator.instance.push('CoreTagIndexPage', { ...readTagUrl(viewurl), tagName: name });
  }

  private async fetchCollections(): Promise<void> {
    try {
      // When the reading fails, set isn't reached and the former collections stay, at first none.
      this.collections.set(await CoreTag.instance.getTagCollections());
    } catch {
      // The tags of all collections are there without a choice.
    }
  }
}
