/*
 * Draws a list of people as rows with avatar and full name. It reads nothing itself: the profiles
 * come in through one input, and each row hands the person's id to the user link directive, which
 * takes care of the tap.
 */
import { Component, input } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import type { CoreUserProfile } from '@/core/user/services/user-records';
import { CoreUserLinkDirective } from '@/directives/user-link';

/** People who share an interest. */
@Component({
  selector: 'core-user-tag-area',
  imports: [CoreUserAvatarComponent, CoreUserLinkDirective, IonAvatar, IonItem, IonLabel],
  template: `
    @for (user of items(); track user.id) {
      <ion-item button detail core-user-link class="ion-text-wrap" [userId]="user.id" [title]="user.fullname">
        <ion-avatar slot="start" core-user-avatar [user]="user" />
        <ion-label>
          <h2>{{ user.fullname }}</h2>
        </ion-label>
      </ion-item>
    }
  `,
})
export class CoreUserTagAreaComponent {
  /**
   * Rows are tracked by `id`, so the list should hold a person once. Without a value it is empty
   * and nothing is drawn.
   */
  readonly items = input<readonly CoreUserProfile[]>([]);
}
