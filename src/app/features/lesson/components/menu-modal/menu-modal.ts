/*
 * Lists the pages of a lesson in a modal and sends the chosen one back to the player that opened
 * it. The modal gets the player itself as an input and reads its signals, so a change there shows
 * up without reopening. A choice runs the player's own page change and then closes the modal.
 */
import { Component, Signal, computed, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { CoreFileComponent } from '@/components/file/file';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CorePlainNamePipe } from '@/pipes/plain-name';
import { ModalController } from '@/singletons/platform';
import type { AddonModLessonEolData, AddonModLessonLesson, AddonModLessonPage } from '../../services/lesson-records';

/** What the menu needs of the player that opens it. It stays up to date while it is open. */
export interface AddonModLessonMenuHost {
  readonly component: string;
  readonly courseId: Signal<number>;
  readonly lesson: Signal<AddonModLessonLesson | undefined>;
  readonly mediaFile: Signal<CoreWSFileRecord | undefined>;
  readonly displayMenu: Signal<boolean>;
  readonly loadingMenu: Signal<boolean>;
  readonly lessonPages: Signal<readonly AddonModLessonPage[]>;
  readonly currentPage: Signal<number>;
  readonly eolData: Signal<AddonModLessonEolData | undefined>;
  /**
   * Optional: for a host without it, choosing a page merely closes the menu.
   */
  changePage?(pageId: number): unknown;
}

/** The pages of a lesson, to jump to one of them, and its linked media. */
@Component({
  selector: 'page-addon-mod-lesson-menu-modal',
  imports: [
    CoreFileComponent,
    CoreFormatTextDirective,
    CoreModalHeaderComponent,
    CorePlainNamePipe,
    IonContent,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonList,
    IonSpinner,
    TranslatePipe,
  ],
  templateUrl: './menu-modal.html',
})
export class AddonModLessonMenuModalPage {
  /** The player. */
  readonly page = input.required<AddonModLessonMenuHost>();

  /**
   * A page needs both flags, display and displayinmenublock, to be listed. The order is that of
   * the host's lessonPages.
   */
  protected readonly entries = computed(() => {
    // These are the signals and not their values. They are called inside this computed, which is
    // what makes the entries follow the player.
    const { lessonPages, currentPage, eolData } = this.page();
    return lessonPages()
      .filter(({ display, displayinmenublock }) => display && displayinmenublock)
      .map(({ id, title }) => ({ id, title, isCurrent: !eolData() && Number(currentPage()) === Number(id) }));
  });

  /**
   * Dismisses without data; the choice itself goes through the host.
   */
  protected closeModal(): void {
    void ModalController.instance.dismiss();
  }

  /**
   * The page change is started first and not awaited, so the menu closes at once and does not wait
   * for the page to load.
   */
  protected loadPage(pageId: number): void {
    void this.page().changePage?.(pageId);
    this.closeModal();
  }
}
