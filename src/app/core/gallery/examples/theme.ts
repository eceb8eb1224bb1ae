/*
 * Shows the theme itself on plain elements: colours, sizes of type, a card and a list. Colours and
 * sizes are taken from CSS custom properties at the place of use, so a change of theme is seen
 * here without touching the code. The class only supplies the names of the colours and the rows of
 * the list. The styles belong to this component alone, so the margin for `p` doesn't reach
 * paragraphs of other examples.
 */
import { Component, signal } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCardContent } from '@ionic/angular/ion-card-content';
import { IonCardHeader } from '@ionic/angular/ion-card-header';
import { IonCardTitle } from '@ionic/angular/ion-card-title';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { GalleryState } from '../state';

@Component({
  selector: 'app-gallery-theme',
  imports: [
    GalleryState,
    IonCard,
    IonCardContent,
    IonCardHeader,
    IonCardTitle,
    IonIcon,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonList,
    IonNote,
  ],
  template: `
    <app-gallery-state name="Palette">
      <div class="swatches">
        @for (colour of colours; track colour) {
          <span [style.background]="'var(--' + colour + ')'" [title]="colour"></span>
        }
      </div>
    </app-gallery-state>
    <app-gallery-state name="Type">
      <p style="font-size: var(--core-text-display)">Introduction to marine biology</p>
      <p style="font-size: var(--core-text-heading)">Week 3: Life between the tides</p>
      <p style="font-size: var(--core-text-title)">Assignments and quizzes</p>
      <p>Read the chapter and answer the questions before Friday. <a href="#">Open the chapter</a></p>
      <p style="font-size: var(--core-text-note); color: var(--core-muted-text)">Last changed on Tuesday</p>
    </app-gallery-state>
    <app-gallery-state name="Card">
      <ion-card style="margin: 0">
        <ion-card-header><ion-card-title>Field trip</ion-card-title></ion-card-header>
        <ion-card-content>Bring rubber boots, a notebook and something to drink.</ion-card-content>
      </ion-card>
    </app-gallery-state>
    <app-gallery-state name="List">
      <ion-card style="margin: 0">
        <ion-list>
          <ion-item-divider><ion-label>Today</ion-label></ion-item-divider>
          @for (item of items(); track item.title) {
            <ion-item button detail [class.core-split-item-selected]="item.selected">
              <ion-icon slot="start" [name]="item.icon" aria-hidden="true" />
              <ion-label class="ion-text-wrap">
                <h3>{{ item.title }}</h3>
                <p>{{ item.text }}</p>
              </ion-label>
              <ion-note slot="end">{{ item.note }}</ion-note>
            </ion-item>
          }
        </ion-list>
      </ion-card>
    </app-gallery-state>
  `,
  styles: `
    .swatches {
      display: flex;
      flex-wrap: wrap;
      gap: var(--core-space-2);
    }
    .swatches span {
      width: 2.5rem;
      height: 2.5rem;
      border: 1px solid var(--core-border-color);
      border-radius: var(--core-radius-small);
    }
    p {
      margin: var(--core-space-2) 0;
    }
  `,
})
export class ThemeExample {
  /**
   * Names of custom properties without their dashes: 'gray-dark' is drawn as `var(--gray-dark)`.
   * The space after 'white' keeps it apart from 'blue', and the brackets make `split` work on the
   * joined text and not just on its second half. That gives 15 names. A name without such a
   * property leaves its swatch with no background, though the border and the tooltip remain, so a
   * missing colour can be told by its title.
   */
  protected readonly colours = (
    'core-color black gray-darker gray-dark gray gray-light gray-lighter white ' +
    'blue turquoise green red orange yellow purple'
  ).split(' ');
  /**
   * The rows cover what a list has to cope with: a short and a very long title, a note with a
   * fraction, one with a number and an empty one, whose ion-note is still drawn. Only the forum is
   * `selected` and gets the class `core-split-item-selected`, so it can be compared with its
   * neighbours. Titles are the `track` keys and must differ.
   */
  protected readonly items = signal([
    { title: 'Quiz: Molluscs', text: 'Closes at 18:00', icon: 'fas-check-square', note: '2/3', selected: false },
    { title: 'Forum', text: 'Mia Tan: Has anyone seen the crab?', icon: 'fas-comments', note: '12', selected: true },
    {
      title: 'Assignment: A report on the plants and animals of a rocky shore, with drawings',
      text: 'Due on Friday',
      icon: 'fas-file-alt',
      note: '',
      selected: false,
    },
  ]);
}
