import { Component, computed, input, linkedSignal } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { CoreExternalContentDirective } from '@/directives/external-content';
import { CoreFaIconDirective } from '@/directives/fa-icon';

/** For sites that send no picture, and for pictures that aren't on the device. */
const ICONS: Readonly<Record<string, string>> = {
  assign: 'fa-file-upload',
  book: 'fa-book',
  chat: 'fa-comment-dots',
  choice: 'fa-poll',
  data: 'fa-database',
  feedback: 'fa-bullhorn',
  folder: 'fa-folder',
  forum: 'fa-comments',
  glossary: 'fa-language',
  h5pactivity: 'fa-gamepad',
  imscp: 'fa-archive',
  label: 'fa-bookmark',
  lesson: 'fa-map-signs',
  lti: 'fa-puzzle-piece',
  page: 'fa-file-alt',
  quiz: 'fa-tasks',
  resource: 'fa-file-alt',
  scorm: 'fa-cube',
  survey: 'fa-clipboard-list',
  url: 'fa-link',
  wiki: 'fa-sitemap',
  workshop: 'fa-users-cog',
};

/** The picture of a type of activity, on a tile. It says nothing that the words beside it don't. */
@Component({
  selector: 'core-module-icon',
  imports: [CoreExternalContentDirective, CoreFaIconDirective, IonIcon],
  template: `
    @if (shown()) {
      <img core-external-content alt="" [src]="shown()" (error)="shown.set('')" />
    } @else {
      <ion-icon aria-hidden="true" [name]="icon()" />
    }
  `,
  styleUrl: './module-icon.css',
})
export class CoreModuleIconComponent {
  /** The address of the site's own picture. */
  readonly src = input<string | null>();
  /** The type: "quiz". */
  readonly modName = input<string | null>();

  protected readonly shown = linkedSignal(() => this.src() ?? '');
  protected readonly icon = computed(() => ICONS[this.modName() ?? ''] ?? 'fa-puzzle-piece');
}
