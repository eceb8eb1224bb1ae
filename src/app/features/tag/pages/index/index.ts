import { Component, OnInit, computed, input, signal, viewChild } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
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
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreDomUtils, CoreUtils } from '@/singletons/companions';
import { numberParam, switchParam } from '@/singletons/params';
import { CoreTag, CoreTagIndexArea, CoreTagIndexQuery } from '../../services/tag';

/** Where on the site something has a tag. */
@Component({
  selector: 'page-core-tag-index',
  imports: [
    CoreEmptyBoxComponent,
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
  readonly recursive = input(undefined, { transform: switchParam });

  protected readonly areas = signal<CoreTagIndexArea[]>([]);
  protected readonly hasUnsupportedAreas = signal(false);
  protected readonly loaded = signal(false);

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
    void this.fetchData();
  }

  protected async refreshData(refresher: RefresherCustomEvent): Promise<void> {
    await CoreUtils.instance.ignoreErrors(CoreTag.instance.invalidateTagIndexPerArea(this.query()));
    await this.fetchData();
    void refresher.target.complete();
  }

  protected openArea(area: CoreTagIndexArea): void {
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

  private async fetchData(): Promise<void> {
    try {
      const areas = await CoreTag.instance.getTagIndexPerArea(this.query());
      const supported = areas.filter(({ items }) => items);
      this.areas.set(supported);
      this.hasUnsupportedAreas.set(supported.length < areas.length);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.tag.errorloadingtags', true);
    }
    this.loaded.set(true);
  }
}
