/*
 * Lists people whose data differs in one point each, to show what the avatar makes of it. Each
 * entry goes whole into `user`, and its `icon` also goes into `extraIcon`.
 */
import { Component } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { GalleryState } from '../state';

@Component({
  selector: 'app-gallery-people',
  imports: [CoreUserAvatarComponent, GalleryState, IonAvatar, IonItem, IonLabel, IonList],
  template: `
    <app-gallery-state name="With a picture, online, with an icon, without a picture, with a picture that is gone">
      <ion-list>
        @for (person of people; track person.id) {
          <ion-item>
            <ion-avatar
              core-user-avatar
              slot="start"
              checkOnline="true"
              linkProfile="false"
              [user]="person"
              [extraIcon]="person.icon"
            />
            <ion-label>{{ person.fullname }}</ion-label>
          </ion-item>
        }
      </ion-list>
    </app-gallery-state>
  `,
})
export class PeopleExample {
  /**
   * The order follows the heading in the template, so a new case has to be added in both.
   * TypeScript gives all entries one common shape, in which missing properties are optional; that
   * is why `person.icon` compiles, and it is undefined for everyone but the third. The last
   * picture names a file meant to be absent, and adding one at that path would end the example.
   * The id is the `track` key and must be unique.
   */
  protected readonly people = [
    { id: 1, fullname: 'Ada Berg', profileimageurl: 'assets/img/login_logo.png' },
    { id: 2, fullname: 'Bo Claesson', profileimageurl: 'assets/img/login_logo.png', isonline: true },
    { id: 3, fullname: 'Chen Li', profileimageurl: 'assets/img/login_logo.png', icon: 'assets/img/icon.svg' },
    { id: 4, fullname: 'Dina Haddad' },
    { id: 5, fullname: 'Emil Novak', profileimageurl: 'assets/img/gone.png' },
  ];
}
