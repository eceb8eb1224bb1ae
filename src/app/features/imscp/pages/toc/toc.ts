/*
 * Lists the entries of a package, indented by level, for the reader to choose from. The caller
 * passes in the entries and the current page; the choice goes back as the value with which the
 * modal is dismissed, and the page itself changes nothing.
 */
import { Component, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { ModalController } from '@/singletons/platform';
import type { AddonModImscpItem } from '../../services/imscp';

/** The table of contents of a package. Closes with the place of the page that the user wants to read. */
@Component({
  selector: 'page-addon-mod-imscp-toc',
  imports: [CoreModalHeaderComponent, IonContent, IonItem, IonLabel, IonList, TranslatePipe],
  template: `
    <ion-header [modalTitle]="'addon.mod_imscp.toc' | translate" (close)="closeModal()" />
    <ion-content>
      <ion-list>
        @for (item of items(); track $index) {
          <ion-item
            [button]="!!item.href"
            [detail]="false"
            [class.core-primary-selected-item]="isSelected(item)"
            [attr.aria-current]="isSelected(item) ? 'page' : null"
            (click)="loadItem(item.href)"
          >
            <ion-label class="ion-text-wrap" [style.padding-inline-start.px]="item.level * 24">
              @if (item.href) {
                {{ item.title }}
              } @else {
                <strong>{{ item.title }}</strong>
              }
            </ion-label>
          </ion-item>
        }
      </ion-list>
    </ion-content>
  `,
})
export class AddonModImscpTocPage {
  readonly items = input<readonly AddonModImscpItem[]>([]);
  readonly selected = input<string>();

  /**
   * Headings have no `href`, and `selected` may be undefined too: without the first check they
   * would all be marked then. Entries that share a page are marked together.
   */
  protected isSelected({ href }: AddonModImscpItem): boolean {
    return !!href && href === this.selected();
  }

  /**
   * The click is bound on headings as well, so those without a page are ignored here and the table
   * stays open.
   */
  protected loadItem(href: string | undefined): void {
    if (href) {
      void ModalController.instance.dismiss(href);
    }
  }

  protected closeModal(): void {
    // Dismisses without a value, by which `showToc` knows that nothing was chosen.
    void ModalController.instance.dismiss();
  }
}
