import { Component, input } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { CoreLinkDirective } from '@/directives/link';
import { CoreUtils } from '@/singletons/companions';
import { ModalController } from '@/singletons/platform';
import { AddonModWorkshopTaskComponent } from '../../components/task/task';
import type { AddonModWorkshopPhase, AddonModWorkshopTask } from '../../services/workshop-records';

/** The whole way of a workshop: its phases, and what there is to do in each. Closes with true for the task of submitting. */
@Component({
  selector: 'page-addon-mod-workshop-phase-info',
  imports: [
    AddonModWorkshopTaskComponent,
    CoreLinkDirective,
    CoreModalHeaderComponent,
    IonCard,
    IonContent,
    IonIcon,
    IonItem,
    IonItemDivider,
    IonLabel,
    TranslatePipe,
  ],
  templateUrl: './phase-info.html',
  styleUrl: './phase-info.css',
})
export class AddonModWorkshopPhaseInfoPage {
  /** In their order. */
  readonly phases = input<readonly AddonModWorkshopPhase[]>([]);
  /** The phase now. */
  readonly workshopPhase = input<number>();
  /** The user can submit work now. */
  readonly showSubmit = input(false);

  protected runTask({ code, link }: AddonModWorkshopTask): void {
    if (code === 'submit') {
      void ModalController.instance.dismiss(true);
    } else if (link) {
      CoreUtils.instance.openInBrowser(link);
    }
  }

  protected closeModal(): void {
    void ModalController.instance.dismiss();
  }
}
