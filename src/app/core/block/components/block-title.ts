import { Component } from '@angular/core';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';

/** The heading of a block. What stands after the words goes to its end: `<button slot="end">`. */
@Component({
  selector: 'core-block-title',
  imports: [IonItemDivider, IonLabel],
  template: `
    <ion-item-divider>
      <ion-label class="ion-text-wrap">
        <h2><ng-content /></h2>
      </ion-label>
      <div class="end" slot="end"><ng-content select="[slot=end]" /></div>
    </ion-item-divider>
  `,
  styleUrl: './block-title.css',
})
export class CoreBlockTitleComponent {}
