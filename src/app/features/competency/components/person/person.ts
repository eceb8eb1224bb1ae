/*
 * Shows a card with the avatar and full name of one user. It reads nothing itself.
 */
import { Component, input } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import type { CoreUserProfile } from '@/features/user';

/** Whose competencies a screen is about. */
@Component({
  selector: 'addon-competency-person',
  imports: [CoreUserAvatarComponent, IonAvatar, IonCard, IonItem, IonLabel],
  template: `
    <ion-card>
      <ion-item lines="none">
        <ion-avatar slot="start" core-user-avatar [user]="user()" [courseId]="courseId()" />
        <ion-label class="ion-text-wrap">
          <h2>{{ user().fullname }}</h2>
        </ion-label>
      </ion-item>
    </ion-card>
  `,
})
export class AddonCompetencyPersonComponent {
  /**
   * Required, while the screens hold a user that may be undefined, so they have to check for one
   * before they show this card.
   */
  readonly user = input.required<CoreUserProfile>();
  /**
   * Used by the avatar alone; the name doesn't depend on it.
   */
  readonly courseId = input<number>();
}
