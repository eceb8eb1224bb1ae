/*
 * Shows ion-button in each pairing of fill and colour, with a disabled one for each fill, and then
 * a few with icons or in a small size.
 */
import { Component } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { GalleryState } from '../state';

@Component({
  selector: 'app-gallery-buttons',
  imports: [GalleryState, IonButton, IonIcon],
  template: `
    @for (fill of fills; track fill) {
      <app-gallery-state [name]="fill">
        @for (color of colors; track color) {
          <ion-button [fill]="fill" [color]="color">{{ color ?? 'Continue' }}</ion-button>
        }
        <ion-button [fill]="fill" [disabled]="true">Disabled</ion-button>
      </app-gallery-state>
    }
    <app-gallery-state name="Small, with an icon">
      <ion-button><ion-icon slot="start" name="fas-paper-plane" aria-hidden="true" />Submit</ion-button>
      <ion-button size="small">Small</ion-button>
      <ion-button aria-label="Delete" fill="clear" color="danger"
        ><ion-icon slot="icon-only" name="trash" aria-hidden="true"
      /></ion-button>
    </app-gallery-state>
  `,
})
export class ButtonsExample {
  /**
   * Without "as const" these would widen to string, which is too wide for an input that takes
   * fixed words.
   */
  protected readonly fills = ['solid', 'outline', 'clear'] as const;
  /**
   * With undefined the button keeps its default colour and the label falls back to "Continue".
   * Three fills by six colours make 18 buttons.
   */
  protected readonly colors = [undefined, 'secondary', 'success', 'danger', 'light', 'dark'];
}
