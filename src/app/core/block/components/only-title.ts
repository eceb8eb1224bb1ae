/*
 * Shows a block as a single list item with its title. The same `link` decides how the item looks
 * and what a tap does: with a link it is a button with an arrow that pushes the page, without one
 * it is plain text.
 */
import { Component, input } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import type { CorePageParams } from '@/services/navigator';
import { CoreNavigator } from '@/singletons/companions';
import type { CoreCourseBlock } from '../services/block-delegate';

/** A block that is only its title; a tap opens its page, if it has one. */
@Component({
  selector: 'core-block-only-title',
  imports: [IonItem, IonLabel, IonList, TranslatePipe],
  template: `
    <ion-list>
      <ion-item [button]="!!link()" [detail]="!!link()" (click)="gotoBlock($event)">
        <ion-label class="ion-text-wrap"
          ><h2>{{ title() | translate }}</h2></ion-label
        >
      </ion-item>
    </ion-list>
  `,
})
export class CoreBlockOnlyTitleComponent {
  /**
   * A translation key or a finished text; the template sends both through the translate pipe.
   */
  readonly title = input.required<string>();
  readonly block = input<CoreCourseBlock>();
  readonly contextLevel = input<string>();
  readonly instanceId = input<number>();
  /** The name of a page. */
  readonly link = input<string>();
  /**
   * Handed to the navigator unchanged, along with `link`; without a link they have no effect.
   */
  readonly linkParams = input<CorePageParams>();

  /**
   * The click listener is there without a link too. The event is then still stopped, so elements
   * around the block don't react to the tap, but no page opens.
   */
  protected gotoBlock(event: Event): void {
    event.preventDefault();
    event.stopPropagation();
    const link = this.link();
    if (link) {
      void CoreNavigator.instance.push(link, this.linkParams());
    }
  }
}
