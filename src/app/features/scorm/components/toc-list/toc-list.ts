import { Component, computed, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { AddonModScormTocEntry, canLaunch } from '../../services/toc';

/** The entries of a package, with what was done in them. */
@Component({
  selector: 'addon-mod-scorm-toc-list',
  imports: [CoreFormatTextDirective, IonIcon, IonItem, IonLabel, TranslatePipe],
  templateUrl: './toc-list.html',
  styles: `
    /* Headings are among them. */
    .item-disabled {
      --color: var(--core-muted-text);

      opacity: 1;
    }
    .status {
      margin-inline-end: 12px;
    }
    .invisible {
      visibility: hidden;
    }
    core-format-text {
      display: inline-block;
    }
  `,
})
export class AddonModScormTocListComponent {
  readonly toc = input.required<readonly AddonModScormTocEntry[]>();
  /** The one that is shown now. */
  readonly selected = input<number>();
  readonly showsScores = input(false);
  /** Whether the package can be played now. */
  readonly canPlay = input(true);
  readonly moduleId = input<number>();
  readonly courseId = input<number>();

  /** The learner wants to open an entry that can be opened. */
  readonly choose = output<AddonModScormTocEntry>();

  protected readonly entries = computed(() => this.toc().filter(({ isvisible }) => isvisible));

  protected opens(entry: AddonModScormTocEntry): boolean {
    return this.canPlay() && canLaunch(entry);
  }
}
