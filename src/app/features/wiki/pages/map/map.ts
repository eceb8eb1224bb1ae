import { Component, computed, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { CoreNotSentComponent } from '@/components/not-sent/not-sent';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { ModalController } from '@/singletons/platform';
import type { AddonModWikiPageEntry } from '../../services/wiki-records';
import { constructMap } from './letters';

/** What the user picked: a page, or the way back to the first one. */
export type AddonModWikiMapChoice = { type: 'page'; goto: AddonModWikiPageEntry } | { type: 'home'; goto: unknown };

/** All pages of a subwiki by their letters. It closes with the one that was picked. */
@Component({
  selector: 'page-addon-mod-wiki-map',
  imports: [
    CoreFormatTextDirective,
    CoreModalHeaderComponent,
    CoreNotSentComponent,
    IonContent,
    IonIcon,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonList,
    TranslatePipe,
  ],
  templateUrl: './map.html',
})
export class AddonModWikiMapPage {
  readonly pages = input<readonly AddonModWikiPageEntry[]>([]);
  /** The number of the page that is open. */
  readonly selected = input<number>();
  /** Given back when the user wants to go to the first page; without it the way there isn't offered. */
  readonly homeView = input<unknown>();
  readonly moduleId = input<number>();
  readonly courseId = input<number>();

  protected readonly map = computed(() => constructMap(this.pages()));

  protected goToPage(page: AddonModWikiPageEntry): void {
    this.close({ type: 'page', goto: page });
  }

  protected goToWikiHome(): void {
    this.close({ type: 'home', goto: this.homeView() });
  }

  protected closeModal(): void {
    void ModalController.instance.dismiss();
  }

  private close(choice: AddonModWikiMapChoice): void {
    void ModalController.instance.dismiss(choice);
  }
}
