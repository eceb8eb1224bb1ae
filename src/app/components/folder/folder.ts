/*
 * Draws a folder as a row with picture and name, and leaves the opening to its host, which is told
 * of each tap.
 */
import { Component, input, output } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonThumbnail } from '@ionic/angular/ion-thumbnail';
import { TranslatePipe } from '@ngx-translate/core';

/** The row of a folder, among the rows of files. */
@Component({
  selector: 'core-folder',
  imports: [IonItem, IonLabel, IonThumbnail, TranslatePipe],
  template: `
    <ion-item button detail class="item-media" (click)="onOpen.emit()">
      <ion-thumbnail slot="start"><img [src]="image()" [alt]="'core.folder' | translate" /></ion-thumbnail>
      <ion-label class="ion-text-wrap">
        <h2>
          <bdi>{{ name() }}</bdi>
        </h2>
      </ion-label>
    </ion-item>
  `,
  styleUrl: '../file/file.css',
})
export class CoreFolderComponent {
  /**
   * Stands in a bdi element, so that its writing direction doesn't disturb the text around it.
   */
  readonly name = input.required<string>();
  readonly image = input('assets/img/files/folder-64.png');

  /**
   * Carries no value: the host has to know which row it listens to.
   */
  readonly onOpen = output<void>();
}
