import { Component, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreNoTagsPipe } from '@/pipes/no-tags';

/** Marks what the site doesn't have yet, and says why when it refused it. */
@Component({
  selector: 'core-not-sent',
  imports: [CoreNoTagsPipe, IonIcon, TranslatePipe],
  template: `
    <span>
      <ion-icon [name]="deleted() ? 'trash' : 'time'" aria-hidden="true" />
      {{ (deleted() ? 'core.deletedoffline' : 'core.notsent') | translate }}
    </span>
    @if (refusal(); as reason) {
      <span class="text-danger">{{ 'core.refusedbysite' | translate: { $a: reason | coreNoTags } }}</span>
    }
  `,
  styles: `
    :host {
      display: inline-flex;
      flex-direction: column;
      color: var(--core-muted-text);
      font-size: var(--core-text-note);
    }

    ion-icon {
      vertical-align: -0.125em;
    }
  `,
})
export class CoreNotSentComponent {
  /** It is to be deleted on the site. */
  readonly deleted = input(false);
  /** Of the entry in the outbox. */
  readonly refusal = input<string>();
}
