/*
 * Puts the states of a screen's reading around the markup of a page. Pulling to refresh is
 * disabled, and the loading component is told to hide its content, until `isLoaded()` is true. If
 * there are still no contents then, the failure box appears, and its retry goes back to the same
 * `screenData`.
 */
import { Component, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import type { AddonCompetencyScreen } from './screen';

/** The part of a screen that scrolls, is pulled to refresh it, and says what couldn't be loaded. */
@Component({
  selector: 'addon-competency-content',
  imports: [
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    IonContent,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  template: `
    <ion-content>
      <ion-refresher slot="fixed" [disabled]="!screen().screenData.isLoaded()" (ionRefresh)="screen().refresh($event)">
        <ion-refresher-content [pullingText]="'core.pulltorefresh' | translate" />
      </ion-refresher>
      <core-loading [hideUntil]="screen().screenData.isLoaded()">
        @if (!screen().contents()) {
          <core-load-failure
            defaultMessage="addon.competency.errorload"
            [error]="screen().screenData.failure()"
            (tryAgain)="screen().screenData.tryAgain()"
          />
        }
        <ng-content />
      </core-loading>
    </ion-content>
  `,
  styles: `
    :host {
      display: contents;
    }
  `,
})
export class AddonCompetencyContentComponent {
  /**
   * The test for failure is whether contents are missing, not whether they are empty: `[]` is
   * truthy, so a list without entries shows no failure box.
   */
  readonly screen = input.required<AddonCompetencyScreen<unknown>>();
}
