/*
 * Shows a modal with the entries of a package and hands the chosen one back to whoever opened it.
 * The template passes the entries, the selected one and the ids on to the list, and puts up to two
 * rows above it, one for the attempt and one for the mode. A choice in the list and the button in
 * the header end in the same method, which dismisses the modal.
 */
import { Component, computed, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { ModalController } from '@/singletons/platform';
import { AddonModScormTocListComponent } from '../../components/toc-list/toc-list';
import type { AddonModScormMode } from '../../run-time/contract';
import type { AddonModScormAccess } from '../../services/records';
import { AddonModScormHelper } from '../../services/scorm-helper';
import type { AddonModScormTocEntry } from '../../services/toc';

/** The table of contents beside a package that is played. Closes with the entry to open. */
@Component({
  selector: 'page-addon-mod-scorm-toc',
  imports: [
    AddonModScormTocListComponent,
    CoreModalHeaderComponent,
    IonContent,
    IonItem,
    IonLabel,
    IonList,
    TranslatePipe,
  ],
  template: `
    <ion-header [modalTitle]="'addon.mod_scorm.toc' | translate" (close)="close()" />
    <ion-content>
      <ion-list>
        @if (attemptToContinue(); as number) {
          <ion-item>
            <ion-label class="ion-text-wrap">
              {{ 'addon.mod_scorm.dataattemptshown' | translate: { number } }}
            </ion-label>
          </ion-item>
        }
        @if (note(); as text) {
          <ion-item>
            <ion-label class="ion-text-center ion-text-wrap">{{ text | translate }}</ion-label>
          </ion-item>
        }
        <addon-mod-scorm-toc-list
          [toc]="toc()"
          [selected]="selected()"
          [showsScores]="!!accessInfo()?.canviewscores"
          [moduleId]="moduleId()"
          [courseId]="courseId()"
          (choose)="close($event)"
        />
      </ion-list>
    </ion-content>
  `,
})
export class AddonModScormTocPage {
  readonly toc = input<readonly AddonModScormTocEntry[]>([]);
  /**
   * The template tests the number itself, so its row is missing for undefined and also for 0.
   */
  readonly attemptToContinue = input<number>();
  readonly mode = input<AddonModScormMode>();
  readonly selected = input<number>();
  readonly moduleId = input<number>();
  readonly courseId = input<number>();
  /**
   * While this is undefined the scores stay hidden, as the template turns a missing right into
   * false.
   */
  readonly accessInfo = input<AddonModScormAccess>();

  /**
   * A translation key, not a finished text: the template translates it, and shows no row when it
   * is empty.
   */
  protected readonly note = computed(() => AddonModScormHelper.instance.getModeNote(this.mode()));

  /**
   * The header calls this without an entry, so the modal is dismissed with undefined and the
   * opener can tell leaving from choosing.
   */
  protected close(entry?: AddonModScormTocEntry): void {
    void ModalController.instance.dismiss(entry);
  }
}
