/*
 * Draws a row with an icon and a title and, on a click, pushes the page whose name it was given.
 * All three inputs are required, so a template that leaves one out doesn't compile. The page is a
 * name known to the navigator, not a path, and no parameters go with it.
 */
import { Component, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { CoreNavigator } from '@/singletons/companions';

/** Row of the front page that opens a page. */
@Component({
  selector: 'core-sitehome-link',
  imports: [IonIcon, IonItem, IonLabel],
  template: `
    <ion-item button detail lines="none" (click)="open()">
      <ion-icon slot="start" class="fa-fw" aria-hidden="true" [name]="icon()" />
      <ion-label class="ion-text-wrap"
        ><h2>{{ title() }}</h2></ion-label
      >
    </ion-item>
  `,
  styles: `
    /* In line with the rows of activities around it. */
    ion-item > ion-icon {
      width: 1.5rem;
      height: 1.5rem;
      margin-inline: 0.125rem calc(0.125rem + var(--core-space-3));
      color: var(--core-link-color);
    }

    h2 {
      font-weight: 400;
    }
  `,
})
export class CoreSiteHomeLinkComponent {
  readonly icon = input.required<string>();
  /** Already translated. */
  readonly title = input.required<string>();
  /** The name of a page. */
  readonly page = input.required<string>();

  protected open(): void {
    // The input is read at the time of the click, so the latest name counts.
    void CoreNavigator.instance.push(this.page());
  }
}
