/*
 * Draws icons in three ways: from a plain list of names, as ion-icon with helper classes, and as
 * core-icon with inputs. The names come from the class, while the other two groups are written out
 * in the template. An ion-icon is sized in em, so the font size in the styles decides how large it
 * gets.
 */
import { Component } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { CoreIconComponent } from '@/components/icon/icon';
import { GalleryState } from '../state';

@Component({
  selector: 'app-gallery-icons',
  imports: [CoreIconComponent, GalleryState, IonIcon],
  template: `
    <app-gallery-state name="Names of the framework, of the icon library, and old ones">
      <p>
        @for (name of names; track name) {
          <ion-icon [name]="name" [title]="name" [attr.aria-label]="name" />
        }
      </p>
    </app-gallery-state>
    <app-gallery-state name="Classes: slash, backslash, flip, fixed width">
      <p>
        <ion-icon name="fas-star" class="icon-slash" aria-hidden="true" />
        <ion-icon name="fas-star" class="icon-backslash" aria-hidden="true" />
        <ion-icon name="fas-arrow-left" class="icon-flip-rtl" aria-hidden="true" />
        <ion-icon name="fas-info" class="fa-fw" aria-hidden="true" />
      </p>
    </app-gallery-state>
    <app-gallery-state name="core-icon: slash, colour, label">
      <p>
        <core-icon name="fa-star" slash />
        <core-icon name="trash" color="danger" label="Delete" />
        <core-icon name="arrow-forward" flipRtl="true" fixed-width />
      </p>
    </app-gallery-state>
  `,
  styles: `
    p {
      display: flex;
      flex-wrap: wrap;
      gap: var(--core-space-3);
      margin: 0;
      font-size: 1.75rem;
    }
  `,
})
export class IconsExample {
  /**
   * Each name serves as icon, tooltip, label and `track` key, so none may occur twice. Bare names
   * stand next to ones that start with `fas-`, `far-`, `fa-` and `ios-`, so a change in how names
   * are resolved shows up here.
   */
  protected readonly names = [
    'search',
    'cloud-download',
    'arrow-back',
    'fas-sync',
    'far-calendar-times',
    'fa-header',
    'fa-sign-out',
    'arrow-dropleft',
    'ios-arrow-back',
  ];
}
