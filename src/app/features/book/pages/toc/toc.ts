/*
 * Offers the chapters of a book for choosing. It loads nothing itself: showToc passes everything
 * in as inputs and waits for the modal to close, and the value given to dismiss is its answer.
 */
import { Component, computed, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { ModalController } from '@/singletons/platform';
import type { AddonModBookChapter, AddonModBookRecord } from '../../services/book';

/** The table of contents of a book. Closes with the chapter that the user wants to read. */
@Component({
  selector: 'page-addon-mod-book-toc',
  imports: [CoreFormatTextDirective, CoreModalHeaderComponent, IonContent, IonItem, IonLabel, IonList, TranslatePipe],
  templateUrl: './toc.html',
  styles: `
    .indented {
      padding-inline-start: 24px;
    }
    .mark {
      float: inline-start;
      margin-inline-end: 0.5em;
    }
  `,
})
export class AddonModBookTocPage {
  /**
   * The names of the inputs have to match the keys that showToc hands to openModal.
   */
  readonly moduleId = input<number>();
  readonly courseId = input<number>();
  readonly chapters = input<readonly AddonModBookChapter[]>([]);
  readonly selected = input<number | string>();
  readonly book = input<AddonModBookRecord>();

  private readonly numbering = computed(() => this.book()?.numbering);
  /**
   * A book without this setting is treated as numbered. So 1 or undefined gives numbers with
   * indentation, 2 bullets with indentation, 3 indentation alone and 0 none of them.
   */
  protected readonly showNumbers = computed(() => [undefined, 1].includes(this.numbering()));
  protected readonly showBullets = computed(() => this.numbering() === 2);
  protected readonly addPadding = computed(() => this.numbering() !== 0);

  protected isSelected(id: number): boolean {
    // Without a selection this compares with NaN, which equals no id.
    return Number(this.selected()) === id;
  }

  protected loadChapter(id: number): void {
    // The id is never 0, since entries without a usable id are left out of the list, so showToc
    // can take a missing value for "no choice".
    void ModalController.instance.dismiss(id);
  }

  protected closeModal(): void {
    void ModalController.instance.dismiss();
  }
}
