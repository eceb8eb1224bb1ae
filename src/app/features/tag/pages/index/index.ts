/*
 * Shows the site areas in which one tag is used and opens a chosen area in the split view. The
 * inputs are gathered into one computed query, which the list reads with and which openArea hands
 * on, so the detail page asks for the same tag in the same context. Both derived signals come from
 * the single answer that the list holds.
 */
import { Component, OnInit, computed, input, viewChild } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreScreenData } from '@/services/sites/screen-data';
import { numberParam, switchParam } from '@/singletons/params';
import { CoreTag, CoreTagIndexArea, CoreTagIndexQuery } from '../../services/tag';

/** Where on the site something has a tag. */
@Component({
  selector: 'page-core-tag-index',
  imports: [
    CoreEmptyBoxComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CoreSplitViewComponent,
    IonBadge,
    IonContent,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: 'index.html',
})
export class CoreTagIndexPage implements OnInit {
  readonly tagId = input(undefined, { transform: numberParam });
  readonly tagName = input('', { transform: (value: string | undefined) => value ?? '' });
  readonly collectionId = input(undefined, { transform: numberParam });
  readonly fromContextId = input(undefined, { transform: numberParam });
  readonly contextId = input(undefined, { transform: numberParam });
  /**
   * Undefined is not the same as false here: getTagIndexPerArea sends undefined as true.
   */
  readonly recursive = input(undefined, { transform: switchParam });

  /**
   * Area 0 and page 0 ask for the first page of all areas at once. The query is read inside the
   * callback, so a request takes the inputs as they are then; it is declared further down, so the
   * callback must not run while the fields are still being set up.
   */
  protected readonly list = new CoreScreenData(
    (options) => CoreTag.instance.getTagIndexPerArea(this.query(), 0, 0, options),
    'core.tag.errorloadingtags',
  );
  /**
   * Items are undefined where the app can't show an area. An empty array is truthy and stays in.
   */
  protected readonly areas = computed(() => this.list.data()?.filter(({ items }) => items) ?? []);
  /**
   * With three areas of which one has no items, areas holds two and this is true. Without an
   * answer it is false.
   */
  protected readonly hasUnsupportedAreas = computed(() => !!this.list.data()?.some(({ items }) => !items));

  private readonly splitView = viewChild.required(CoreSplitViewComponent);
  private readonly query = computed<CoreTagIndexQuery>(() => ({
    tagId: this.tagId(),
    tagName: this.tagName(),
    collectionId: this.collectionId(),
    fromContextId: this.fromContextId(),
    contextId: this.contextId(),
    recursive: this.recursive(),
  }));

  ngOnInit(): void {
    void this.list.open();
  }

  protected openArea(area: CoreTagIndexArea): void {
    // The items on hand are page 0, so the detail page has to go on with page 1.
    void this.splitView().push('CoreTagIndexAreaPage', {
      ...this.query(),
      areaId: area.id,
      areaNameKey: area.nameKey,
      componentName: area.component,
      itemType: area.itemType,
      items: area.items,
      canLoadMore: area.canLoadMore,
      nextPage: 1,
    });
  }
}
