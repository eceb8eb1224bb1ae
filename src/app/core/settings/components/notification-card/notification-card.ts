import { NgTemplateOutlet } from '@angular/common';
import { Component, input, output } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonListHeader } from '@ionic/angular/ion-list-header';
import { TranslatePipe } from '@ngx-translate/core';
import {
  CoreNotificationPreference,
  CoreNotificationProcessorSetting,
  CoreNotificationState,
  NOTIFICATION_STATES,
} from '../../services/notification-processors';
import { CoreNotificationSwitchComponent } from '../notification-switch/notification-switch';

/** One kind of notification, sent in one way. */
export interface CoreNotificationRow {
  name: string;
  notification: CoreNotificationPreference;
  processor: CoreNotificationProcessorSetting;
}

export interface CoreNotificationChange {
  row: CoreNotificationRow;
  state: CoreNotificationState;
  checked: boolean;
}

/** Switches for those who are signed in to the site, and for all others: two columns, or on phones one below the other. */
@Component({
  selector: 'core-notification-card',
  imports: [
    CoreNotificationSwitchComponent,
    IonCard,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonListHeader,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  templateUrl: './notification-card.html',
  styles: `
    .state {
      width: 6rem;
      text-align: center;
    }

    @media (width < 768px) {
      .state {
        width: auto;
      }
    }
  `,
})
export class CoreNotificationCardComponent {
  readonly heading = input.required<string>();
  readonly rows = input.required<readonly CoreNotificationRow[]>();
  /** The marks of what is on its way to the site: the key of the notification with the state. */
  readonly updating = input.required<ReadonlySet<string>>();
  /** The user wants no notifications at all. */
  readonly allDisabled = input(false);

  readonly changed = output<CoreNotificationChange>();

  protected readonly STATES = NOTIFICATION_STATES;
}
